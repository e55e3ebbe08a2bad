/*
 * Carries out the drag of keys in the graph: sideways it moves the whole selection in time, up and
 * down it changes one number of the grabbed property's keys. What is needed is collected once at
 * the press, then each pointer event runs up to two commands under one coalesce key. A press that
 * does not travel far enough counts as a click.
 */
import { thousandths } from '@/common/basics'
import { type GraphicValue, keyRefsOf, resolvedKeys } from '@/common/graphics'
import { STILL_PX } from '@/ui/shell/kit'
import { type EditGesture, trackEditDrag } from '../../editing'
import { earliestMove, frameDragStepper, keyMoveCheck } from '../../timeline'
import { graphicViewStore } from '../../view'
import type { GraphEntry } from '../model/entries'
import type { GraphView } from '../model/plane'
import type { GraphDesk } from './GraphDesk'

interface KeyDrag {
  entry: GraphEntry
  keyId: string
  /** Which number of the value was grabbed. */
  dim: number
  /**
   * The selection after the press, which may differ from the one rendered at that time.
   */
  selected: readonly string[]
  view: GraphView
  /** A click then selects this key alone. */
  isAmongOthers: boolean
}

/** Finer steps would only be noise of the pointer. */
const moved = (value: GraphicValue, dim: number, by: number): GraphicValue => {
  if (typeof value === 'number') return thousandths(value + by)
  // A value that is neither number nor list is returned unchanged.
  return Array.isArray(value) ? value.with(dim, thousandths(value[dim] + by)) : value
}

/** Moves all selected keys in time, and those of the grabbed property also in value. */
export function dragKeys(press: { clientX: number; clientY: number }, drag: KeyDrag, desk: GraphDesk): void {
  const { entry, keyId, dim, selected, view, isAmongOthers } = drag
  const { compId, fps, run, begin, getComp } = desk
  const comp = getComp()
  if (!comp) return
  const keyRefs = keyRefsOf(comp, selected)
  const accept = keyMoveCheck(comp, keyRefs, fps)
  const stepper = frameDragStepper({ pxPerSecond: view.zoom[0], fps, earliest: earliestMove(comp, keyRefs) })
  // Holds the values from the start of the drag, to which the whole change is added each time. At
  // a zoom of 2, moving up 20 pixels turns 50 into 60, and 30 pixels into 65, not 75.
  const held = resolvedKeys(entry.prop).filter(({ id }) => selected.includes(id))
  let change = 0
  let hasMoved = false
  const follow = ({ clientX, clientY }: PointerEvent, gesture: () => EditGesture, isLast = false) => {
    const [dx, dy] = [clientX - press.clientX, clientY - press.clientY]
    // Applies only until the first real movement, so keys can be dragged back to where they began.
    if (!hasMoved && Math.max(Math.abs(dx), Math.abs(dy)) < STILL_PX) return
    hasMoved = true
    const options = { coalesceKey: gesture().key }
    // The last step is taken without the check; null means that there is no move to send.
    const deltaTicks = stepper.step(dx, isLast ? undefined : accept)
    if (deltaTicks !== null) run('keys.move', { compId, keyRefs, deltaTicks }, options)

    // Upwards is negative in pixels, hence the sign. In a speed graph the change stays 0, so the
    // next line returns and the keys move in time alone.
    const next = view.mode === 'value' ? -dy / view.zoom[1] : 0
    if (next === change) return
    change = next
    const values = Object.fromEntries(held.map(({ id, v }) => [id, moved(v, dim, change)]))
    run('prop.setKeyValues', { compId, layerId: entry.layerId, path: entry.path, values }, options)
  }
  trackEditDrag(
    () => begin('graph-key'),
    follow,
    (event, gesture) => {
      // Only a real release repeats the step as the last one; a drag that ends by another event
      // does not.
      if (hasMoved && event.type === 'pointerup') follow(event, gesture, true)
      if (!hasMoved && isAmongOthers) graphicViewStore.set({ selectedKeyIds: [keyId] })
    },
  )
}
