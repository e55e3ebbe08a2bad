import type { SpeedSettings, TimelineClip } from '@/common/project'
import { sourceFractionAt, speedTimeMapOf, timelineFractionAt } from '@/common/speed'
import { changeAnimations } from './cut'

const mapOf = (speed: SpeedSettings | undefined) =>
  speed?.mode === 'curve' && speed.curve ? speedTimeMapOf(speed.curve) : undefined

/** Keeps every keyframe at the picture that it was set on. */
export function retime(clip: TimelineClip, speed: SpeedSettings | undefined, duration: number): TimelineClip {
  const old = clip.duration
  if (!(old > 0 && duration > 0) || old === duration) return clip
  const [from, to] = [mapOf(clip.speed), mapOf(speed)]
  const place = (time: number) => {
    const inSource = from ? sourceFractionAt(time / old, from) : time / old
    return (to ? timelineFractionAt(inSource, to) : inSource) * duration
  }
  return changeAnimations(clip, (list) => list.map((entry) => ({ ...entry, time: place(entry.time) })))
}
