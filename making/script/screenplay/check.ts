import { counted } from '@/common/basics'
import { allFaults } from '../checks/check'
import { quoted, type StorySpine } from '../kinds'
import type { Entity } from '../records'
import { saysSame } from '../words/sameness'
import type { OutlineRow } from '../words/sceneRows'
import { wordsOf } from '../words/sentences'
import { BEAT_CHECKS } from './beatChecks'
import { beatSeconds, type NumberedBeat, numberedBeats, voicedCharacters } from './beats'
import { firstEpisodeIntroFaults } from './intro'
import { placeIdFor, type Screenplay, type ScreenplayScene } from './records'

export interface ScreenplayCheckOptions {
  rows?: readonly OutlineRow[]
  entities: readonly Entity[]
  spine?: StorySpine | null
  targetSeconds?: number
  maxSpeakers?: number
  language?: string
  /** The outline's own spine. */
  spineValue?: unknown
  episodeNo?: unknown
}

interface ScreenplayCheck {
  errors: string[]
  /** Speech faults that weigh most. */
  hard: string[]
  speech: string[]
}

const LENGTH_TOLERANCE = 0.15

const titleOf = (scene: ScreenplayScene, index: number) => scene.title || `scene ${index + 1}`

function sceneFaults(
  scene: ScreenplayScene,
  title: string,
  beats: readonly NumberedBeat[],
  { entities, language = 'de' }: ScreenplayCheckOptions,
): string[] {
  if (beats.length === 0) return [`Scene "${title}" has no beats.`]
  const places = entities.filter(({ kind }) => kind === 'environment').map(({ id }) => id)
  const faults: string[] = []
  if (scene.environment_id && places.length > 0 && !placeIdFor(scene.environment_id, entities))
    faults.push(
      `Scene "${title}" is in "${scene.environment_id}", which is not one of the places: ${places.join(', ')}.`,
    )
  const [first] = beats
  if (first!.sound === 'speech')
    faults.push(
      `Scene "${title}" opens on a line ("${first!.beat.line!.text || first!.beat.action}"). The first beat of every scene has no line: the viewer sees the place and who is in it first.`,
    )
  const labelled = beats.map((beat) => ({
    ...beat,
    label: `beat ${beat.bi + 1} of "${title}" ("${beat.beat.action}")`,
    entities,
    language,
  }))
  return [...faults, ...labelled.flatMap((beat) => allFaults(BEAT_CHECKS, beat))]
}

/** Beats in which somebody could say something, to name them in a fault. */
const speakable = (beats: readonly NumberedBeat[]) =>
  beats.filter(({ sound, opener }) => sound !== 'speech' && !opener)

function silenceFaults(beats: readonly NumberedBeat[]) {
  const total = beats.length
  const silent = beats.filter(({ sound }) => sound !== 'speech').length
  const [min, max] = [Math.ceil(total / 3), Math.floor(total / 2)]
  if (total < 3) return { few: [], many: [], isHard: false }
  const chosen = speakable(beats)
    .slice(0, silent - max)
    .map(({ n }) => `beat ${n}`)
  return {
    few:
      silent < min
        ? [
            `${silent} of ${total} beats have no line; at least ${min} must — the viewer needs to see things happen without anyone talking over them.`,
          ]
        : [],
    many:
      silent > max
        ? [
            `${silent} of ${total} beats have no line; at most ${max} may. An episode is carried by what its people say: give ${chosen.join(', ') || 'some of the silent beats'} a "line" — one character in the frame saying something to another — and keep the picture.`,
          ]
        : [],
    isHard: silent > (total * 2) / 3,
  }
}

function silentVoices(
  beats: readonly NumberedBeat[],
  speakers: ReadonlySet<string>,
  voiced: readonly Entity[],
) {
  const mute = voiced.filter(({ id }) => !speakers.has(id))
  if (speakers.size < 2 || mute.length === 0) return []
  const names = mute.map(({ id, name }) => {
    const seen = speakable(beats)
      .filter(({ beat }) => beat.in_frame.includes(id))
      .slice(0, 2)
      .map(({ n }) => `beat ${n}`)
    return seen.length > 0 ? `${name} (in ${seen.join(' or ')})` : name
  })
  const [have, speak] = mute.length === 1 ? ['has', 'speaks'] : ['have', 'speak']
  return [
    `${names.join(' and ')} ${have} a voice and never ${speak}. Every character with a voice has at least one line — give them one in a beat they are in.`,
  ]
}

function spineOrderFaults(beats: readonly NumberedBeat[], spine: StorySpine | null | undefined): string[] {
  if (!spine) return []
  const covered = [...new Set(beats.flatMap(({ beat }) => beat.covers ?? []))].filter((key) =>
    spine.order.includes(key),
  )
  const missing = spine.mustCover.filter((key) => !covered.includes(key))
  const inOrder = spine.order.filter((key) => covered.includes(key))
  return [
    ...(missing.length > 0
      ? [`No beat covers ${quoted(missing)}. Mark the beat that delivers each in "covers".`]
      : []),
    ...(inOrder.join() === covered.join()
      ? []
      : [`The spine keys arrive out of order; they must first appear as ${spine.order.join(' → ')}.`]),
  ]
}

function lengthFaults(seconds: number, target: number): string[] {
  const [total, wanted, off] = [seconds, target, Math.abs(target - seconds)].map(Math.round)
  const opening = `The beats add up to about ${total} seconds; the episode plays ${wanted}.`
  if (seconds < (1 - LENGTH_TOLERANCE) * target)
    return [`${opening} Add about ${off} seconds of real beats — things that happen, not a second ending.`]
  if (seconds > (1 + LENGTH_TOLERANCE) * target)
    return [`${opening} Cut about ${off} seconds — what adds least; keep every scene.`]
  return []
}

/** So many seconds later a line is remembered as one that was just said. */
const STILL_IN_THE_EAR = 30

function repeatedLines(beats: readonly NumberedBeat[], options: ScreenplayCheckOptions): string[] {
  let at = 0
  const said: { text: string; at: number }[] = []
  for (const { beat } of beats) {
    const text = beat.line?.text
    // A short answer may come again.
    if (text && wordsOf(text).length > 3) {
      const earlier = said.find((other) => at - other.at < STILL_IN_THE_EAR && saysSame(other.text, text))
      if (earlier)
        return [
          `"${text}" says again what "${earlier.text}" said a moment ago. Say something new, or cut it.`,
        ]
      said.push({ text, at })
    }
    at += beatSeconds(beat, options)
  }
  return []
}

/** Everything that a screenplay breaks of the rules of its shape; who speaks how much comes first. */
export function screenplayCheck(screenplay: Screenplay, options: ScreenplayCheckOptions): ScreenplayCheck {
  const { rows = [], entities, spine, targetSeconds = 60, maxSpeakers = Number.POSITIVE_INFINITY } = options
  const { scenes } = screenplay
  if (scenes.length === 0) {
    const errors = ['"scenes" is empty — one scene per outline scene, each with its beats.']
    return { errors, hard: [], speech: [] }
  }
  const beats = numberedBeats(screenplay, entities)
  const inScene = (index: number) => beats.filter(({ si }) => si === index)
  const voiced = voicedCharacters(entities)
  const speakers = new Set(beats.flatMap(({ speaker }) => speaker ?? []))
  const silence = silenceFaults(beats)

  const fewest = Math.min(2, voiced.length)
  const hard = [
    ...(silence.isHard ? silence.many : []),
    ...(speakers.size < fewest
      ? [
          `Only ${counted(speakers.size, 'character speaks', 'characters speak')}. At least two must, and answer each other.`,
        ]
      : []),
  ]
  const unspoken = scenes.flatMap((scene, index) => {
    const [, ...rest] = inScene(index)
    return rest.length > 0 && !rest.some(({ sound }) => sound === 'speech')
      ? [
          `Scene "${titleOf(scene, index)}" has no spoken beat after its opener. Somebody in it says something to someone.`,
        ]
      : []
  })
  const speech = [
    ...hard,
    ...(silence.isHard ? [] : silence.many),
    ...unspoken,
    ...silentVoices(beats, speakers, voiced),
  ]
  const seconds = beats.reduce((sum, { beat }) => sum + beatSeconds(beat, options), 0)
  return {
    hard,
    speech,
    errors: [
      ...speech,
      ...firstEpisodeIntroFaults(screenplay, options),
      ...(rows.length > 0 && rows.length !== scenes.length
        ? [
            `${scenes.length} scenes, but the outline has ${rows.length}: write exactly one screenplay scene per outline scene, in order.`,
          ]
        : []),
      ...scenes.flatMap((scene, index) => sceneFaults(scene, titleOf(scene, index), inScene(index), options)),
      ...silence.few,
      ...repeatedLines(beats, options),
      ...(speakers.size > maxSpeakers
        ? [`${speakers.size} characters speak; at most ${maxSpeakers} may in a video of this length.`]
        : []),
      ...spineOrderFaults(beats, spine),
      ...lengthFaults(seconds, targetSeconds),
    ],
  }
}

export const screenplayFaults = (screenplay: Screenplay, options: ScreenplayCheckOptions): string[] =>
  screenplayCheck(screenplay, options).errors

export const screenplaySpeechFaults = (screenplay: Screenplay, options: ScreenplayCheckOptions): string[] =>
  screenplayCheck(screenplay, options).speech
