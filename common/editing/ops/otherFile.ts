import { toLocalMediaUrl } from '@/common/media'
import { type EditorState, isRemapped, sourceRange, type TimelineClip } from '@/common/project'
import { sourceRangeOf, speedCurveOf } from '@/common/speed'
import { mapAllClips, mapKeeping, withClips } from './find'
import { measuredAtPace } from './measured'

/**
 * A clip whose medium runs so many times as fast as before: it begins with the same picture and lasts as long. One with
 * a time of its own shows what it showed.
 */
function atPace(clip: TimelineClip, pace: number): TimelineClip {
  // A copy that runs backwards is a file of its own.
  if (pace === 1 || (clip.isReversed && clip.reversedMediaPath)) return clip
  const { speed, freezeSourceTime, originalDuration } = clip
  const range = sourceRangeOf(clip)
  const [from, length] = [range.in / pace, range.out - range.in]
  const isCurved = speedCurveOf(speed) !== undefined
  const hasOwnTime = isRemapped(clip) || isCurved
  return {
    ...measuredAtPace(clip, pace),
    ...sourceRange(from, from + (hasOwnTime ? length / pace : length)),
    ...(hasOwnTime && !isCurved && { speed: { ...speed, rate: (speed?.rate || 1) / pace } }),
    ...(freezeSourceTime !== undefined && { freezeSourceTime: freezeSourceTime / pace }),
    ...(originalDuration && { originalDuration: originalDuration / pace }),
  }
}

/** Clips carry the address of their medium, so they follow it to its new file. */
export function followFile(state: EditorState, mediaId: string, path: string, pace = 1): EditorState {
  const url = toLocalMediaUrl(path)
  const point = (clip: TimelineClip): TimelineClip => {
    const original = clip.renderedFrom && point(clip.renderedFrom)
    const next = original === clip.renderedFrom ? clip : { ...clip, renderedFrom: original }
    return clip.mediaId === mediaId ? { ...atPace(next, pace), path, url } : next
  }
  const pointed = mapAllClips(state, point)
  const compositions = mapKeeping(pointed.compositions, (composition) => {
    const tracks = mapKeeping(composition.tracks, (track) => withClips(track, mapKeeping(track.clips, point)))
    return tracks === composition.tracks ? composition : { ...composition, tracks }
  })
  return { ...pointed, compositions }
}
