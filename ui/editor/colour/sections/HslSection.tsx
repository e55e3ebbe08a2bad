/*
 * Shifts hue, saturation and luminance separately for each colour range of a clip. The active
 * range decides which stored values the three sliders show and which entry they write. One further
 * range, 'custom', takes its centre from a hue the user picks. All edits pass through change,
 * which builds on the settings handed to its callback and not on those of the last render.
 */
import { DEFAULT_SIMPLE_COLOR, type SimpleColor } from '@/common/effects'
import { HSL_COLOR_RANGES, HSL_HUE_RANGES } from '@/common/panels'
import { FixedSection, HexField, hexToHsv, hsvToHex, ResettableSlider } from '@/ui/editor/kit'
import { PlainButton } from '@/ui/shell/kit'
import type { GradingProps } from '../useGrading'

type Hsl = NonNullable<SimpleColor['hsl']>
const NEUTRAL = { hue: 0, sat: 0, lum: 0 }

const ramp = (colors: readonly string[]) => `linear-gradient(to right, ${colors.join(', ')})`

/** What the sliders of a colour range do, as the colours under them. */
function slidersLook(centre: number) {
  // Seven stops, 60 degrees apart, with the range's own hue in the middle, matching a slider from
  // -180 to 180. For centre 0 they are 180, 240, 300, 0, 60, 120, 180. Adding 360 keeps the
  // remainder from being negative.
  const hue = Array.from({ length: 7 }, (_, i) => `hsl(${(centre - 180 + 60 * i + 360) % 360} 75% 50%)`)
  return {
    hue: ramp(hue),
    sat: ramp([0, 50, 100].map((percent) => `hsl(${centre} ${percent}% 50%)`)),
    lum: ramp([10, 50, 90].map((percent) => `hsl(${centre} 70% ${percent}%)`)),
  }
}

/**
 * Every slider runs from -reach to reach, so 0 is its middle and means no change.
 */
const ROWS = [
  { key: 'hue', label: 'Farbton', reach: 180, unit: '°' },
  { key: 'sat', label: 'Sättigung', reach: 100 },
  { key: 'lum', label: 'Luminanz', reach: 100 },
] as const

export function HslSection({ grading }: GradingProps) {
  const hsl: Hsl = { ...DEFAULT_SIMPLE_COLOR.hsl, ...grading.settings.hsl }
  const { active, customHue } = hsl
  const isCustom = active === 'custom'
  // An id unknown to the table falls back to hue 0. The centre only colours the tracks here.
  const centre = isCustom ? customHue : (HSL_HUE_RANGES[active]?.center ?? 0)
  const look = slidersLook(centre)
  // A range that was never edited has no entry, and a partial one is filled up with zeros.
  const values = { ...NEUTRAL, ...hsl.values[active] }
  // The part goes into the change's key, so the slider of one range is told apart from that of
  // another. The edit returns only the fields it replaces: reset gives empty values and so leaves
  // the active range and the custom hue as they are.
  const change = (part: string, edit: (hsl: Hsl) => Partial<Hsl>) =>
    grading.change(`hsl|${part}`, (settings) => {
      // Settings without HSL get a full base, because the edit reads base.values.
      const base = settings.hsl ?? { active: 'rot', values: {}, customHue: 0 }
      return { hsl: { ...base, ...edit(base) } }
    })
  // Looks at the numbers and not at whether an entry exists: a range moved and set back to 0
  // everywhere counts as unchanged.
  const isChanged = (id: string) => Object.values(hsl.values[id] ?? {}).some((value) => value !== 0)
  // The custom range follows the fixed ones and is coloured by its hue. Of a colour entered for it
  // only the hue is kept, rounded to whole degrees.
  const ranges = [
    ...HSL_COLOR_RANGES,
    { id: 'custom', name: 'Eigener Farbton', color: `hsl(${customHue} 75% 50%)` },
  ]
  return (
    <FixedSection
      title="HSL"
      icon="tune"
      hasChanges={ranges.some(({ id }) => isChanged(id))}
      onReset={() => change('reset', () => ({ values: {} }))}
    >
      <fieldset aria-label="Farbbereich" className="flex flex-wrap gap-1">
        {ranges.map(({ id, name, color }) => (
          <PlainButton
            key={id}
            aria-pressed={id === active}
            label={name}
            onClick={() => change('active', () => ({ active: id }))}
            className={`relative flex size-7 items-center justify-center rounded-full border-2 ${
              id === active ? 'border-text' : 'border-transparent hover:border-text/30'
            }`}
          >
            <span
              className={`size-4.5 rounded-full ${id === 'custom' ? 'outline-1 outline-dashed outline-muted outline-offset-1' : ''}`}
              style={{ background: color }}
            />
            {isChanged(id) && <span className="absolute -bottom-0.5 size-1.5 rounded-full bg-accent" />}
          </PlainButton>
        ))}
      </fieldset>
      {isCustom && (
        <div className="flex items-center justify-between gap-2 text-muted text-xs">
          <span>Farbe des Bereichs</span>
          <HexField
            color={hsvToHex(customHue, 0.86, 0.88)}
            onChange={(hex) =>
              change('customHue', () => ({ customHue: Math.round(hexToHsv(hex).h), active: 'custom' }))
            }
          />
        </div>
      )}
      {ROWS.map(({ key, reach, ...row }) => (
        <ResettableSlider
          key={`${active}|${key}`}
          {...row}
          min={-reach}
          max={reach}
          value={values[key]}
          trackGradient={look[key]}
          onChange={(value) =>
            change(`${active}|${key}`, (base) => ({
              values: { ...base.values, [active]: { ...NEUTRAL, ...base.values[active], [key]: value } },
            }))
          }
        />
      ))}
    </FixedSection>
  )
}
