import { freeWithSounds, withoutFollowers } from '@/common/editing'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import type { DragPoint } from '../edgeScroll'
import type { ClipDrag, GestureDefinition } from './drag'
import { clipMover } from './moveClip'
import type { MoveOperations } from './moveContext'
import { groupMover } from './moveGroup'
import {
  isGoneWhenEmpty,
  type Lane,
  type MagneticTarget,
  magneticTargets,
  pickTarget,
  trackCategory,
} from './targets'

/** What the move needs to know of the panel around the clip. */
interface MoveSurroundings {
  tracks(): TimelineTrack[]
  lanes(): Lane[]
  /** Middle of the drawn clip on screen. */
  centreOf(clip: TimelineClip): number
  scrollTop(): number
}

/** Above the first row the clip would lie behind the ruler. */
const PEEK = 8

/** Picks the place on screen where the clip would land, and shows it. */
function verticalTarget(
  drag: ClipDrag,
  { lanes, tracks, centreOf, scrollTop }: MoveSurroundings,
  moved: readonly TimelineClip[],
) {
  const centre = centreOf(drag.clip)
  const scrolledFrom = scrollTop()
  const rows = lanes()
  const [top, bottom] = [rows[0]?.top ?? 0, rows.at(-1)?.bottom ?? 0]
  const targets = magneticTargets(rows, tracks(), trackCategory(drag.clip.type), {
    id: drag.track.id,
    isEmptied: isGoneWhenEmpty(drag.track) && drag.track.clips.every((clip) => moved.includes(clip)),
  })
  let current: MagneticTarget | null = null
  return ({ clientY }: DragPoint) => {
    const scrolled = scrollTop() - scrolledFrom
    // From the clip's centre: a press near its edge must not count as a way up or down.
    current = pickTarget(targets, centre + clientY - drag.pressed.clientY + scrolled, current)
    const elsewhere = current?.type === 'track' && current.trackId === drag.track.id ? null : current
    const line =
      elsewhere?.type === 'insert' ? Math.min(bottom, Math.max(top, elsewhere.snapY)) - scrolled : null
    drag.highlightTrack(elsewhere?.type === 'track' ? elsewhere.trackId : null)
    drag.show({ insertY: line })
    return { elsewhere, shiftY: current ? Math.max(current.snapY, top + PEEK) - centre : 0 }
  }
}

export function moveGesture(operations: MoveOperations, surroundings: MoveSurroundings): GestureDefinition {
  const { tracks } = surroundings
  return {
    start(drag) {
      const { clip, track } = drag
      const { linkedPairs, selectedClipIds } = drag.editor.getState()
      const free = freeWithSounds({ tracks: tracks(), linkedPairs }, new Set(selectedClipIds))
      const group = free.has(clip.id)
        ? tracks().flatMap((track) => track.clips.filter(({ id }) => free.has(id)))
        : [clip]
      const leads = withoutFollowers(group, linkedPairs)
      const context = { drag, operations, tracks }
      const isAlone = leads.length === 1
      const mover = isAlone ? clipMover(context) : groupMover(context, group, leads)
      const pick = verticalTarget(drag, surroundings, group)
      // Clips of several tracks move sideways only.
      const isOfOneTrack = isAlone || leads.every((member) => track.clips.includes(member))
      return {
        step(travel, point) {
          const aim = isOfOneTrack ? pick(point) : { elsewhere: null, shiftY: 0 }
          mover.step({ travel, point, ...aim })
        },
        finish: mover.finish,
      }
    },
  }
}
