import { type KeyboardEvent, useRef, useState } from 'react'
import { clamp, thousandths } from '@/common/basics'
import {
  emptyHueCurve,
  evalHueCurve,
  evalLumaCurve,
  HUE_CURVE_POINTS,
  type HueCurves,
  isCurveFlat,
} from '@/common/effects'
import { useHeldStep } from '@/ui/editor/kit'
import { IconButton, SelectField, type Spot } from '@/ui/shell/kit'
import { useKept } from '@/ui/shell/store'

type HueCurveKind = keyof HueCurves

const KINDS: readonly { id: HueCurveKind; title: string; isOverLuma?: boolean }[] = [
  { id: 'hueVsSat', title: 'Farbton vs. Sättigung' },
  { id: 'hueVsHue', title: 'Farbton vs. Farbton' },
  { id: 'hueVsLuma', title: 'Farbton vs. Luma' },
  { id: 'lumaVsSat', title: 'Luma vs. Sättigung', isOverLuma: true },
]

const VIEW = { width: 240, height: 120, reach: 52 }
const SAMPLES = 96
export const HUES = Array.from({ length: 7 }, (_, i) => `hsl(${i * 60} 75% 50%)`).join(', ')

const yOf = (value: number) => VIEW.height / 2 - VIEW.reach * value

interface HueCurveEditorProps {
  curves: HueCurves
  onChange: (kind: HueCurveKind, values: number[]) => void
  disabled?: boolean
}

/** Bends saturation, hue and lightness by hue or by lightness; its points move up and down. */
export function HueCurveEditor({ curves, onChange, disabled }: HueCurveEditorProps) {
  const [kindId, setKindId] = useKept<HueCurveKind>('hue curve', 'hueVsSat')
  const [focused, setFocused] = useState<number | null>(null)
  const graph = useRef<SVGSVGElement>(null)
  const hold = useHeldStep('Farbton-Kurve')
  const { title, isOverLuma } = KINDS.find(({ id }) => id === kindId)!
  const curve = curves[kindId]
  const values = Array.from({ length: HUE_CURVE_POINTS }, (_, i) => Number(curve?.[i]) || 0)

  const steps = isOverLuma ? HUE_CURVE_POINTS - 1 : HUE_CURVE_POINTS
  const labelOf = (index: number) =>
    isOverLuma ? `${Math.round((index / steps) * 100)} %` : `${index * 30}°`
  const set = (index: number, value: number) =>
    onChange(kindId, values.with(index, clamp(thousandths(value), -1, 1)))
  const move = (index: number, event: Spot) => {
    const { top, height } = graph.current!.getBoundingClientRect()
    const y = ((event.clientY - top) / height) * VIEW.height
    set(index, (VIEW.height / 2 - y) / VIEW.reach)
  }
  const onKeyDown = (event: KeyboardEvent, index: number) => {
    const step = event.shiftKey ? 0.01 : 0.05
    if (event.key === 'ArrowUp') set(index, values[index]! + step)
    else if (event.key === 'ArrowDown') set(index, values[index]! - step)
    else if (event.key === 'Delete' || event.key === 'Backspace') set(index, 0)
    else return
    event.preventDefault()
  }

  const evaluate = isOverLuma ? evalLumaCurve : evalHueCurve
  const line = Array.from({ length: SAMPLES + 1 }, (_, j) => {
    const at = j / SAMPLES
    return `${(VIEW.width * at).toFixed(1)},${yOf(clamp(evaluate(values, at), -1.2, 1.2)).toFixed(1)}`
  }).join(' ')
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-center gap-1">
        <SelectField
          title="Kurventyp"
          aria-label="Kurventyp"
          value={kindId}
          disabled={disabled}
          options={KINDS.map(({ id, title }) => ({
            value: id,
            label: title + (isCurveFlat(curves[id]) ? '' : ' •'),
          }))}
          onChange={({ target }) => {
            setKindId(target.value as HueCurveKind)
            setFocused(null)
          }}
        />
        <IconButton
          icon="undo"
          size="xs"
          title={`${title} zurücksetzen`}
          disabled={disabled || isCurveFlat(curve)}
          onClick={() => onChange(kindId, emptyHueCurve())}
        />
      </div>
      <svg
        ref={graph}
        role="application"
        aria-label={title}
        data-owns-keys="Delete Backspace"
        viewBox={`0 0 ${VIEW.width} ${VIEW.height}`}
        className="w-full touch-none overflow-visible rounded-md bg-surface"
      >
        {[0.25, 0.5, 0.75].map((share) => (
          <line
            key={share}
            x2={VIEW.width}
            y1={VIEW.height * share}
            y2={VIEW.height * share}
            className="stroke-text/15"
            strokeDasharray={share === 0.5 ? undefined : '3 3'}
          />
        ))}
        <polyline points={line} className="fill-none stroke-text" strokeWidth={1.5} />
        {values.map((value, index) => (
          <circle
            key={index}
            cx={(VIEW.width * index) / steps}
            cy={yOf(value)}
            r={index === focused ? 4.5 : 3.5}
            role="slider"
            tabIndex={disabled ? -1 : 0}
            aria-label={`${title} bei ${labelOf(index)}`}
            aria-valuemin={-1}
            aria-valuemax={1}
            aria-valuenow={value}
            className={`cursor-ns-resize stroke-accent ${value === 0 ? 'fill-surface' : 'fill-accent'}`}
            strokeWidth={1.5}
            onFocus={() => setFocused(index)}
            onKeyDown={(event) => onKeyDown(event, index)}
            onDoubleClick={() => set(index, 0)}
            onPointerDown={(event) => {
              if (disabled || event.button !== 0) return
              setFocused(index)
              hold(event, (at) => move(index, at))
            }}
          />
        ))}
      </svg>
      <span
        className="h-1.5 rounded-full"
        style={{ background: `linear-gradient(to right, ${isOverLuma ? '#000, #fff' : HUES})` }}
      />
      <span className="h-4 text-right text-[11px] text-muted tabular-nums">
        {focused !== null &&
          `${labelOf(focused)} · ${values[focused]! < 0 ? '' : '+'}${values[focused]!.toFixed(2)}`}
      </span>
    </div>
  )
}
