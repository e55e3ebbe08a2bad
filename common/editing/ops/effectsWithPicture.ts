import { effectAsFine } from '@/common/effects'
import { fitInto, isSameSize, shorterSide } from '@/common/geometry'
import { fitOf } from '@/common/layout'
import {
  canvasOf,
  clipsById,
  type EditorState,
  formerClips,
  mediumOf,
  type TimelineClip,
} from '@/common/project'
import { mapFilms, mapKeeping, mapList } from './find'
import { showsOther } from './onItsSide'

/** As large as effects get a clip's picture: what makes the clip larger comes after them. */
function pictureSize(clip: TimelineClip, film: EditorState): number {
  const { width, height } = mediumOf(clip, film.media) ?? {}
  const frame = canvasOf(film)
  return width && height ? fitInto({ width, height }, frame, fitOf(clip)).width : shorterSide(frame)
}

/** What a blur hides, or a stroke shows, is the same where the picture lies larger or smaller in its frame. */
export function effectsWithPicture(before: EditorState, after: EditorState): EditorState {
  const isSameFrame = isSameSize(canvasOf(before), canvasOf(after))
  return mapFilms(before, after, (tracksBefore, tracks) => {
    const known = isSameFrame ? formerClips(tracksBefore, tracks) : clipsById(tracksBefore)
    const sized = (clip: TimelineClip): TimelineClip => {
      const old = known.get(clip.id)
      if (!clip.effectInstances?.length || old?.effectInstances !== clip.effectInstances) return clip
      const larger = pictureSize(clip, after) / pictureSize(old, before)
      if (Math.abs(larger - 1) < 0.01 || showsOther([old, before], [clip, after])) return clip
      return mapList(clip, 'effectInstances', (effect) => effectAsFine(effect, larger))
    }
    return mapKeeping(tracks, (track) => mapList(track, 'clips', sized))
  })
}
