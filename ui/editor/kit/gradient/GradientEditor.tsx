import { type KeyboardEvent, type PointerEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import {
  addGradientStop,
  type GradientStop,
  gradientCss,
  moveGradientStop,
  parseGradientStops,
  patchGradientStop,
  removeGradientStop,
  serializeGradientStops,
} from '@/common/graphics'
import { consume, InlineNumberField, LabeledRow, PlainButton, SmallIconButton } from '@/ui/shell/kit'
import { ColorRow } from '../ColorRow'
import { CHECKERBOARD } from '../ColorSwatchRow'
import { type GradientGesture, useStopDrag } from './useStopDrag'

interface GradientEditorProps {
  /** The JSON text of a list of colours. */
  value: string
  onChange(value: string, gestureKey?: unknown): void
  beginGesture?(name: string): GradientGesture
  disabled?: boolean
  /** So many colours stay at least. */
  fewest?: number
}

const NO_GESTURE: GradientGesture = { end() {} }
const KEY_STEP = 0.01

/** A gradient as a bar with a pin for each of its colours. */
export function GradientEditor(props: GradientEditorProps) {
  const { value, onChange, beginGesture = () => NO_GESTURE, disabled = false, fewest = 1 } = props
  const parsed = parseGradientStops(value)
  const [selected, setSelected] = useState(0)
  const picking = useRef<GradientGesture | null>(null)
  const bar = useRef<HTMLDivElement>(null)
  const latest = useRef(value)
  latest.current = value

  const commit = (name: string, stops: readonly GradientStop[]) => {
    const gesture = beginGesture(name)
    onChange(serializeGradientStops(stops), gesture.key)
    gesture.end()
  }
  const endPicking = () => {
    picking.current?.end()
    picking.current = null
  }
  const end = useEffectEvent(endPicking)
  useEffect(() => () => end(), [])

  const drag = useStopDrag({
    bar,
    stops: parsed,
    fewest,
    begin: beginGesture,
    report: (next, gesture) => onChange(next, gesture.key),
    select: setSelected,
  })
  const stops = drag.shown?.stops ?? parsed
  const index = Math.min(drag.shown?.index ?? selected, stops.length - 1)
  const stop = stops[index]
  const canRemove = !disabled && parsed.length > fewest

  const remove = () => {
    commit('stop-remove', removeGradientStop(parsed, index))
    setSelected(Math.max(0, index - 1))
  }
  const add = (event: PointerEvent<HTMLElement>) => {
    if (disabled || event.button !== 0) return
    const box = event.currentTarget.getBoundingClientRect()
    const added = addGradientStop(parsed, box.width ? (event.clientX - box.left) / box.width : 0)
    commit('stop-add', added.stops)
    setSelected(added.index)
  }
  const pressPin = (event: PointerEvent<HTMLElement>, at: number) => {
    event.stopPropagation()
    if (disabled || event.button !== 0) return
    endPicking()
    setSelected(at)
    event.currentTarget.focus()
    drag.press(event, at)
  }
  const pressKey = (event: KeyboardEvent, at: number) => {
    if (disabled) return
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (way) {
      const moved = moveGradientStop(
        parsed,
        at,
        parsed[at]!.offset + way * KEY_STEP * (event.shiftKey ? 10 : 1),
      )
      if (moved !== parsed) commit('stop-key', moved)
    } else if (['Delete', 'Backspace'].includes(event.key)) {
      if (canRemove) remove()
    } else return
    consume(event)
  }
  const recolour = (look: Partial<GradientStop>) => {
    const what = look.color === undefined ? 'stop-opacity' : 'stop-color'
    if (!picking.current) return commit(what, patchGradientStop(parsed, index, look))
    const next = patchGradientStop(parseGradientStops(latest.current), index, look)
    onChange(serializeGradientStops(next), picking.current.key)
  }

  const bared = drag.shown?.isOff ? stops.filter((_, at) => at !== index) : stops
  return (
    <div className="flex flex-col gap-1">
      <div className="relative mx-1.5 mb-4">
        <div
          ref={bar}
          title="Klicken: Farbunterbrechung hinzufügen"
          onPointerDown={add}
          className={`h-6 overflow-hidden rounded border border-line ${disabled ? 'opacity-50' : 'cursor-copy'}`}
          style={{ background: CHECKERBOARD }}
        >
          <div className="size-full" style={{ background: gradientCss(bared) }} />
        </div>
        {stops.map(({ offset, color }, at) => (
          <PlainButton
            key={at}
            role="slider"
            data-owns-keys="Delete Backspace"
            aria-label="Farbunterbrechung"
            aria-valuemin={0}
            aria-valuemax={100}
            aria-valuenow={Math.round(offset * 100)}
            aria-valuetext={`${Math.round(offset * 100)} %, ${color}`}
            aria-disabled={disabled || undefined}
            onPointerDown={(event) => pressPin(event, at)}
            onKeyDown={(event) => pressKey(event, at)}
            onFocus={() => setSelected(at)}
            className="absolute top-full mt-px h-4 w-3 -translate-x-1/2 touch-none"
            style={{ left: `${offset * 100}%`, opacity: drag.shown?.isOff && at === index ? 0.3 : undefined }}
          >
            <svg viewBox="0 0 12 16" aria-hidden="true" className="size-full overflow-visible">
              <path
                d="M6 1 11 6V15H1V6Z"
                fill={color}
                className={at === index ? 'stroke-accent' : 'stroke-text'}
                strokeWidth={at === index ? 2 : 1}
              />
            </svg>
          </PlainButton>
        ))}
      </div>
      {stop && (
        <>
          <LabeledRow label="Position">
            <InlineNumberField
              ariaLabel="Position der Farbunterbrechung"
              value={stop.offset * 100}
              unit=" %"
              min={0}
              max={100}
              step={0.1}
              decimals={1}
              disabled={disabled}
              onChange={(percent) => commit('stop-offset', moveGradientStop(parsed, index, percent / 100))}
            />
            <SmallIconButton
              icon="delete"
              title="Farbunterbrechung entfernen"
              disabled={!canRemove}
              onClick={remove}
            />
          </LabeledRow>
          <ColorRow
            label="Farbe"
            color={stop.color}
            opacity={stop.opacity}
            onChange={(color) => recolour({ color })}
            onOpacityChange={(opacity) => recolour({ opacity })}
            onPicker={(isOpen) => {
              if (isOpen) picking.current = beginGesture('stop-picker')
              else endPicking()
            }}
          />
        </>
      )}
    </div>
  )
}
