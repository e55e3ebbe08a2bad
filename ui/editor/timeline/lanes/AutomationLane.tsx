/*
 * Draws a track's automation as a line with points and turns presses into keyframe edits. New and
 * existing points share one drag, which runs in an edit transaction and looks the point up in the
 * current tracks on every move, since the props it closed over are those of the render in which it
 * began. The time of the last added point is kept outside the render state, so that a double click
 * can tell a point it has just made from an older one.
 */
import { type PointerEvent, useRef, useState } from 'react'
import { clamp, withComma } from '@/common/basics'
import { type ActionType, actionWith } from '@/common/editing'
import { goesByKey, PlainButton } from '@/ui/shell/kit'
import { HEADER_WIDTH } from '../geometry'
import { type DragTooltip, heldIndex, tooltipAt } from '../gestures/drag'
import { followPointer } from '../pointerDrag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'

/**
 * Stands in for parameters without an entry of their own, which are then labelled with their plain
 * name.
 */
const UNKNOWN = { min: 0, max: 1, default: 0.5, color: '#ffaa00', unit: '', displayMultiplier: 1 }

const AUTOMATION_PARAMS: Record<string, typeof UNKNOWN & { label: string }> = {
  volume: {
    label: 'Lautstärke',
    min: 0,
    max: 200,
    default: 100,
    color: 'var(--color-success)',
    unit: '%',
    displayMultiplier: 1,
  },
}

const automationSpec = (param: string) => AUTOMATION_PARAMS[param] ?? { label: param, ...UNKNOWN }

type Point = Record<'time' | 'value', number>

const DOUBLE_CLICK_MS = 600

export function AutomationHeader({ param, height }: { param: string; height: number }) {
  const { label, color } = automationSpec(param)
  return (
    <div
      style={{ width: HEADER_WIDTH, height, color }}
      className="sticky left-0 z-30 flex shrink-0 items-center justify-end border-r border-b border-line bg-surface-1 px-3 text-[11px]"
    >
      {label}
    </div>
  )
}

interface Props {
  trackId: string
  param: string
  /**
   * Expected in order of time: the neighbours of a point are taken by index. Without any, the line
   * lies flat at the default.
   */
  keyframes: readonly Point[] | undefined
  /** Seconds. */
  duration: number
  pxPerSec: number
  height: number
}

/** A track's value over time: a click adds a point, a drag moves it, a double click takes it away. */
export function AutomationLane({ trackId, param, keyframes = [], duration, pxPerSec, height }: Props) {
  const { editor, dragView, tracks } = useStage()
  const band = useRef<HTMLDivElement>(null)
  const [dragged, setDragged] = useState<number | null>(null)
  // Minus infinity, so that before the first added point no double click seems to follow one.
  const addedAt = useRef(Number.NEGATIVE_INFINITY)
  const { label, min, max, color, unit, displayMultiplier, default: rest } = automationSpec(param)

  // Leaves two pixels free above and below. At a height of 44 a volume of 200 lies at 2, 100 at 22
  // and 0 at 42.
  const yOf = (value: number) => height - ((value - min) / (max - min)) * (height - 4) - 2
  // The inverse of yOf, held inside the lane: at that height a pointer at 22 gives 100 again, and
  // one above the lane gives the maximum.
  const pointAt = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const box = band.current!.getBoundingClientRect()
    return {
      time: clamp((clientX - box.left) / pxPerSec, 0, duration),
      value: clamp(min + ((height - (clientY - box.top) - 2) / (height - 4)) * (max - min), min, max),
    }
  }
  const dispatch = (type: ActionType, payload: object) =>
    editor.dispatch(actionWith(type, { trackId, param, ...payload }))

  const valueText = (value: number) => `${Math.round(value * displayMultiplier)}${unit && ` ${unit}`}`
  const showValue = (tooltip: DragTooltip | null) => dragView.set((view) => ({ ...view, tooltip }))

  /** Moves a point between its neighbours, so that the index means the same one all the way. */
  const drag = (event: PointerEvent, index: number, earliest = 0, latest = duration, isNew = false) => {
    const edits = new EditTransaction(editor)
    let held = isNew ? pointAt(event) : keyframes[index]!
    // A new point is an edit from the press on. For an existing one the transaction begins with
    // the first move, so a mere click on it changes nothing.
    if (isNew) {
      edits.begin()
      dispatch('ADD_AUTOMATION_KEYFRAME', held)
    }
    setDragged(index)
    followPointer(event, {
      edits,
      move(pointer) {
        edits.begin()
        const { time, value } = pointAt(pointer)
        // Read from the stage, because `keyframes` does not change for a drag that is already
        // running.
        const points = tracks().find(({ id }) => id === trackId)?.automationKeyframes?.[param] ?? []
        // `held` is what the last step wrote, which is how the point is found again among the
        // current ones.
        const now = heldIndex(points, held, index)
        // Has to be stored before the next move, which searches for the point by it. The value
        // needs no clamp here, as pointAt has done that.
        held = { time: clamp(time, earliest, latest), value }
        dispatch('MOVE_AUTOMATION_KEYFRAME', { index: now, ...held })
        showValue({ ...tooltipAt(pointer), text: valueText(value) })
      },
      leave() {
        setDragged(null)
        showValue(null)
      },
    })
  }
  const press = (event: PointerEvent, index: number) => {
    // Otherwise the press would reach the lane beneath and add another point.
    event.stopPropagation()
    // The first and last points lack a neighbour; the undefined limit then falls back to 0 or the
    // duration.
    if (event.button === 0) drag(event, index, keyframes[index - 1]?.time, keyframes[index + 1]?.time)
  }
  const addPoint = (event: PointerEvent) => {
    event.stopPropagation()
    if (event.button !== 0) return
    const { time } = pointAt(event)
    // The place the new point will take, behind those at the same time: with points at 1, 3 and 5
    // a click at 3 gives 2, so it can move between 3 and 5.
    const index = keyframes.filter((point) => point.time <= time).length
    // The event's own time, which can be compared with that of the double click later.
    addedAt.current = event.timeStamp
    drag(event, index, keyframes[index - 1]?.time, keyframes[index]?.time, true)
  }

  // Carries the first and last values on to the edges of the lane, so the line spans the whole
  // duration.
  const line: Point[] = [
    { time: 0, value: keyframes[0]?.value ?? rest },
    ...keyframes,
    { time: duration, value: keyframes.at(-1)?.value ?? rest },
  ]
  const points = line.map(({ time, value }) => `${time * pxPerSec},${yOf(value)}`).join(' ')

  return (
    <div
      ref={band}
      style={{ height, '--param': color } as React.CSSProperties}
      onPointerDown={addPoint}
      // Above the playhead, which is seen through it: there, too, a click means the lane.
      className="relative z-[21] flex-1 cursor-crosshair border-b border-line text-(--param)"
    >
      <svg aria-hidden="true" className="pointer-events-none absolute inset-0 size-full">
        <line
          x1="0"
          x2="100%"
          y1={yOf(rest)}
          y2={yOf(rest)}
          className="stroke-current opacity-15"
          strokeDasharray="4 4"
        />
        <polygon
          points={`${points} ${duration * pxPerSec},${height} 0,${height}`}
          className="fill-current opacity-8"
        />
        <polyline points={points} className="fill-none stroke-current opacity-80" strokeWidth="1.5" />
      </svg>
      {keyframes.map(({ time, value }, index) => {
        const text = `${label} ${valueText(value)} bei ${withComma(time, 2)} s`
        return (
          <PlainButton
            key={index}
            label={text}
            {...goesByKey(() => dispatch('DELETE_AUTOMATION_KEYFRAME', { index }))}
            onPointerDown={(event) => press(event, index)}
            onDoubleClick={(event) => {
              // The first of the two clicks may just have made the point.
              const isNew = event.timeStamp - addedAt.current < DOUBLE_CLICK_MS
              // A point added at 1000 ms survives a double click at 1250 ms; from 1600 ms on it
              // would be deleted.
              if (!isNew) dispatch('DELETE_AUTOMATION_KEYFRAME', { index })
            }}
            style={{ left: time * pxPerSec, top: yOf(value) }}
            className="absolute flex size-4 -translate-1/2 cursor-grab items-center justify-center"
          >
            <span
              className={`size-2 rotate-45 ring-1 ring-surface ${dragged === index ? 'bg-text' : 'bg-(--param)'}`}
            />
          </PlainButton>
        )
      })}
    </div>
  )
}
