import { type PointerEvent, useRef, useState } from 'react'
import { followPointer } from '../pointer-drag'
import { useStage } from '../stage'
import { EditTransaction } from '../transaction'
import { automationSpec } from './automation-params'

interface Point {
  time: number
  value: number
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

interface Props {
  trackId: string
  param: string
  keyframes: readonly Point[] | undefined
  /** Seconds. */
  duration: number
  pxPerSec: number
  height: number
}

/** A track's value over time: a click adds a point, a drag moves it, a double click takes it away. */
export function AutomationLane({ trackId, param, keyframes = [], duration, pxPerSec, height }: Props) {
  const { editor } = useStage()
  const band = useRef<HTMLDivElement>(null)
  const [dragged, setDragged] = useState<number | null>(null)
  const { label, min, max, color, unit, displayMultiplier, default: rest } = automationSpec(param)
  const sorted = [...keyframes].sort((a, b) => a.time - b.time)

  const yOf = (value: number) => height - ((value - min) / (max - min)) * (height - 4) - 2
  const pointAt = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => {
    const box = band.current!.getBoundingClientRect()
    return {
      time: clamp((clientX - box.left) / pxPerSec, 0, duration),
      value: clamp(min + ((height - (clientY - box.top) - 2) / (height - 4)) * (max - min), min, max),
    }
  }
  const dispatch = (type: string, payload: object) =>
    editor.dispatch({ type, payload: { trackId, param, ...payload } })

  const press = (index: number) => (event: PointerEvent) => {
    event.stopPropagation()
    if (event.button !== 0) return
    const transaction = new EditTransaction(editor, 'MOVE_AUTOMATION_KEYFRAME')
    // Between its neighbours, so that the index means the same point all the way.
    const earliest = sorted[index - 1]?.time ?? 0
    const latest = sorted[index + 1]?.time ?? duration
    setDragged(index)
    followPointer(event.pointerId, {
      move(pointer) {
        transaction.begin()
        const { time, value } = pointAt(pointer)
        dispatch('MOVE_AUTOMATION_KEYFRAME', { index, time: clamp(time, earliest, latest), value })
      },
      end() {
        setDragged(null)
        transaction.end()
      },
      cancel() {
        setDragged(null)
        transaction.rollBack()
      },
    })
  }

  const line: Point[] = [
    { time: 0, value: sorted[0]?.value ?? rest },
    ...sorted,
    { time: duration, value: sorted.at(-1)?.value ?? rest },
  ]
  const points = line.map(({ time, value }) => `${time * pxPerSec},${yOf(value)}`).join(' ')

  return (
    <div
      ref={band}
      style={{ height, '--param': color } as React.CSSProperties}
      onPointerDown={(event) => {
        event.stopPropagation()
        if (event.button === 0) dispatch('ADD_AUTOMATION_KEYFRAME', pointAt(event))
      }}
      className="relative flex-1 cursor-crosshair border-b border-line bg-surface-1 text-(--param)"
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
      <span className="pointer-events-none sticky left-[204px] text-[9px] opacity-70">{label}</span>
      {sorted.map(({ time, value }, index) => {
        const text = `${label} ${Math.round(value * displayMultiplier)}${unit && ` ${unit}`} bei ${time.toFixed(2)} s`
        return (
          <button
            key={index}
            type="button"
            title={text}
            aria-label={text}
            onPointerDown={press(index)}
            onDoubleClick={() => dispatch('DELETE_AUTOMATION_KEYFRAME', { index })}
            onKeyDown={(event) => {
              if (event.key !== 'Delete' && event.key !== 'Backspace') return
              event.stopPropagation()
              dispatch('DELETE_AUTOMATION_KEYFRAME', { index })
            }}
            style={{ left: time * pxPerSec, top: yOf(value) }}
            className="absolute flex size-4 -translate-1/2 cursor-grab items-center justify-center"
          >
            <span
              className={`size-2 rotate-45 ring-1 ring-surface ${dragged === index ? 'bg-text' : 'bg-(--param)'}`}
            />
          </button>
        )
      })}
    </div>
  )
}
