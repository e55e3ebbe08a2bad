/*
 * Turns pointer events over the graph into selection, edits and a menu, and leaves the drawing to
 * GraphCurves. A press takes hold of a handle or a keyframe and begins a gesture, or else opens a
 * selection frame. Moves send their edits through `apply`, and the release ends the gesture or
 * cancels it. What is held lives in a ref between press and release. The selection belongs to the
 * parent and names keyframes by property and index, so a drag that reorders a list must report new
 * keys.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import type { Gesture } from '@/common/editing'
import type { Point, TimelineClip } from '@/common/project'
import { useEditor } from '@/ui/editor/state'
import { cx, giveUpOnEscape, type Spot, STILL_PX, whenResized } from '@/ui/shell/kit'
import { hasModifier, selectionAfterPress } from '../drawing/selection'
import { dragHandle, dragKeyframes, type KeyframeDrag, setEasing, setList } from '../edits'
import { curvesOf, durationOf, type KeyframeRef, keyOf, numberOf, refOf } from './curves'
import { GraphCurves, type GraphCurvesProps } from './GraphCurves'
import {
  GRAPH_CANVAS_HEIGHT,
  GRAPH_CANVAS_WIDTH,
  type Handle,
  handleAt,
  keyframeAt,
  keyframesWithin,
  type Plot,
  plotOf,
  rangeOf,
} from './plot'

interface GraphCanvasProps extends Pick<GraphCurvesProps, 'visible' | 'active' | 'mode' | 'selection'> {
  clip: TimelineClip
  /**
   * `isMoved` is true when a drag gave the chosen keyframes new indices, as opposed to the user
   * choosing others.
   */
  onSelect: (selection: ReadonlySet<string>, isMoved?: boolean) => void
  onActivate: (property: string) => void
  onMenu: (menu: (KeyframeRef & { x: number; y: number }) | null) => void
}

type Held = { plot: Plot; edit: Gesture; from: Point; grip: Point; isMoved: boolean } & (
  | { kind: 'handle'; handle: Handle }
  | { kind: 'keyframes'; drag: KeyframeDrag; onlyThis: string | null }
)

/** Smaller frames are a click. */
const CLICK = 5

/** How far the middle of a mark lies from where it was taken hold of. */
const gripOf = (plot: Plot, at: Point, { time, value }: { time: number; value: unknown }): Point => ({
  x: plot.xOf(time) - at.x,
  y: plot.yOf(numberOf(value)) - at.y,
})

export function GraphCanvas(props: GraphCanvasProps) {
  const { clip, visible, active, mode, selection, onSelect, onActivate, onMenu } = props
  const { apply, beginGesture } = useEditor()
  const canvas = useRef<SVGSVGElement>(null)
  const [size, setSize] = useState({ width: GRAPH_CANVAS_WIDTH, height: GRAPH_CANVAS_HEIGHT })
  const held = useRef<Held | null>(null)
  const [dragged, setDragged] = useState<string | null>(null)
  const [hovered, setHovered] = useState<string | null>(null)
  const [frame, setFrame] = useState<{ from: Point; to: Point } | null>(null)

  useEffect(() => {
    const element = canvas.current!
    const unwatch = whenResized(element, () => {
      const { clientWidth, clientHeight } = element
      // An element without a width or height reports zero; the last usable size is kept then, so
      // the plot is not laid out on nothing.
      if (clientWidth && clientHeight) setSize({ width: clientWidth, height: clientHeight })
    })
    return () => {
      unwatch()
      // Unmounting in the middle of a drag brings no release, so the open gesture is ended here.
      held.current?.edit.end()
    }
  }, [])

  const curves = curvesOf(clip)
  const duration = durationOf(clip)
  // The scale rests while something is dragged, or values would run away from the pointer.
  const plot = held.current?.plot ?? plotOf(size, duration, rangeOf(curves, visible, mode, duration))
  const spotOf = (event: Spot): Point => {
    const box = canvas.current!.getBoundingClientRect()
    return { x: event.clientX - box.left, y: event.clientY - box.top }
  }

  const grab = (event: PointerEvent, ref: KeyframeRef) => {
    const from = spotOf(event)
    const key = keyOf(ref)
    const isSelected = selection.has(key)
    const next = new Set(selectionAfterPress([...selection], key, event))
    onSelect(next)
    onActivate(ref.property)
    // A press with Ctrl or Meta can take the keyframe out of the selection; it is then dragged
    // alone. Otherwise all that are selected go along, except keys whose keyframe is no longer in
    // the lists, which dragKeyframes could not look up.
    const moving = next.has(key)
      ? [...next].map(refOf).filter(({ property, index }) => curves[property]?.[index])
      : [ref]
    held.current = {
      kind: 'keyframes',
      plot,
      from,
      grip: gripOf(plot, from, curves[ref.property]![ref.index]!),
      edit: beginGesture('Keyframes verschieben'),
      drag: { curves, grabbed: ref, moving },
      isMoved: false,
      onlyThis: isSelected && !hasModifier(event) ? key : null,
    }
    setDragged(key)
  }

  const press = (event: PointerEvent<SVGSVGElement>) => {
    const at = spotOf(event)
    // With the pointer captured, moves and the release still arrive here when they happen outside
    // the graph.
    event.currentTarget.setPointerCapture(event.pointerId)
    // Handles are looked up for the active property only, and go before a keyframe at the same
    // spot.
    const handle = active ? handleAt(plot, curves, active, at) : undefined
    const ref = keyframeAt(plot, curves, visible, at)
    // The right button begins no gesture. It selects a keyframe that was not selected yet, but
    // keeps a selection that already includes it, so a menu can be meant for several.
    if (event.button === 2) {
      if (ref && !selection.has(keyOf(ref))) onSelect(new Set([keyOf(ref)]))
      return
    }
    if (event.button !== 0) return
    if (handle) {
      held.current = {
        kind: 'handle',
        plot,
        from: at,
        grip: gripOf(plot, at, handle),
        edit: beginGesture('Keyframe-Easing'),
        isMoved: false,
        handle,
      }
    } else if (ref) grab(event, ref)
    else {
      if (!event.ctrlKey && !event.metaKey) onSelect(new Set())
      setFrame({ from: at, to: at })
    }
  }

  const move = (event: PointerEvent) => {
    const at = spotOf(event)
    const now = held.current
    if (frame) return setFrame({ ...frame, to: at })
    if (!now) {
      const ref = keyframeAt(plot, curves, visible, at)
      return setHovered(ref ? keyOf(ref) : null)
    }
    // Measured from the press, and only until the first real move: after that even a shift back to
    // the starting point counts.
    if (!now.isMoved && Math.hypot(at.x - now.from.x, at.y - now.from.y) < STILL_PX) return
    now.isMoved = true
    // The grip keeps the mark from jumping under the pointer: taken at x 103 while its middle is
    // at 100, the grip is -3, and a pointer at 150 puts the mark at 147.
    const pointer = { time: plot.timeAt(at.x + now.grip.x), value: plot.valueAt(at.y + now.grip.y) }
    if (now.kind === 'handle') {
      const { handle } = now
      // A handle shapes the segment up to the next keyframe, and dragHandle reads both ends
      // without checking.
      if (!curves[handle.property]?.[handle.index + 1]) return
      return apply(setEasing(clip.id, [handle], 'bezier', dragHandle(curves, handle, pointer)))
    }
    // Reckoned from the lists as they were at the press, not from the last move. Steps therefore
    // don't add up, and a keyframe that gave way comes back once the dragged one has passed it.
    // Shift turns snapping off.
    const { lists, moved } = dragKeyframes(now.drag, plot, visible, pointer, !event.shiftKey)
    apply([...lists].map(([property, list]) => setList(clip.id, property, list)))
    const keys = moved.map(keyOf)
    // Passing a neighbour changes the indices, so the old keys would now point at other keyframes.
    onSelect(new Set(keys), true)
    setDragged(keys[now.drag.moving.indexOf(now.drag.grabbed)] ?? null)
  }

  const release = (isGivenUp: boolean) => {
    const now = held.current
    // Let go before anything else, so that the next render works out its scale afresh.
    held.current = null
    now?.edit[isGivenUp ? 'cancel' : 'end']()
    setDragged(null)
    if (isGivenUp) return setFrame(null)
    // A plain press on one of several selected keyframes left them all selected in case a drag
    // followed. None did, so it was a click on this one.
    if (now?.kind === 'keyframes' && !now.isMoved && now.onlyThis) onSelect(new Set([now.onlyThis]))
    if (!frame) return
    const { from, to } = frame
    setFrame(null)
    // Both sides must be small: 5 by 5 pixels is still a click, 6 by 2 is a frame.
    if (Math.abs(to.x - from.x) <= CLICK && Math.abs(to.y - from.y) <= CLICK) return
    const inside = keyframesWithin(plot, curves, visible, from, to)
    // A frame around nothing leaves the selection as the press left it: empty, or untouched with
    // Ctrl or Meta.
    if (inside.length > 0) onSelect(new Set(inside.map(keyOf)))
  }

  return (
    <svg
      ref={canvas}
      role="application"
      aria-label="Kurven der Keyframes"
      className={cx(
        'size-full touch-none select-none bg-surface',
        held.current ? 'cursor-grabbing' : hovered ? 'cursor-grab' : 'cursor-crosshair',
      )}
      onPointerDown={press}
      onPointerMove={move}
      onGotPointerCapture={giveUpOnEscape}
      onPointerUp={() => release(false)}
      onPointerCancel={() => release(true)}
      onPointerLeave={() => setHovered(null)}
      onContextMenu={(event) => {
        event.preventDefault()
        const ref = keyframeAt(plot, curves, visible, spotOf(event))
        if (ref) onActivate(ref.property)
        // Over an empty place null goes out in place of a keyframe.
        onMenu(ref ? { ...ref, x: event.clientX, y: event.clientY } : null)
      }}
    >
      <GraphCurves {...{ plot, curves, visible, active, mode, selection, hovered, dragged }} />
      {frame && (
        <rect
          x={Math.min(frame.from.x, frame.to.x)}
          y={Math.min(frame.from.y, frame.to.y)}
          width={Math.abs(frame.to.x - frame.from.x)}
          height={Math.abs(frame.to.y - frame.from.y)}
          strokeDasharray="4 3"
          className="fill-accent/15 stroke-accent/60"
        />
      )}
    </svg>
  )
}
