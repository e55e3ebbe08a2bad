/*
 * Draws the keyframes of one property row as buttons placed by time, and turns presses, drags and
 * arrow keys on them into selection changes and `keys.move` commands. A press first goes through
 * `pressKey`, which writes the selection to `graphicViewStore` and answers the keys that may be
 * dragged. `dragSelectedKeys` works from that answer, since the `selected` of the last render is
 * out of date by then. Dragging and nudging share `keyMoveCheck` as their rule for where keys may
 * land.
 */
import { memo, type PointerEvent } from 'react'
import { type GraphicKey, type KeyRef, keyRefsOf, keysForEditing } from '@/common/graphics'
import { shallowEqual } from '@/common/store'
import { hasModifier } from '@/ui/editor/curves'
import { consume, PlainButton } from '@/ui/shell/kit'
import { KeyframeGlyph, type KeyGlyphKind, type PropertyRow } from '../../properties'
import { graphicViewStore, useGraphicView } from '../../view'
import { dragInFrames } from '../axis/dragInFrames'
import { type TimeView, xOfTicks } from '../axis/timeView'
import { type TimelineDesk, useDesk } from '../desk'
import { nudgeKeys } from './nudge'
import { earliestMove, keyMoveCheck } from './refs'
import { pressKey } from './selection'

const GLYPH = 11
const NOTHING: readonly string[] = []

/**
 * The first match wins: a held row or key shows as hold even if it also roves, and roving goes
 * before bezier. One bezier side is enough, so linear in and bezier out gives 'bezier'.
 */
function glyphKind({ held, heldKeys }: PropertyRow, key: GraphicKey): KeyGlyphKind {
  if (held || heldKeys?.has(key.id) || key.outInterp === 'hold') return 'hold'
  if (key.roving) return 'roving'
  return key.inInterp === 'bezier' || key.outInterp === 'bezier' ? 'bezier' : 'linear'
}

function dragSelectedKeys(
  event: PointerEvent,
  desk: Pick<TimelineDesk, 'compId' | 'fps' | 'run' | 'begin' | 'getComp'>,
  keyId: string,
  selected: readonly string[],
  wasSelected: boolean,
  pxPerSecond: number,
) {
  const { compId, fps, run, begin, getComp } = desk
  const comp = getComp()
  if (!comp) return
  const keyRefs: KeyRef[] = keyRefsOf(comp, selected)
  // A plain press on one of several selected keys leaves them selected, as a drag may follow. Only
  // when the pointer is released without one does `onEnd` narrow the selection to the pressed key.
  const alone = wasSelected && selected.length > 1 && !hasModifier(event)
  dragInFrames(event, {
    kind: 'keys',
    pxPerSecond,
    fps,
    begin,
    earliest: earliestMove(comp, keyRefs),
    accept: keyMoveCheck(comp, keyRefs, fps),
    // The command gets the ticks since the last step, because the steps before have already moved
    // the keys. `accept` instead judges the total, against times read at the press.
    onStep: (deltaTicks, _total, coalesceKey) =>
      run('keys.move', { compId, keyRefs, deltaTicks }, { coalesceKey }),
    onEnd: (wasDragged) => {
      if (!wasDragged && alone) graphicViewStore.set({ selectedKeyIds: [keyId] })
    },
  })
}

interface KeyLaneProps {
  row: PropertyRow
  view: TimeView
  laneWidth: number
  locked: boolean
}

export const KeyLane = memo(function KeyLane({ row, view, laneWidth, locked }: KeyLaneProps) {
  const desk = useDesk()
  const keys = keysForEditing(row.prop, row.held)
  // Narrowed to the keys of this row and compared by content, so a selection made in another row
  // doesn't redraw this lane.
  const selected = useGraphicView(
    ({ selectedKeyIds }) =>
      selectedKeyIds.length === 0 || keys.length === 0
        ? NOTHING
        : selectedKeyIds.filter((id) => keys.some((key) => key.id === id)),
    shallowEqual,
  )
  return keys.map((key) => {
    const x = xOfTicks(key.t, view)
    // Glyphs are centred on x, so one just past an edge can still be partly seen. In a lane 600
    // wide, a key at 611 is drawn and one at 612 is not.
    if (x < -GLYPH || x > laneWidth + GLYPH) return null
    const isSelected = selected.includes(key.id)
    return (
      <PlainButton
        key={key.id}
        aria-label="Keyframe"
        aria-pressed={isSelected}
        data-key={key.id}
        onPointerDown={(event) => {
          if (event.button !== 0) return
          event.stopPropagation()
          const wasSelected = selected.includes(key.id)
          const now = pressKey(key.id, event)
          // `now` is null when the press has just deselected the key. Keys of a locked layer can
          // be selected, but not dragged.
          if (now && !locked) dragSelectedKeys(event, desk, key.id, now, wasSelected, view.pxPerSecond)
        }}
        onClick={(event) => {
          // A press of the keyboard has no pointer before it.
          if (event.detail === 0) pressKey(key.id, event)
        }}
        onKeyDown={(event) => !locked && nudgeKeys(event, desk)}
        onContextMenu={(event) => {
          consume(event)
          // The menu's commands act on the stored selection, so a key outside it must be selected
          // first; a key inside it keeps the others.
          if (!isSelected) graphicViewStore.set({ selectedKeyIds: [key.id] })
          desk.openKeyMenu({ x: event.clientX, y: event.clientY })
        }}
        className="absolute top-1/2 grid size-4 -translate-x-1/2 -translate-y-1/2 touch-none place-items-center rounded-sm"
        style={{ left: x }}
      >
        <KeyframeGlyph kind={glyphKind(row, key)} selected={isSelected} />
      </PlainButton>
    )
  })
})
