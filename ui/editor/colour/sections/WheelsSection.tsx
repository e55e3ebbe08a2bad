/*
 * Shows one colour wheel with a brightness slider for each zone of the lift, gamma and gain
 * effect. The effect stores a triple per zone; a row splits it into position and brightness and
 * joins them again for every change. Only the triple of the edited zone is written back.
 */
import {
  isWheelNeutral,
  rgbToWheel,
  WHEEL_RANGES,
  WHEEL_ZONES,
  type WheelZone,
  wheelToRgb,
} from '@/common/editing/effects'
import { FixedSection, ResettableSlider } from '@/ui/editor/kit'
import type { GradingProps } from '../useGrading'
import { ColorWheel } from './ColorWheel'

const EFFECT = 'liftGammaGain'
const CENTRE = { x: 0, y: 0 }

interface WheelRowProps {
  zone: WheelZone
  vec: unknown
  onChange: (zone: WheelZone, triple: number[]) => void
}

/**
 * Wheel and slider share one triple, so each passes on the other's current part: moving the puck
 * keeps the brightness, and the slider keeps the position. A double click sets only the position
 * to the centre.
 */
function WheelRow({ zone, vec, onChange }: WheelRowProps) {
  // Brightness is a fraction here and a whole number on the slider: 0.25 shows as 25 and returns
  // as 25 / 100.
  const { pos, luma } = rgbToWheel(zone, vec)
  const { label } = WHEEL_RANGES[zone]
  return (
    <div className="flex items-center gap-3">
      <ColorWheel
        label={label}
        value={pos}
        size={88}
        onChange={(next) => onChange(zone, wheelToRgb(zone, next, luma))}
        onReset={() => onChange(zone, wheelToRgb(zone, CENTRE, luma))}
      />
      <div className="min-w-0 flex-1">
        <div className="flex justify-between text-xs">
          <span className="font-medium">{label}</span>
          <span className="text-muted tabular-nums">{Math.round(Math.hypot(pos.x, pos.y) * 100)} %</span>
        </div>
        <ResettableSlider
          label="Helligkeit"
          min={-100}
          max={100}
          value={Math.round(luma * 100)}
          onChange={(value) => onChange(zone, wheelToRgb(zone, pos, value / 100))}
        />
      </div>
    </div>
  )
}

export function WheelsSection({ grading }: GradingProps) {
  // Read once for all zones, and a zone counts as changed when its triple is not neutral.
  // Resetting removes the effect instead of writing neutral triples.
  const params = grading.paramsOf(EFFECT)
  return (
    <FixedSection
      title="Farbräder"
      icon="palette"
      hasChanges={WHEEL_ZONES.some((zone) => !isWheelNeutral(zone, params[zone]))}
      onReset={() => grading.removeEffect(EFFECT)}
    >
      {WHEEL_ZONES.map((zone) => (
        <WheelRow
          key={zone}
          zone={zone}
          vec={params[zone]}
          onChange={(zone, triple) => grading.setEffectParams(EFFECT, { [zone]: triple })}
        />
      ))}
      <p className="text-[11px] text-muted">Doppelklick auf ein Rad setzt die Farbe zurück.</p>
    </FixedSection>
  )
}
