import { generateId } from '@/common/basics'
import { captionLike, captionNear } from '@/common/captions'
import { actionWith, type EditorAction, heldClips } from '@/common/editing'
import { clipEnd, clipsOfFilm, type EditorState } from '@/common/project'
import type { AutoAssets, AutoVideoManifest } from '../records'
import { materialOf } from './material'
import { editClipsOf } from './swap'

/** Shots whose clips came later, with the media that stand in the film for them. */
type Due = readonly (readonly [shotId: string, standIn: string])[]

/** A picture is silent; its clip is to be heard as the others, but for those that lie under a narrator. */
function volumeBeside(state: EditorState, { shots }: AutoAssets): number {
  const made = new Set(
    Object.values(shots).flatMap(({ kind, mediaId }) => (kind === 'video' ? [mediaId] : [])),
  )
  const beside = clipsOfFilm(state).filter(({ mediaId }) => made.has(mediaId ?? ''))
  return Math.max(0, ...beside.map(({ props }) => Number(props?.volume ?? 0)))
}

/** What is said in clips that came later, under them: until then nobody said it. */
function captionsFor(
  due: Due,
  run: AutoVideoManifest,
  { tracks }: Pick<EditorState, 'tracks'>,
): EditorAction[] {
  const { captionClips, layout } = materialOf(run)
  const track = tracks.find(({ id }) => id === run.summary?.subtitleTrackId)
  const held = heldClips(tracks)
  return due.flatMap(([shotId, mediaId]) => {
    const span = layout.shots.find(({ id }) => id === shotId)
    const place = tracks
      .flatMap(({ clips }) => clips)
      .find((clip) => clip.mediaId === mediaId && !held.has(clip.id))
    if (!track || !span || !place) return []
    const moved = place.start - span.startS
    const near = captionNear(track.clips, place.start)
    return (captionClips ?? []).flatMap((caption) => {
      const own = { ...caption, id: generateId('caption'), start: caption.start + moved }
      const clip = near ? captionLike(own, near) : own
      const isHere = caption.start >= span.startS && caption.start < span.endS
      const isTaken = track.clips.some((other) => other.start < clipEnd(clip) && clipEnd(other) > clip.start)
      return isHere && !isTaken ? [actionWith('ADD_CLIP_TO_TRACK', { trackId: track.id, clip })] : []
    })
  })
}

/** Clips that take the place of pictures are heard, and have their subtitles. */
export function soundAndWords(due: Due, run: AutoVideoManifest, state: EditorState): EditorAction[] {
  const volume = volumeBeside(state, run.assets)
  return [
    ...captionsFor(due, run, state),
    ...due.flatMap(([, mediaId]) =>
      editClipsOf(state, mediaId, ({ id, props }) =>
        props?.volume ? [] : [actionWith('UPDATE_CLIP_PROPS', { clipId: id, props: { volume } })],
      ),
    ),
  ]
}
