/*
 * Draws the keys of a property as squares on its curves, with easing handles on the selected ones,
 * and turns presses and drags on them into edits. A key press updates the selection first and then
 * hands over to the key drag; a handle drag is turned back into time and value and sent as a new
 * ease. While the view is being panned, presses are left to bubble up to the area around.
 */
import type { KeyboardEvent, PointerEvent } from 'react'
import { type GraphicKey, resolvedKeys } from '@/common/graphics'
import type { Point } from '@/common/project'
import { HandleArm, hasModifier } from '@/ui/editor/curves'
import { consume } from '@/ui/shell/kit'
import { type EditGesture, trackEditDrag } from '../../editing'
import { nudgeKeys, pressKey } from '../../timeline'
import { colourOf } from '../model/colours'
import { type GraphEntry, partOf } from '../model/entries'
import { easeFromHandle, easeOf, type HandleSide, handlePoint } from '../model/handles'
import { type GraphView, keySpeed, timeAt, valueAt, xOf, yOf } from '../model/plane'
import { dragKeys } from './dragKeys'
import type { GraphDesk } from './GraphDesk'

const SQUARE = 7
/**
 * Side of an invisible square around the drawn one, which makes a key of 7 pixels easier to hit.
 */
const REACH = 16

interface KeyPointsProps {
  entry: GraphEntry
  view: GraphView
  selected: ReadonlySet<string>
  desk: GraphDesk
  /** Presses move the paper instead. */
  isPanning: boolean
}

/** The keys of one property on its curves, and the handles of the selected ones. */
export function KeyPoints(props: KeyPointsProps) {
  const { entry, view, selected } = props
  const keys = resolvedKeys(entry.prop)
  // A speed graph has one curve for each property, so each key appears once; a value with three
  // numbers gives three squares for each key in a value graph.
  const dims = view.mode === 'speed' ? [0] : Array.from({ length: entry.dims }, (_, dim) => dim)
  return dims.flatMap((dim) =>
    keys.map((key, index) => {
      const at = {
        x: xOf(key.t, view),
        y: yOf(view.mode === 'speed' ? keySpeed(entry, index) : partOf(key.v, dim), view),
      }
      // The first key has no way leading in and the last none leading out, so these get no handle
      // on that side.
      const previous = keys[index - 1]
      const next = keys[index + 1]
      const isSelected = selected.has(key.id)
      // The handles come before the key because SVG paints later elements on top, so the key wins
      // where they overlap.
      return (
        <g key={`${key.id}|${dim}`}>
          {isSelected && previous && (
            <EaseHandle {...props} k0={previous} k1={key} side="in" dim={dim} at={at} />
          )}
          {isSelected && next && <EaseHandle {...props} k0={key} k1={next} side="out" dim={dim} at={at} />}
          <KeyPoint {...props} keyframe={key} dim={dim} at={at} isSelected={isSelected} />
        </g>
      )
    }),
  )
}

interface KeyPointProps extends KeyPointsProps {
  keyframe: GraphicKey
  dim: number
  at: Point
  isSelected: boolean
}

function KeyPoint({ entry, view, desk, isPanning, keyframe, dim, at, isSelected }: KeyPointProps) {
  const press = (event: PointerEvent) => {
    // Returns before the propagation is stopped, so that the area gets the press and can pan.
    if (event.button !== 0 || isPanning) return
    event.stopPropagation()
    const now = pressKey(keyframe.id, event)
    // A key of a locked entry can still be selected, but not dragged.
    if (!now || entry.locked) return
    // `isSelected` is the state before this press. Pressing one of several selected keys keeps
    // them all, as they may be about to be dragged together; whether it was a mere click is known
    // only on release.
    const isAmongOthers = isSelected && now.length > 1 && !hasModifier(event)
    dragKeys(event, { entry, keyId: keyframe.id, dim, selected: now, view, isAmongOthers }, desk)
  }
  // Enter and space select like a press does, and the event is consumed so that it does nothing
  // else. Other keys go on to nudging unless the entry is locked.
  const handleKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter' || event.key === ' ') {
      consume(event)
      return void pressKey(keyframe.id, event)
    }
    if (!entry.locked) nudgeKeys(event, desk)
  }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing has no buttons of its own
    <g
      role="button"
      tabIndex={0}
      aria-label="Keyframe"
      aria-pressed={isSelected}
      data-key={keyframe.id}
      onPointerDown={press}
      onKeyDown={handleKey}
      className="cursor-grab"
      transform={`translate(${at.x} ${at.y})`}
    >
      <rect x={-REACH / 2} y={-REACH / 2} width={REACH} height={REACH} fill="transparent" />
      <rect
        x={-SQUARE / 2}
        y={-SQUARE / 2}
        width={SQUARE}
        height={SQUARE}
        fill={isSelected ? 'var(--color-accent)' : 'var(--color-surface)'}
        stroke={isSelected ? 'var(--color-text)' : colourOf(dim)}
        strokeWidth={1.5}
      />
    </g>
  )
}

interface EaseHandleProps extends KeyPointsProps {
  k0: GraphicKey
  k1: GraphicKey
  side: HandleSide
  dim: number
  /** The key that it belongs to. */
  at: Point
}

function EaseHandle({ entry, view, desk, isPanning, k0, k1, side, dim, at }: EaseHandleProps) {
  // Null for a segment that holds, and in a value graph also where this number does not change
  // between the two keys, as its line stays level however it is eased.
  const point = handlePoint(k0, k1, side, view.mode, dim)
  if (!point) return null
  const spot = { x: xOf(point.x, view), y: yOf(point.y, view) }
  // In a graph of speeds the line starts at the speed of its own side.
  const from = view.mode === 'speed' ? { x: at.x, y: yOf(easeOf(k0, k1, side)!.speed, view) } : at
  const press = (event: PointerEvent<SVGElement>) => {
    if (event.button !== 0 || isPanning || entry.locked) return
    event.stopPropagation()
    const { compId, run, begin } = desk
    const box = event.currentTarget.ownerSVGElement!.getBoundingClientRect()
    // Keeps the grip where the handle was caught, so it does not jump to the pointer. Caught at
    // 203 with the handle at 200, the offset is -3, and a pointer at 213 puts the handle at 210.
    const off = { x: spot.x - (event.clientX - box.left), y: spot.y - (event.clientY - box.top) }
    // The leaving ease is stored on the earlier key, the arriving one on the later key.
    const keyRefs = [{ layerId: entry.layerId, path: entry.path, keyId: side === 'out' ? k0.id : k1.id }]
    // Works with the keys and the view as they were at the press. Each event gives a full position
    // and not a step, so nothing adds up over the drag.
    const follow = ({ clientX, clientY }: globalThis.PointerEvent, gesture: () => EditGesture) => {
      const to = {
        x: timeAt(clientX - box.left + off.x, view),
        y: valueAt(clientY - box.top + off.y, view),
      }
      // In a value graph, a leaving handle dragged to half the time and half the change of a
      // one-second way over a distance of 100 gives an influence of 50 and a speed of 50 / 0.5 =
      // 100 per second.
      const ease = easeFromHandle(k0, k1, to, side, view.mode, dim)
      run(
        'keys.setEase',
        { compId, keyRefs, ...(side === 'out' ? { easeOut: ease } : { easeIn: ease }) },
        { coalesceKey: gesture().key },
      )
    }
    trackEditDrag(() => begin('graph-ease'), follow)
  }
  return (
    <HandleArm
      role="button"
      aria-label={side === 'in' ? 'Eingangsgriff' : 'Ausgangsgriff'}
      at={spot}
      from={from}
      colour={colourOf(view.mode === 'speed' ? 0 : dim)}
      onPointerDown={press}
      className="cursor-grab"
      strokeWidth={6}
      style={{ stroke: 'transparent' }}
    />
  )
}
