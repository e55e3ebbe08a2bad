import { actionWith, type EditorAction, newSourceOf } from '@/common/editing'
import {
  type EditorState,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
  takeOf,
} from '@/common/project'
import { clipWindow } from '@/common/timeline'
import type { ShotAsset, StoredFile } from '../records'

/** A new file may be a little shorter than the old one: then a piece begins earlier in it. */
function windowIn(clip: TimelineClip, seconds: number) {
  const { start, end } = clipWindow(clip) ?? { start: 0, end: 0 }
  if (end <= seconds) return {}
  const newInPoint = Math.max(0, start - (end - seconds))
  return { newInPoint, newOutPoint: Math.min(seconds, newInPoint + end - start) }
}

type Film = Pick<EditorState, 'tracks' | 'media' | 'compositions' | 'activeCompositionId'>

/** Edits of all clips that show or play a medium, or another file of it, in nested compositions too. */
export function editClipsOf(
  { tracks, compositions, activeCompositionId }: Omit<Film, 'media'>,
  mediaId: string,
  edit: (clip: TimelineClip) => EditorAction[],
): EditorAction[] {
  const editsIn = (place: readonly TimelineTrack[]) =>
    place.flatMap(({ clips }) => clips.filter((clip) => takeOf(clip) === mediaId)).flatMap(edit)
  const others = compositions.filter(({ id }) => id !== activeCompositionId)
  return [
    ...editsIn(tracks),
    ...others.flatMap(({ id: compositionId, ...inner }) =>
      editsIn(inner.tracks).map((action): EditorAction => {
        return { type: 'IN_COMPOSITION', payload: { compositionId, action } }
      }),
    ),
  ]
}

/** Every piece of the old clip shows the new one, each at its place and as long as before, in nested compositions too. */
export function swapClips(
  film: Film,
  mediaId: string,
  {
    mediaId: id,
    url,
    path,
    durationS,
    ...picture
  }: StoredFile & Pick<ShotAsset, 'thumbnail'> & { durationS: number | null },
  name: string,
  type: 'video' | 'audio' = 'video',
): EditorAction[] {
  const { thumbnail, width, height } = picture
  const duration = durationS ?? 0
  const { masterClipEffects } = film.media.find((old) => old.id === mediaId) ?? {}
  const item: MediaItem = {
    id,
    name,
    type,
    url,
    path,
    ...(thumbnail && { thumbnail }),
    duration,
    ...(width && { width, height }),
    source: 'ai-generated',
    ...(masterClipEffects && { masterClipEffects }),
  }
  return [
    { type: 'ADD_MEDIA', payload: item },
    ...editClipsOf(film, mediaId, (clip) => {
      const { id: clipId, renderedFrom } = clip
      const payload = { clipId, ...newSourceOf(item), ...windowIn(renderedFrom ?? clip, duration) }
      return [
        // Its effects are in the film of the old one.
        ...(renderedFrom ? [actionWith('RESTORE_RENDERED_CLIP', { clipId })] : []),
        { type: 'REPLACE_CLIP_SOURCE', payload },
      ]
    }),
  ]
}
