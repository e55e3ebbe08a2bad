import { isRecord, listIn } from '@/common/basics'
import type { Entity } from '../records'
import { meantIn } from '../words/characters'
import { cleanText } from '../words/values'

/** A few seconds of something seen, carried by a line, a sound or silence. */
export interface ScreenplayBeat {
  /** Of a beat without words; null when the model gave none. */
  seconds: number | null
  action: string
  /** Who and what is in the picture, the one acting first. */
  in_frame: string[]
  sound: string
  line: { speaker: string; text: string; tone: string; delivery: string[] } | null
  sfx: string
  covers: string | null
}

export interface ScreenplayScene {
  title: string
  environment_id: string
  /** What changes in it. */
  goal: string
  beats: ScreenplayBeat[]
}

export interface Screenplay {
  scenes: ScreenplayScene[]
}

const textsOf = (value: unknown) =>
  listIn(value)
    .map((item) => cleanText(item))
    .filter(Boolean)

function readBeat(raw: unknown): ScreenplayBeat {
  const beat = isRecord(raw) ? raw : {}
  const line = isRecord(beat.line) ? beat.line : null
  const seconds = beat.seconds === null || beat.seconds === '' ? Number.NaN : Number(beat.seconds)
  return {
    seconds: Number.isFinite(seconds) ? seconds : null,
    action: cleanText(beat.action),
    in_frame: textsOf(beat.in_frame),
    sound: typeof beat.sound === 'string' ? beat.sound : '',
    line: line && {
      speaker: cleanText(line.speaker),
      text: cleanText(line.text),
      tone: cleanText(line.tone),
      delivery: textsOf(line.delivery),
    },
    sfx: cleanText(beat.sfx),
    covers: cleanText(beat.covers) || null,
  }
}

/** A screenplay as a model wrote it, with everything in its place. */
export const readScreenplay = (raw: unknown): Screenplay => ({
  scenes: listIn(isRecord(raw) ? raw.scenes : null)
    .filter(isRecord)
    .map((scene) => ({
      title: cleanText(scene.title),
      environment_id: cleanText(scene.environment_id),
      goal: cleanText(scene.goal),
      beats: listIn(scene.beats).map(readBeat),
    })),
})

export const placeIdFor = (written: string, entities: readonly Entity[]): string | undefined =>
  meantIn(
    entities.filter(({ kind }) => kind === 'environment'),
    written,
  )?.id
