/*
 * Edits a gradient that its caller owns: the colour stops, and depending on the place either an
 * angle or a centre with radius. It keeps no state; every edit hands a whole new gradient to
 * onChange. Stops pass through text in both directions, since the stop editor takes and returns
 * them serialized.
 */
import {
  addGradientStop,
  type ClipGradient,
  type GradientStop,
  parseGradientStops,
  serializeGradientStops,
  sortStopsStable,
} from '@/common/graphics'
import { GradientEditor } from '@/ui/editor/kit'
import { SmallButton } from '@/ui/shell/kit'
import { PropertySliderRow } from './rows'
import { stopsFrom } from './shapeEdits'

/**
 * Gives stops that can be drawn even where the gradient has none: if parsing leaves nothing,
 * stopsFrom() steps in.
 */
function stopsOf({ stops }: ClipGradient): GradientStop[] {
  // The default opacity stands before the spread, so a stop with opacity 40 keeps its 40 and one
  // without gets 100.
  const text = JSON.stringify((stops ?? []).map((stop) => ({ opacity: 100, ...stop })))
  const known = parseGradientStops(text)
  return known.length ? known : stopsFrom()
}

interface GradientFieldProps {
  gradient: ClipGradient
  /** What can be set of where it lies: nothing where the outline says it. */
  place?: 'angle' | 'circle' | 'none'
  onChange: (gradient: ClipGradient) => void
}

export function GradientField({ gradient, place = 'angle', onChange }: GradientFieldProps) {
  // Substitute stops are for display until a stop is edited or added; moving the angle writes the
  // gradient without them.
  const stops = stopsOf(gradient)
  // Fields outside the patch survive, so a new angle leaves stops and centre alone.
  const change = (patch: ClipGradient) => onChange({ ...gradient, ...patch })
  // The name is both the field read and the key written. Unset fields show 50, and the radius may
  // go past the shape, up to 150.
  const percent = (name: 'cx' | 'cy' | 'r', label: string) => (
    <PropertySliderRow
      label={label}
      min={0}
      max={name === 'r' ? 150 : 100}
      unit="%"
      value={gradient[name] ?? 50}
      onChange={(value) => change({ [name]: value })}
    />
  )
  return (
    <div className="flex flex-col gap-1">
      {place === 'circle' && (
        <>
          {percent('cx', 'Mitte X')}
          {percent('cy', 'Mitte Y')}
          {percent('r', 'Radius')}
        </>
      )}
      {place === 'angle' && (
        <PropertySliderRow
          label="Angle"
          min={0}
          max={360}
          unit="°"
          value={gradient.angle ?? 0}
          onChange={(angle) => change({ angle })}
        />
      )}
      <GradientEditor
        value={serializeGradientStops(stops)}
        fewest={2}
        onChange={(text) => change({ stops: parseGradientStops(text) })}
      />
      <SmallButton
        variant="ghost"
        className="self-start"
        onClick={() => change({ stops: sortStopsStable(addGradientStop(stops, 0.5).stops) })}
      >
        + Add Stop
      </SmallButton>
    </div>
  )
}
