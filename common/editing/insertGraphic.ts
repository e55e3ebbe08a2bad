import { buildGraphicClip, findGraphicTrack, type GraphicClip, type NewGraphicClip } from '@/common/graphics'
import { canvasOf, type EditorState } from '@/common/project'
import { actionWith, type EditorAction } from './reducer/table'

interface Insertion extends Omit<NewGraphicClip, 'canvas'> {
  /** Without one, a free track of graphics. */
  trackId?: string | null
  trackName?: string
}

interface InsertPlan {
  /** Empty for a graphic without a composition. */
  actions: EditorAction[]
  clip: GraphicClip | null
  trackId: string | null
}

/** What lays a graphic on the timeline; for one step of the history. */
export function insertGraphicClipActions(
  state: Pick<EditorState, 'tracks' | 'canvasSettings' | 'canvasWidth' | 'canvasHeight'>,
  { trackId, trackName, ...wanted }: Insertion,
): InsertPlan {
  const canvas = canvasOf(state)
  const clip = buildGraphicClip({ ...wanted, canvas })
  if (!clip) return { actions: [], clip: null, trackId: null }
  const place = trackId
    ? { trackId }
    : findGraphicTrack(state.tracks, trackName, clip.start, clip.start + clip.duration)
  return {
    actions: [
      ...('added' in place && place.added ? [actionWith('ADD_TRACK', place.added)] : []),
      actionWith('ADD_CLIP_TO_TRACK', { trackId: place.trackId, clip }),
    ],
    clip,
    trackId: place.trackId,
  }
}
