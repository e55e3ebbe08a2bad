/*
 * Picks the control that fits a parameter's type and gives it a label and a value.
 * EffectParamControl is the way in: it fills in the default, looks up the type in CONTROLS and
 * falls back to a read-only row. The controls keep no values of their own; they bring a stored
 * value of unknown shape into one they can show, and report changes through onChange.
 */
import { useRef } from 'react'
import { numberOr } from '@/common/basics'
import type { CurveParameter, EffectParameter } from '@/common/effects'
import type { Point } from '@/common/project'
import { ColorSwatchRow, HEX6_PATTERN } from '@/ui/editor/kit'
import { ChoiceRow, InlineNumberField, LabeledRow, NumberSlider, Toggle } from '@/ui/shell/kit'
import { LayerControl, type LayerControlProps } from './LayerControl'

interface ControlProps extends LayerControlProps {
  parameter: EffectParameter
}

function SliderControl({ parameter, label, value, onChange, disabled }: ControlProps) {
  // The cast is needed because not every parameter type declares these fields. A parameter that
  // gives none of them runs from 0 to 100 in steps of 1.
  const { min, max, step, unit } = parameter as { min?: number; max?: number; step?: number; unit?: string }
  return (
    <NumberSlider
      min={numberOr(min, 0)}
      max={numberOr(max, 100)}
      step={numberOr(step, 1)}
      unit={unit}
      label={label}
      labelProps={{ title: parameter.description || label }}
      value={Number(value) || 0}
      disabled={disabled}
      onChange={onChange}
    />
  )
}

function ColorControl({ label, value, onChange }: ControlProps) {
  const chooser = useRef<HTMLInputElement>(null)
  // A colour input takes just the six-digit form. Anything else is shown as white, but nothing is
  // written until a colour is chosen.
  const color = typeof value === 'string' && HEX6_PATTERN.test(value) ? value : '#ffffff'
  return (
    <ColorSwatchRow
      label={label}
      color={color}
      onColorChange={onChange}
      onSwatchClick={() => chooser.current?.click()}
    >
      <input
        ref={chooser}
        type="color"
        tabIndex={-1}
        aria-hidden="true"
        value={color}
        onChange={(event) => onChange(event.target.value)}
        className="pointer-events-none absolute right-24 bottom-0 size-0 opacity-0"
      />
    </ColorSwatchRow>
  )
}

type Option = string | number | { value: string | number; label?: string }

function SelectControl({ parameter, label, value, onChange, disabled }: ControlProps) {
  // Brings both notations into one form: 'soft' becomes value 'soft' with label 'soft', and {
  // value: 2 } gets the label '2'.
  const options = ((parameter as { options?: Option[] }).options ?? []).map((option) =>
    typeof option === 'object'
      ? { value: option.value, label: option.label ?? String(option.value) }
      : { value: option, label: String(option) },
  )
  // A choice may come back as text, so '2' is turned into 2 again when all options are numbers.
  // The length is checked because every() is true for an empty list.
  const isNumeric = options.length > 0 && options.every((option) => typeof option.value === 'number')
  return (
    <ChoiceRow
      label={label}
      disabled={disabled}
      value={value as string | number}
      options={options}
      onChange={(value) => onChange(isNumeric ? Number(value) : value)}
    />
  )
}

function PointControl({ label, value, onChange, disabled }: ControlProps) {
  // typeof null is 'object' as well, hence the second test. A missing axis counts as 0, and
  // editing one axis writes both.
  const given = (typeof value === 'object' && value ? value : {}) as Partial<Point>
  const point = { x: numberOr(given.x, 0), y: numberOr(given.y, 0) }
  return (
    <LabeledRow label={label}>
      {(['x', 'y'] as const).map((axis) => (
        <span key={axis} className="flex items-center gap-1 text-xs">
          <span className="text-muted">{axis.toUpperCase()}</span>
          <InlineNumberField
            value={point[axis]}
            step={0.01}
            disabled={disabled}
            ariaLabel={`${label} ${axis.toUpperCase()}`}
            onChange={(next) => onChange({ ...point, [axis]: next })}
          />
        </span>
      ))}
    </LabeledRow>
  )
}

const ToggleControl = ({ parameter, label, value, onChange, disabled }: ControlProps) => (
  <Toggle
    label={<span className="text-muted text-xs">{label}</span>}
    title={parameter.description}
    checked={Boolean(value)}
    disabled={disabled}
    onChange={onChange}
  />
)

/**
 * The letters shown beside the three fields; their position is the index into the value.
 */
const TRIPLES: Readonly<Record<string, readonly string[]>> = { hsl: ['F', 'S', 'L'], rgb: ['R', 'G', 'B'] }

/** Three numbers of one colour: its channels, or how far hue, saturation and lightness are moved. */
function TripleControl({ parameter, label, value, onChange, disabled }: ControlProps) {
  const initial = parameter.default as readonly number[]
  // The default sets the length and fills gaps: [0.5] over [0, 0, 0] gives [0.5, 0, 0]. It must
  // hold three numbers, because with() throws a RangeError for an index beyond the end.
  const values = initial.map((fallback, index) => numberOr((value as number[] | null)?.[index], fallback))
  // Decides letters and range together: whole steps from -180 to 180 for all three parts of hsl,
  // steps of 0.01 from -4 to 4 otherwise.
  const isHsl = (parameter as CurveParameter).parts === 'hsl'
  return (
    <LabeledRow label={<span title={parameter.description}>{label}</span>}>
      {TRIPLES[isHsl ? 'hsl' : 'rgb']!.map((part, index) => (
        <span key={part} className="flex items-center gap-0.5 text-xs">
          <span className="text-muted">{part}</span>
          <InlineNumberField
            value={values[index]}
            step={isHsl ? 1 : 0.01}
            min={isHsl ? -180 : -4}
            max={isHsl ? 180 : 4}
            disabled={disabled}
            ariaLabel={`${label} ${part}`}
            onChange={(next) => onChange(values.with(index, next))}
          />
        </span>
      ))}
    </LabeledRow>
  )
}

/**
 * Says whether there is a value without offering to change it. The default is filled in before, so
 * the dash means that neither exists.
 */
const OtherControl = ({ label, value }: ControlProps) => (
  <LabeledRow label={label}>
    <span className="text-muted text-xs">{value == null ? '—' : 'gesetzt'}</span>
  </LabeledRow>
)

/**
 * Partial on purpose of the lookup below: a type without an entry is still drawn, by OtherControl.
 */
const CONTROLS: Partial<Record<EffectParameter['type'], (props: ControlProps) => React.ReactNode>> = {
  slider: SliderControl,
  number: SliderControl,
  angle: SliderControl,
  toggle: ToggleControl,
  checkbox: ToggleControl,
  color: ColorControl,
  select: SelectControl,
  dropdown: SelectControl,
  point: PointControl,
  curve: TripleControl,
  'clip-reference': LayerControl,
}

export const labelOf = ({ displayName, name }: EffectParameter) => displayName || name

export function EffectParamControl(props: Omit<ControlProps, 'label'>) {
  const { parameter, value } = props
  const Control = CONTROLS[parameter.type] ?? OtherControl
  // value comes after the spread so that it replaces the one in props. ?? lets a stored 0, false
  // or empty text stand and gives way to the default just for null and undefined.
  return <Control {...props} label={labelOf(parameter)} value={value ?? parameter.default} />
}
