import { DELIVERY_TAGS, languageName } from '@/common/speech'
import { type StorySpine, spineOrder, writingVoiceFor } from '../kinds'
import type { Outline } from '../outline'
import { orderText } from '../prose'
import type { Entity, ScriptBrief } from '../records'
import { namedCharacters } from '../words/characters'
import { rowPlace } from '../words/sceneRows'
import { placeIdFor, type Screenplay } from './records'

export interface ScreenplayLimits {
  maxSpeakers?: number
  minPlaces?: number
  maxPlaces?: number
  /** The engine draws a speaking mouth: each line is a near face. */
  isFaceAlone?: boolean
}

function placesRule({ minPlaces = 1, maxPlaces = 1 }: ScreenplayLimits): string {
  if (minPlaces > 1)
    return ` The episode moves between at least ${minPlaces} of its places; a new place is a new scene.`
  return maxPlaces > 1
    ? ` The episode happens in one place, or ${maxPlaces} at most; a new place is a new scene.`
    : ' The episode happens in ONE place; every scene is in it.'
}

/** How an episode is written: beats that are seen, and lines that serve them. */
export function screenplaySystemPrompt(
  brief: Pick<ScriptBrief, 'language'>,
  { spine, ...limits }: ScreenplayLimits & { spine?: StorySpine | null } = {},
): string {
  const { maxSpeakers = Number.POSITIVE_INFINITY, isFaceAlone = false } = limits
  const { voice, rules } = writingVoiceFor('series', brief.language)
  return [
    `You are the writer-director of this episode, writing its SCREENPLAY — what happens, beat by beat, in ${languageName(brief.language)}.`,
    'A beat is a few seconds of something the viewer SEES. Speech, a sound and silence are the three ways to carry one; the lines serve the beats, not the other way round.',
    '',
    'THE SHAPE. Every scene opens on a beat with no line. At least one beat in three has no line, and AT MOST half. Every scene has spoken beats after its opener. A spoken beat is one turn of one character, said to someone in the frame or on the line; the answer is the next beat. Every character with a voice speaks at least once, in a scene they are in. A character without a voice never speaks.',
    'THE WORDS ARE FOR THE VIEWER. Lines are clear: who hears them for the first time knows what is meant. A "[whispers]" line is short and never carries a fact the viewer needs. Nobody explains what the other one knows; people want something from each other and talk around it until they can\'t. In a FIRST episode someone calls each speaker by NAME, and what each of them is after shows in what they ask for, refuse, take or hide, never in a speech about it.',
    `VOICE: ${voice} RULES: ${rules}`,
    ...(Number.isFinite(maxSpeakers) ? [`At most ${maxSpeakers} characters speak.`] : []),
    placesRule(limits),
    '',
    'THE STORY. The spine below is what the episode IS: every beat serves it and contradicts no fact of it or of an earlier episode. The beat that delivers each spine key is marked in "covers"; the keys arrive in the spine\'s order:',
    ` ${spineOrder(spine).join(' → ')}.`,
    '',
    'WHAT MAKES A BEAT. "action": at least 3 words with a strong verb, a body doing something with a visible result; not a feeling, not a thought, not "looks". "in_frame": by entity id, the one acting first, things after the people; only who and what is SEEN. "sound": "speech", "sfx" or "silence".',
    `A "speech" beat has "line": the character's name exactly as in the entities, the words, and "tone" (at most six words, only when the words alone would be read flat). "delivery": zero to three tags from this list and no other: ${DELIVERY_TAGS.join(', ')}. They follow from the tone, the action and the moment; [] for a plain line. Nobody sounds the same in every beat.`,
    ...(isFaceAlone
      ? [
          'A SPOKEN BEAT IS A CLOSE-UP of the speaker\'s face: its "action" is what this face, the head or a hand near it does. Whatever feet, bodies and things do is a beat of its own without a line, before or after it.',
        ]
      : []),
    'SOMEBODY WHO IS ELSEWHERE (on the telephone, on the radio, behind a door) is only heard: the beat shows who listens and what they do, the speaker is not in "in_frame", and "off_screen" says where the voice comes from, such as "the telephone". For everybody who is seen speaking "off_screen" is "".',
    'An "sfx" beat has "sfx", the sound of what happens in three to eight words. A "silence" beat has neither. "seconds": 2 to 6 for silence and sfx beats; an action that needs time (a crossing, a search, a climb) gets 6 seconds in ONE beat; a speech beat leaves it 0.',
    'ONE ACTION PER BEAT. A beat is one verb of motion. "draws his sword, turns and shouts at Mira" is three beats; a video model renders one movement well and three as a blur.',
    '',
    'Output JSON only. No prose outside the JSON.',
  ].join('\n')
}

export interface UserPrompt {
  brief: Pick<ScriptBrief, 'prompt'>
  outline: Outline
  entities: readonly Entity[]
  targetSeconds: number
  faults?: readonly string[]
  previous?: Screenplay | null
  series?: string
}

export function screenplayUserPrompt(prompt: UserPrompt): string {
  const { brief, outline, entities, targetSeconds, faults = [], previous, series } = prompt
  const ofKind = (kind: Entity['kind']) => entities.filter((entity) => entity.kind === kind)
  const cast = namedCharacters(entities).map(({ id, name, voice, gear }) => ({
    id,
    name,
    speaks: voice !== '',
    ...(gear && { has: gear }),
  }))
  const places = ofKind('environment').map(({ id, name, anchors, anchorPositions }) => ({
    id,
    name,
    ...(anchors.length > 0 && { anchors }),
    ...(anchorPositions && { anchor_positions: anchorPositions }),
  }))
  const things = ofKind('object').map(({ id, name, position }) => ({
    id,
    name,
    ...(position && { stands: position }),
  }))
  const rows = outline.rows.map((row, index) => ({
    scene: index + 1,
    title: row.title,
    environment_id: placeIdFor(rowPlace(row), entities) ?? rowPlace(row),
    beat: row.beat,
    covers: row.covers,
  }))
  return [
    ...(series ? [series, ''] : []),
    `EPISODE: ${outline.title}${outline.logline && ` — ${outline.logline}`}`,
    orderText(brief),
    `THE SPINE: ${JSON.stringify(outline.spine ?? {})}`,
    `THE CAST (ids to use in "in_frame"; "speaks": false = present and silent): ${JSON.stringify(cast)}`,
    `THE PLACES: ${JSON.stringify(places)}`,
    ...(things.length > 0
      ? [`THE THINGS (ids to use in "in_frame" when the thing is in the picture): ${JSON.stringify(things)}`]
      : []),
    `THE SCENES, in order — one screenplay scene for each, with its place: ${JSON.stringify(rows)}`,
    `LENGTH: the whole episode plays ${Math.round(targetSeconds)} seconds. Speech runs about 2.5 words a second; add the silent and sound beats on top. Write beats until the seconds add up — not more.`,
    '',
    ...(previous
      ? [
          'THE PREVIOUS DRAFT:',
          JSON.stringify(previous),
          '',
          'ITS FAULTS — fix exactly these, keep everything else as it is:',
          ...faults.map((fault) => `- ${fault}`),
          '',
        ]
      : []),
    'Return:',
    '{ "scenes": [ { "title": string, "environment_id": string, "goal": string, "beats": [ { "seconds": number, "action": string, "in_frame": [string], "sound": "speech"|"sfx"|"silence", "line": { "speaker": string, "text": string, "tone": string, "delivery": [string], "off_screen": string } | null, "sfx": string, "covers": string | null } ] } ] }',
    '"goal" is what changes in the scene, in one clause. Every "environment_id" is one of the places. Every "covers" is one of the spine keys, or null.',
  ].join('\n')
}
