import type { TimelineClip, TimelineTrack } from '@/common/project'
import type { EditorAction } from './reducer/table'

interface Place {
  track: TimelineTrack
  /** The project doesn't have it yet. */
  isNew: boolean
  /** Where a new one comes among the others; behind them when absent. */
  position?: number
}

/** Lays a clip on a track, which is made first where that is needed. */
export const layClip = ({ track, isNew, position }: Place, clip: TimelineClip): EditorAction[] => [
  ...(isNew ? [{ type: 'ADD_TRACK' as const, payload: { track, position } }] : []),
  { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } },
]
