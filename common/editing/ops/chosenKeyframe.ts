/*
 * Carries the chosen keyframe over an edit of its clip: its time becomes a source time through the
 * old clip, and the keyed time of the new clip that meets the same source time takes its place.
 */
import { type EditorState, findClip, isInClip, isSameTime } from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { keyedTimes } from './timed'

/** A keyframe that is chosen stays it where its clip begins elsewhere or plays at another speed. */
export function keepKeyframeChosen(before: EditorState, after: EditorState): EditorState {
  const chosen = after.selectedKeyframe
  if (!chosen || chosen !== before.selectedKeyframe) return after
  const [was, is] = [before, after].map(({ tracks }) => findClip(tracks, chosen.clipId)?.clip)
  if (!was || !is || was.keyframes === is.keyframes) return after
  const moment = clipTimeToSourceTime(was, chosen.time)
  const time = keyedTimes(is).find((one) => isSameTime(clipTimeToSourceTime(is, one), moment))
  if (time === chosen.time) return after
  // A keyframe that is gone, or now lies outside its clip, is no longer chosen.
  const isSeen = time !== undefined && isInClip(is, { time })
  return { ...after, selectedKeyframe: isSeen ? { ...chosen, time } : null }
}
