import { fadesAt } from '@/common/audio'
import type { TimelineClip } from '@/common/project'
import { speedCurveOf, speedTimeMapOf } from '@/common/speed'
import { mediumTime, sourceTimeAt } from '@/common/timeline'
import { barLevels, type Envelope } from '@/ui/editor/waveforms'
import { WAVEFORM_BAR_PX } from './WaveformBars'

/** Levels of the bars between two pixel positions inside a clip, lower where it fades. */
export function clipBars(
  clip: TimelineClip,
  envelope: Envelope,
  pxPerSec: number,
  fromPx: number,
  toPx: number,
): Float32Array {
  const count = Math.max(1, Math.ceil((toPx - fromPx) / WAVEFORM_BAR_PX))
  const curve = clip.speed?.mode === 'standard' ? null : speedCurveOf(clip.speed)
  const map = curve ? speedTimeMapOf(curve) : undefined
  const timeAt = (bar: number) => (fromPx + (bar * (toPx - fromPx)) / count) / pxPerSec
  const bounds = Array.from({ length: count + 1 }, (_, i) =>
    mediumTime(clip, sourceTimeAt(clip, timeAt(i), envelope.duration, map)),
  )
  return barLevels(envelope, bounds).map((level, i) => level * fadesAt(clip, timeAt(i + 0.5)))
}
