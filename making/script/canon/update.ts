import { isRecord, listIn, recordIn, recordsIn } from '@/common/basics'
import {
  CHARACTER_STATES,
  type ProjectDetails,
  type ProjectDetailsPatch,
  THING_STATES,
} from '@/common/details'
import { withTexts } from '@/common/media'
import { isEnglish } from '@/common/reasons'
import type { Entity, ScriptBrief, Storyboard } from '../records'
import { meantIn } from '../words/characters'
import { cleanText } from '../words/values'
import { AS_WRITTEN } from './lookup'
import { detailsText } from './prompt'

type Board = Pick<Storyboard, 'entities' | 'scenes' | 'title' | 'logline'>

/** Whether somebody looks different by the request, and not as the folder has it already. */
export const isOrdered = ({ change }: Pick<Entity, 'change'>): boolean =>
  Boolean(change) && change !== AS_WRITTEN

/** A finished script line by line, with what it changed for good. */
export function scriptLinesForDetails(
  { entities, scenes }: Pick<Board, 'entities' | 'scenes'>,
  narrator = 'Erzähler',
): string[] {
  const nameOf = (id: string | null) => entities.find((entity) => entity.id === id)?.name ?? id
  return scenes.flatMap(({ title, environmentId, narration, shots }) => [
    `SCENE: ${title}${environmentId ? ` (${nameOf(environmentId)})` : ''}`,
    ...narration.map(({ kind, action, text, speaker }) =>
      kind === 'beat'
        ? `  [${action || text}]`
        : `  ${speaker && speaker !== 'narrator' ? nameOf(speaker) : narrator}: "${text}"`,
    ),
    ...shots.flatMap(({ changes }) => (changes.length > 0 ? [`  (changes: ${changes.join('; ')})`] : [])),
  ])
}

export const detailsUpdateSystemPrompt = (): string =>
  [
    'You are the story editor and world keeper of a video project, writing the Project Details update after a finished video.',
    'The Project Details are the canon that every later video is written from.',
    'Record what this video shows, and give every NEW character a complete, believable profile that fits it.',
    'Never contradict the existing details: you only add to them, or record a change that the video SHOWS (a death, a destruction, an injury, a move, a new relationship).',
    'Write every text value in German. Output JSON only.',
  ].join('\n')

const SHAPE = [
  '{',
  '  "overview": { "premise": string, "genre": string, "tone": string, "audience": string },',
  '  "world": { "period": string, "year": string, "place": string, "technology": string, "society": string, "rules": [string], "language": { "name": string, "code": string, "register": string, "idioms": [string], "addressForms": string } },',
  '  "characters": [ { "name": string, "age": string, "role": string, "appearance": string, "wardrobe": string, "background": string, "personality": string, "temper": string, "knowledge": string, "skills": [string], "fears": string, "goals": string, "speech": string, "catchphrases": [string], "voice": { "description": string }, "relationships": [ { "with": string, "relation": string } ], "status": { "state": "lebt" | "tot" | "vermisst" | "verletzt", "note": string }, "newLook": boolean } ],',
  '  "places": [ { "name": string, "description": string, "anchors": [string], "light": string, "ambience": string, "status": { "state": "intakt" | "zerstört" | "verloren" | "beschädigt", "note": string } } ],',
  '  "objects": [ { "name": string, "description": string, "owner": string, "status": { "state": "intakt" | "zerstört" | "verloren" | "beschädigt", "note": string } } ],',
  '  "chronicle": [ { "what": "tod" | "zerstört" | "verletzt" | "verloren" | "neu" | "ortwechsel" | "beziehung" | "sonstiges", "subject": string, "text": string } ],',
  '  "open_threads": [string], "resolved_threads": [string],',
  '  "episode": { "title": string, "summary": string }',
  '}',
]

export function detailsUpdateUserPrompt(
  details: ProjectDetails,
  storyboard: Board,
  episodeNo: number | null,
  brief: Partial<ScriptBrief> = {},
): string {
  const looks = storyboard.entities.map(({ name, kind, descriptor, wardrobe, gear, change }) =>
    [
      `  ${kind} "${name}": ${descriptor}`,
      wardrobe,
      gear,
      isOrdered({ change }) && `ORDERED TO LOOK DIFFERENT from now on: ${change}`,
    ]
      .filter(Boolean)
      .join('; '),
  )
  return [
    'THE PROJECT DETAILS AS THEY STAND:',
    detailsText(details),
    '',
    `THE FINISHED VIDEO${episodeNo ? `, EPISODE ${episodeNo}` : ''}: ${storyboard.title}${storyboard.logline && ` — ${storyboard.logline}`}`,
    ...(brief.prompt ? [`It was asked for with: ${brief.prompt}`] : []),
    'WHO AND WHAT IS SEEN IN IT:',
    ...looks,
    'ITS SCRIPT:',
    ...scriptLinesForDetails(storyboard),
    '',
    'Write down what is new after this video and will still be so in the next one, and nothing else. What you write is ADDED to the details: what stands there already is never repeated, also not in other words.',
    '- "characters": every person of this video by the name above. Somebody new gets all fields: how they look, dress, talk and think, what they can and fear, whom they know. Somebody known gets only the fields to which the video adds something, each with one short sentence that says only that; often that is none, and only their "name" remains. What the video shows of them and the details leave out so far is written whole.',
    '- What passes again is no part of how somebody looks, dresses or thinks: an injury with its bandage or crutches stands in "status" and its "note", and clothes for one evening, dirt, tears or a mood are left out. The same holds for places: light and weather of one night are left out, a broken window is in "status".',
    '- Only somebody marked as ORDERED TO LOOK DIFFERENT gets "appearance" whole: as the details have it, word for word, with only that changed.',
    '- "newLook" is true only for somebody who looks different at the end for good, so that no earlier picture shows them any more: other hair, a lost eye, a scar across the face.',
    '- "status" changes only when the video SHOWS it; "note" says how it came about. Who was "verletzt" and is well again is "lebt".',
    '- "chronicle": one entry for each lasting change, as somebody would remember it a year later.',
    '- "open_threads": questions the video leaves open. "resolved_threads": open threads from above that it answers, word for word as they stand there.',
    '- "episode": its title, and a summary in three to five sentences.',
    '',
    'Return one JSON object in this shape; leave out what is empty:',
    ...SHAPE,
  ].join('\n')
}

const STATES: readonly string[] = [...CHARACTER_STATES, ...THING_STATES]
/** Names, and what people say, may be of any language; such lists have numbers. */
const ANY_LANGUAGE = /^(?:name|with|title|subject|owner|\d+)$/

/** What nobody could go on with: a state that is none says nothing, and English beside German tells things twice. */
function wordFaults(answer: object): string[] {
  const faults: string[] = []
  withTexts(answer, (text, name) => {
    if (name === 'state' && text && !STATES.includes(text))
      faults.push(`"${text}" is no "state": only ${STATES.join(', ')} are.`)
    else if (!ANY_LANGUAGE.test(name) && isEnglish(text)) faults.push(`This is to be in German: "${text}"`)
    return text
  })
  return faults
}

export function detailsUpdateFaults(answer: unknown, { entities }: Pick<Board, 'entities'>): string[] {
  if (!isRecord(answer)) return ['The answer is not a JSON object.']
  const hasPeople = entities.some(({ kind }) => kind === 'character')
  const summary = isRecord(answer.episode) ? cleanText(answer.episode.summary) : ''
  const told = recordsIn(answer.characters)
  const untold = entities.filter(
    (entity) =>
      entity.kind === 'character' &&
      isOrdered(entity) &&
      !told.some(({ name, appearance }) => cleanText(appearance) && meantIn([entity], name)),
  )
  return [
    ...untold.map(({ name }) => `"${name}" was ORDERED TO LOOK DIFFERENT: their "appearance" is missing.`),
    ...(hasPeople && listIn(answer.characters).length === 0
      ? ['"characters" is empty — list every person of this video.']
      : []),
    ...(summary ? [] : ['"episode.summary" is missing.']),
    ...wordFaults(answer),
  ]
}

/** So models fill a field of which they have nothing to say. */
const NOTHING =
  /^(?:[-–—./\s]*|n\/?a|null|none|unknown|unchanged|unverändert|unbekannt|keine?(?: (?:angaben?|änderung(?:en)?))?|nicht (?:bekannt|gezeigt|erwähnt|angegeben)|wie (?:bisher|zuvor|oben))\.?$/i

/** A single entry may come without its list. */
const entriesIn = (value: unknown): unknown[] => [value || []].flat()

export function detailsPatchFromAnswer(
  given: unknown,
  { episodeNo = null, projectPath = '' }: { episodeNo?: number | null; projectPath?: string } = {},
): ProjectDetailsPatch {
  if (!isRecord(given)) return {}
  const answer = withTexts(given, (text) => (NOTHING.test(text) ? '' : text))
  const episode = recordIn(answer.episode)
  return {
    overview: answer.overview,
    world: answer.world,
    characters: entriesIn(answer.characters),
    places: entriesIn(answer.places),
    objects: entriesIn(answer.objects),
    chronicle: entriesIn(answer.chronicle),
    openThreads: entriesIn(answer.open_threads),
    resolvedThreads: entriesIn(answer.resolved_threads),
    ...(episodeNo && {
      episodes: [
        {
          n: episodeNo,
          title: cleanText(episode.title),
          summary: cleanText(episode.summary),
          projectPath,
          createdAt: new Date().toISOString(),
        },
      ],
    }),
  }
}
