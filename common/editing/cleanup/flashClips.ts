import { type EditorState, inTimeOrder, isMainTrack, type TimelineClip } from '@/common/project'
import { headroom } from '../ops/limits'
import type { EditorAction } from '../reducer/table'
import { grownAtEnd, grownAtStart, placeClipAt } from './edges'

/** A shorter picture is no picture, only a flash. */
const FLASH_S = 0.2

interface RemovedFlash {
  track: string
  /** Seconds. */
  at: number
  s: number
}

const isFlash = ({ duration }: TimelineClip) => (duration || 0) < FLASH_S - 1e-9

/** On the main track a neighbour fills the place, so that nothing after it moves. */
function fillPlaces(state: EditorState, clips: TimelineClip[]): TimelineClip[] {
  const grown = new Map<string, TimelineClip>()
  const now = (clip: TimelineClip) => grown.get(clip.id) ?? clip
  for (const flash of clips.filter(isFlash)) {
    const at = clips.indexOf(flash)
    const before = clips.slice(0, at).findLast((clip) => !isFlash(clip))
    const after = clips.slice(at).find((clip) => !isFlash(clip))
    const isLong = before && (headroom(state, now(before)).end >= flash.duration || !after)
    if (isLong) grown.set(before.id, grownAtEnd(now(before), flash.duration))
    else if (after) grown.set(after.id, grownAtStart(now(after), now(after).start - flash.start))
  }
  return [...grown.values()]
}

/** Takes out clips that only flash up. */
export function noFlashActions(state: Pick<EditorState, 'tracks' | 'media'>): {
  actions: EditorAction[]
  removed: RemovedFlash[]
} {
  const removed: RemovedFlash[] = []
  const deletions: EditorAction[] = []
  const fillings: EditorAction[] = []
  for (const track of state.tracks ?? []) {
    if (track.type !== 'video') continue
    const clips = inTimeOrder(track.clips ?? [])
    const flashes = clips.filter(isFlash)
    if (flashes.length === 0 || (isMainTrack(track) && flashes.length === clips.length)) continue
    for (const { id, start, duration } of flashes) {
      removed.push({ track: track.name, at: start, s: duration })
      deletions.push({ type: 'DELETE_CLIP', payload: { clipId: id, forceRipple: false } })
    }
    if (isMainTrack(track)) fillings.push(...fillPlaces(state as EditorState, clips).map(placeClipAt))
  }
  return { actions: [...deletions, ...fillings], removed }
}
