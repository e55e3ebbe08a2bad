import { type SoundCleaning, soundSourceOf } from '@/common/audio'
import type { TimelineClip } from '@/common/project'
import { planSounds, type SoundPiece, type SoundTimeline } from './soundPlan'

const SOUND_EFFECTS = new Set(['audioWaveform', 'audioSpectrum'])
const ASKS_FOR_SOUND = /\baudio(Level|Frequency|Bass|Mid|Treble)|\bfrequencyData/

export const movesWithSound = ({
  effectInstances,
  props,
}: Pick<TimelineClip, 'effectInstances' | 'props'>): boolean =>
  (effectInstances ?? []).some(({ enabled, effectId }) => enabled && SOUND_EFFECTS.has(effectId)) ||
  Object.values(props?.expressions ?? {}).some(
    (expression) =>
      expression?.type === 'audioReactive' ||
      (expression?.type === 'custom' && ASKS_FOR_SOUND.test(JSON.stringify(expression))),
  )

/** A stretch of a file's sound and where it is heard, in seconds. */
export interface SoundSpan {
  filePath: string
  startTime?: number
  sourceIn?: number
  /** Of the file, not of the timeline. */
  duration: number
  /** How many times as fast it is heard. */
  speed?: number
  /** As a factor; as it was recorded when absent. */
  volume?: number
  /** The side of the file that alone is heard, on both: 0 left, 1 right. */
  side?: 0 | 1
  cleaning?: SoundCleaning
}

type Played = Pick<SoundPiece, 'start' | 'end' | 'source' | 'rate'>

/** Pieces that go on where the last one ended as one: a curve of speeds is heard at its mean one. */
function inOne(pieces: readonly SoundPiece[]): Played[] {
  const whole: Played[] = []
  for (const { start, end, source, rate } of pieces) {
    const last = whole.at(-1)
    const sourceEnd = last ? last.source + (last.end - last.start) * last.rate : 0
    if (last && start - last.end < 1e-3 && Math.abs(source - sourceEnd) < 0.01) {
      last.rate = (source + (end - start) * rate - last.source) / (end - last.start)
      last.end = end
    } else whole.push({ start, end, source, rate })
  }
  return whole
}

/** Where which file is heard between two times of a timeline, counted from the first one. */
export const soundSpans = (timeline: SoundTimeline, from = 0, to = Number.POSITIVE_INFINITY): SoundSpan[] =>
  planSounds(timeline).flatMap(({ clip, media, pieces }) => {
    const { path: filePath, begins, side } = soundSourceOf(clip, media)
    if (!filePath) return []
    const file = { filePath, side }
    return inOne(pieces).flatMap(({ start, end, source, rate }) => {
      const first = Math.max(from, start)
      const length = Math.min(to, end) - first
      if (length <= 0) return []
      // Of a clock that was put right, long stretches alone would get out of step.
      const isOther = Math.abs(rate - 1) * length > 0.02
      const sourceIn = Math.max(0, source + (first - start) * rate - begins)
      const speed = isOther ? { speed: rate } : {}
      return [
        { ...file, startTime: first - from, sourceIn, duration: length * (isOther ? rate : 1), ...speed },
      ]
    })
  })
