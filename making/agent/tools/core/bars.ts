import { actionWith, type EditorAction } from '@/common/editing'
import type { Size } from '@/common/geometry'
import { newShapeOf } from '@/common/layout'
import { type EditorState, isMainTrack, type TimelineClip, type TimelineTrack } from '@/common/project'
import { world } from '@/making/world'

/** What lets pictures fill a frame of this size that would leave black bars; who put one somewhere else wants it there. */
export function withoutBars({ tracks, media, compositions, activeCompositionId }: EditorState, frame: Size) {
  const mediumOf = ({ mediaId }: TimelineClip) => media.find(({ id }) => id === mediaId)
  const hasBars = (clip: TimelineClip) => {
    const { type, locked, props = {}, keyframes = {} } = clip
    const { posX, posY, scale = 100, clipRect, splitLayout = 'none', fitMode, bgBlur } = props
    const isPlaced = posX || posY || scale < 100 || clipRect || splitLayout !== 'none'
    const isFilled = fitMode === 'cover' || (bgBlur as { enabled?: boolean } | undefined)?.enabled
    if (locked || isPlaced || isFilled || (type !== 'video' && type !== 'image')) return false
    const { width, height } = newShapeOf(clip) ?? mediumOf(clip) ?? {}
    if (!width || !height) return false
    const wider = (width * frame.height) / (height * frame.width)
    const sizes = keyframes.scale?.length ? keyframes.scale.map(({ value }) => Number(value)) : [scale]
    // One that was enlarged until it fills the frame would be enlarged twice.
    return Math.max(wider, 1 / wider) > (1.02 * Math.min(...sizes)) / 100
  }
  const filling = (track?: TimelineTrack): EditorAction[] =>
    (track && !track.locked ? track.clips.filter(hasBars) : []).map((clip) =>
      actionWith('UPDATE_CLIP_PROPS', {
        clipId: clip.id,
        props: { fitMode: 'cover', ...world.editor.enlargedToFill(clip, mediumOf(clip), frame) },
      }),
    )
  // In a scene its lowest pictures are what the main track is in the film.
  const inScenes = compositions.flatMap(({ id: compositionId, tracks: inner }) =>
    compositionId === activeCompositionId
      ? []
      : filling(inner.find(isMainTrack) ?? inner.findLast(({ type }) => type === 'video')).map(
          (action): EditorAction => ({ type: 'IN_COMPOSITION', payload: { compositionId, action } }),
        ),
  )
  return [...filling(tracks.find(isMainTrack)), ...inScenes]
}
