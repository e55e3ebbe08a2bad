import { propsAt } from '@/common/keyframes'
import type { TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import type { EffectFrame } from '@/ui/render/effects'

/** A clip and what its effects know of a time of the timeline, for whoever measures its colours there. */
export function colourMoment(clip: TimelineClip, currentTime: number) {
  const time = currentTime - clip.start
  return {
    clip: { ...clip, props: propsAt(clip, time), clipTime: time, timelineClipTime: time } as ActiveClip,
    frame: {
      time,
      currentTime,
      clipSourceTime: time,
      clipDuration: clip.duration,
      fps: 30,
      scale: 1,
    } satisfies EffectFrame,
  }
}
