import { type EditorState, formerClips, isRemapped, type TimelineClip } from '@/common/project'
import { mapAllClips } from '../ops/find'
import { onSamePictures } from '../ops/moments'
import { goesAlong } from '.'

/** Whether a clip shows its pictures at other times, while all that lies on them is where it was. */
const isRemappedAnew = (old: TimelineClip, now: TimelineClip) =>
  old.timeRemap !== now.timeRemap &&
  (isRemapped(old) || isRemapped(now)) &&
  old.duration === now.duration &&
  old.speed === now.speed

/** What is said and seen in a clip whose time was drawn anew comes at other times, and captions and masks with it. */
export function remappedAlong(before: EditorState, after: EditorState): EditorState {
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return after
  const known = formerClips(before.tracks, after.tracks)
  const masked = mapAllClips(after, (clip) => {
    const old = known.get(clip.id)
    return old && isRemappedAnew(old, clip) ? onSamePictures(old, clip) : clip
  })
  return masked === after ? after : goesAlong('hand', before, masked, [])
}
