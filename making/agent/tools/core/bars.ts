import { actionWith, type EditorAction, isHeld } from '@/common/editing'
import {
  canvasOf,
  type EditorState,
  leadsFilm,
  mediumOf,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { world } from '@/making/world'
import { isBetweenBars } from '../outside'

/** The clip without what only moves its picture: nobody has put that somewhere else by it. */
const standing = (clip: TimelineClip): TimelineClip => ({
  ...clip,
  parentClipId: undefined,
  props: { ...clip.props, expressions: undefined },
  keyframes: { scale: clip.keyframes?.scale ?? [] },
})

/** What lets pictures fill the frame that leave black bars in it, or would let those that are locked. */
export function withoutBars(state: EditorState, areHeld = false) {
  const { tracks, compositions, activeCompositionId } = state
  const filling = (track?: TimelineTrack): EditorAction[] =>
    (track?.clips ?? [])
      .filter((clip) => isHeld(track!, clip) === areHeld)
      .filter((clip) => /video|image/.test(clip.type) && isBetweenBars(state, standing(clip)))
      .map((clip) => {
        const larger = world.editor.enlargedToFill(clip, mediumOf(clip, state.media), canvasOf(state))
        return actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props: { fitMode: 'cover', ...larger } })
      })
  // In a scene its lowest pictures are what the main track is in the film.
  const inScenes = compositions.flatMap(({ id: compositionId, tracks: inner }) =>
    compositionId === activeCompositionId
      ? []
      : filling(inner.find(leadsFilm) ?? inner.findLast(({ type }) => type === 'video')).map(
          (action): EditorAction => ({ type: 'IN_COMPOSITION', payload: { compositionId, action } }),
        ),
  )
  return [...filling(tracks.find(leadsFilm)), ...inScenes]
}
