import { inTimeOrder, type TimelineClip } from '@/common/project'
import type { Draft } from './draft'
import { mainClips } from './parts'

/**
 * By how many shots of a new cut each clip follows that stays on the main track: it lies beside the same ones as before,
 * unless the plan itself has a place for it.
 */
export function amongShots(
  { before, state, again, shotsIn, isNew }: Draft,
  planned: ReadonlyMap<string, number>,
): Map<string, number> {
  const shots = inTimeOrder(mainClips(state)).filter(isNew)
  const kept = new Set(mainClips(state).map(({ id }) => id))
  const old = inTimeOrder(mainClips(before)).filter(({ isEnding }) => !isEnding)
  const isGone = ({ id }: TimelineClip) => !kept.has(id)
  const shows = (clip: TimelineClip) => {
    const pieces = shotsIn(clip)
    return ({ id }: TimelineClip) => pieces.includes(again.get(id)!)
  }
  function shotsBefore(clip: TimelineClip): number {
    const at = old.indexOf(clip)
    const [earlier, later] = [old.slice(0, at).filter(isGone).toReversed(), old.slice(at + 1).filter(isGone)]
    const count = earlier.length + later.length
    if (earlier.length > 0 && later.length > 0)
      for (let distance = 0; distance < count; distance++) {
        const [last, next] = [earlier[distance], later[distance]]
        const behind = last ? shots.findLastIndex(shows(last)) + 1 : 0
        const front = next ? shots.findIndex(shows(next)) : -1
        // Both have changed places.
        if (front >= 0 && (behind === 0 || front === behind - 2)) return Math.max(front, behind - 1)
        if (behind > 0) return behind
      }
    return Math.round((shots.length * earlier.length) / (count || 1))
  }
  const staying = old.filter((clip) => !isGone(clip))
  return new Map(staying.map((clip) => [clip.id, planned.get(clip.id) ?? shotsBefore(clip)]))
}
