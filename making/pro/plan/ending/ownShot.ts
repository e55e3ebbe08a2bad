import { actionWith, type EditorAction, type FindShots, FLASH_S, isHeld } from '@/common/editing'
import { type EditorState, isRemapped, mediumOf, SHORTEST_CLIP_S, type TimelineClip } from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { clipFile } from '@/common/timeline'
import { lastMainClip } from './held'

const MARGIN_S = 0.3
const ROUNDING_S = 0.005

/** Plans round their times: where the last clip ends with a flash of the next shot, an ending would hold that. */
export async function endOnOwnShot(
  state: EditorState,
  shotStarts: FindShots,
  mayChange: (clip: TimelineClip) => boolean,
): Promise<EditorAction[]> {
  const last = lastMainClip(state, { talk: true })
  if (!last || !mayChange(last.clip) || isHeld(last.track, last.clip)) return []
  const { id, type, start, duration, speed, isReversed, freezeSourceTime } = last.clip
  const isPlain = !isReversed && freezeSourceTime === undefined && !isRemapped(last.clip)
  if (type !== 'video' || !isPlain || (speed?.rate ?? 1) !== 1) return []
  const file = clipFile(last.clip, mediumOf(last.clip, state.media))
  const { out } = sourceRangeOf(last.clip)
  const startS = Math.max(0, out - FLASH_S - MARGIN_S)
  const found = await shotStarts(file, { startS, durS: FLASH_S + 2 * MARGIN_S }).catch(() => null)
  const shot = (found?.success ? (found.times ?? []) : []).find(
    (time) => time > out - FLASH_S && time < out - ROUNDING_S,
  )
  const newDuration = duration - (out - (shot ?? out))
  if (shot === undefined || newDuration < SHORTEST_CLIP_S) return []
  return [actionWith('TRIM_CLIP', { clipId: id, newStart: start, newDuration })]
}
