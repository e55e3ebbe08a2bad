import { rounded } from '@/common/basics'
import type { Scene, Shot, Storyboard } from '../records'
import { TINY } from './balance'
import { shotsOfLine } from './durations'
import { SHORTEST_PAUSE } from './pauses'
import {
  AROUND_THE_WORDS,
  lineSpeechSeconds,
  type Measured,
  measuredOf,
  pauseSeconds,
  type SpeechOptions,
} from './speech'

export interface LineTiming {
  shots: (Placed & { sourceSeconds: number })[]
  lines: Placed[]
  videoSeconds: number
  narrationSeconds: number
  totalSeconds: number
  warnings: string[]
}

interface TimingOptions {
  /** Lengths of the finished clips by shot. */
  shotSeconds: Measured
  /** How much of them the film wants, whatever their lines take. */
  wantedSeconds?: Measured
  lineSeconds?: Measured | null
  language?: string
}

const placed = (id: string, sceneId: string, start: number, seconds: number) => ({
  id,
  sceneId,
  startS: rounded(start, 3),
  endS: rounded(start + seconds, 3),
  durationS: rounded(seconds, 3),
})
type Placed = ReturnType<typeof placed>

const spoken = (seconds: number) => seconds.toFixed(1)

/** Nobody sees that a clip runs so much slower, and its words don't go on over the next one, or over black. */
const SLOWEST = 1.15

interface ClipLength extends SpeechOptions {
  /** Of the whole clip. */
  clip: number
  /** How much of it the film wants, whatever its line takes. */
  wanted: number
}

/** How much of a clip the film shows: services make some longer than they are wanted. */
export function shownSeconds(
  { lineId }: Pick<Shot, 'lineId'>,
  scene: Scene,
  { clip, wanted, ...spoken }: ClipLength,
): number {
  const line = scene.narration.find(({ id }) => id === lineId)
  if (!line) return clip
  // Nobody knows when exactly a clip says its words.
  const around = measuredOf(spoken.measured, line.id) > 0 || line.kind === 'beat' ? 0 : AROUND_THE_WORDS
  const words = lineSpeechSeconds(line, spoken)
  const count = shotsOfLine(scene, line.id)
  const seconds = (words + Math.max(SHORTEST_PAUSE, pauseSeconds(line))) / count
  const least = (words + SHORTEST_PAUSE) / count
  const isSlowed = around === 0 && least > clip && least <= clip * SLOWEST
  return isSlowed ? least : Math.min(clip, Math.max(seconds + around, wanted))
}

/** Where every finished clip and every recorded line sits in the film. */
export function timeLinesToShots(
  { scenes }: Pick<Storyboard, 'scenes'>,
  { shotSeconds, wantedSeconds, lineSeconds: measured, language }: TimingOptions,
): LineTiming {
  const timing: LineTiming = {
    shots: [],
    lines: [],
    videoSeconds: 0,
    narrationSeconds: 0,
    totalSeconds: 0,
    warnings: [],
  }
  const lineTime = (line: Scene['narration'][number]) => lineSpeechSeconds(line, { language, measured })
  const spokenAs = { language, measured }

  let video = 0
  let narration = 0
  for (const scene of scenes) {
    const sceneStart = video
    const firstOfLine = new Map<string, number>()
    for (const shot of scene.shots) {
      const clip = measuredOf(shotSeconds, shot.id)
      if (!(clip > 0)) {
        timing.warnings.push(`Shot ${shot.id} hat keine gemessene Dauer und wurde übersprungen.`)
        continue
      }
      const wanted = measuredOf(wantedSeconds, shot.id)
      const seconds = rounded(shownSeconds(shot, scene, { clip, wanted, ...spokenAs }), 3)
      if (shot.lineId && !firstOfLine.has(shot.lineId)) firstOfLine.set(shot.lineId, video)
      timing.shots.push({ ...placed(shot.id, scene.id, video, seconds), sourceSeconds: clip })
      video += seconds
    }
    narration = Math.max(narration, sceneStart)
    const missing = scene.narration.reduce((sum, line) => sum + lineTime(line), 0) - (video - narration)
    if (missing > TINY)
      timing.warnings.push(
        `Szene "${scene.title || scene.id}": Sprache ist ${spoken(missing)} s länger als ihre Bilder.`,
      )
    let pause = 0
    for (const line of scene.narration) {
      const picture = firstOfLine.get(line.id)
      // The longer pause is part of the picture before, where that has time for it.
      const rest = picture === undefined ? pause : Math.min(pause, SHORTEST_PAUSE)
      const start = Math.max(narration + rest, picture ?? 0)
      const seconds = lineTime(line)
      timing.lines.push(placed(line.id, scene.id, start, seconds))
      narration = start + seconds
      pause = Math.max(SHORTEST_PAUSE, pauseSeconds(line))
    }
  }
  if (narration > video + TINY)
    timing.warnings.push(
      `Die Sprachspur läuft ${spoken(narration - video)} s über das letzte Videobild hinaus.`,
    )
  return {
    ...timing,
    videoSeconds: rounded(video, 3),
    narrationSeconds: rounded(narration, 3),
    totalSeconds: rounded(Math.max(video, narration), 3),
  }
}
