/*
 * Builds the slider sections for simple colour adjustments from one table. AdjustSections lays the
 * stored settings of a clip over the defaults, and each slider sends back only its own key through
 * grading.adjust. Resetting a section sends a copy of all defaults of its group.
 */
import { DEFAULT_SIMPLE_COLOR } from '@/common/effects'
import { FixedSection, ResettableSlider } from '@/ui/editor/kit'
import type { GradingProps } from '../useGrading'

type Group = keyof typeof DEFAULT_SIMPLE_COLOR.adjust

/**
 * A row without min starts at -100; those with min 0 only go one way. The maximum is 100 for all.
 * The key must be one of the group's keys in DEFAULT_SIMPLE_COLOR, as change detection runs over
 * those keys.
 */
interface Row {
  key: string
  label: string
  min?: number
  trackGradient?: string
}

const COOL_TO_WARM = 'linear-gradient(to right, #3b82f6, #94a3b8, #f59e0b)'
/**
 * Red sits in the middle, where the slider is at 0. The negative hues wrap around, so -65 is the
 * same as 295.
 */
const AROUND = `linear-gradient(to right, ${[-65, -32, 0, 32, 65].map((hue) => `hsl(${hue} 70% 50%)`).join(', ')})`
const PALE_TO_RICH = 'linear-gradient(to right, #808080, #a16262, #ef2020)'

export const ADJUST_SECTIONS: readonly { group: Group; title: string; icon: string; rows: readonly Row[] }[] =
  [
    {
      group: 'color',
      title: 'Farbe',
      icon: 'thermostat',
      rows: [
        { key: 'temperature', label: 'Temperatur', trackGradient: COOL_TO_WARM },
        { key: 'tint', label: 'Farbton', trackGradient: AROUND },
        { key: 'richness', label: 'Sättigung', trackGradient: PALE_TO_RICH },
      ],
    },
    {
      group: 'light',
      title: 'Helle',
      icon: 'light_mode',
      rows: [
        { key: 'exposure', label: 'Belichtung' },
        { key: 'contrast', label: 'Kontrast' },
        { key: 'highlightTones', label: 'Lichter' },
        { key: 'shadowTones', label: 'Schatten' },
        { key: 'whiteTones', label: 'Weiß' },
        { key: 'blacks', label: 'Schwarz' },
        { key: 'paleTones', label: 'Dynamik' },
      ],
    },
    {
      group: 'effects',
      title: 'Details',
      icon: 'deblur',
      rows: [
        { key: 'sharpen', label: 'Schärfe', min: 0 },
        { key: 'fade', label: 'Verblassen', min: 0 },
        { key: 'vignette', label: 'Vignette', min: 0 },
        { key: 'particles', label: 'Pixelierung', min: 0 },
      ],
    },
  ]

export const AdjustSections = ({ grading }: GradingProps) =>
  ADJUST_SECTIONS.map(({ group, title, icon, rows }) => {
    const defaults: Record<string, number> = DEFAULT_SIMPLE_COLOR.adjust[group]
    // Stored values win over defaults, and a group that was never touched or is only partly stored
    // is filled up. That lets hasChanges compare key by key without a check for missing ones.
    const values: Record<string, number> = { ...defaults, ...grading.settings.adjust?.[group] }
    return (
      <FixedSection
        key={group}
        title={title}
        icon={icon}
        hasChanges={Object.keys(defaults).some((key) => values[key] !== defaults[key])}
        onReset={() => grading.adjust(group, { ...defaults })}
      >
        {rows.map(({ key, min = -100, ...row }) => (
          <ResettableSlider
            key={key}
            {...row}
            min={min}
            max={100}
            value={values[key] ?? 0}
            onChange={(value) => grading.adjust(group, { [key]: value })}
          />
        ))}
      </FixedSection>
    )
  })
