import { filterValues } from '@/common/basics'
import { type SimpleColor, simpleColorCssFilter } from '@/common/effects'
import type { ClipProps, FineTuningSettings, TimelineClip } from '@/common/project'
import { LEGACY_EFFECT_FILTERS, LOOK_PRESET_FILTERS } from './presets'

/**
 * Filter steps by name; a factor of 1 changes nothing and is left out, since every filter costs time. A page ignores
 * all steps for one below zero.
 */
const factors = (steps: readonly (readonly [name: string, factor: number])[]) =>
  steps.flatMap(([name, factor]) =>
    Math.abs(factor - 1) < 1e-6 || !Number.isFinite(factor)
      ? []
      : `${name}(${Number(Math.max(0, factor).toFixed(4))})`,
  )

const own = (table: Readonly<Record<string, unknown>>, key: string) => Object.hasOwn(table, key)

/** Small values are offsets from 100 %, as older projects hold them. */
const percentOf = (value: number) => (value < 50 ? 100 + value : value)

const tintFilter = (tint: number) => (tint ? `hue-rotate(${tint / 2.5}deg)` : '')

const legacyEffectsFilter = (effects: TimelineClip['effects']) =>
  (effects ?? [])
    .flatMap(({ id }) => (own(LEGACY_EFFECT_FILTERS, id) ? LEGACY_EFFECT_FILTERS[id]! : []))
    .join(' ')

function retouchFilter(fineTuning: unknown): string[] {
  const { retouch } = (fineTuning ?? {}) as FineTuningSettings
  if (!retouch?.enabled) return []
  const { face, hair } = retouch
  const more = (value = 0) => Math.max(0, value) / 100
  return factors([
    ['brightness', 1 + 0.1 * more(face?.brighten)],
    ['contrast', 1 + 0.2 * more(face?.eyeEnhance)],
    ['saturate', 1 + 0.15 * more(hair?.shine)],
  ])
}

interface Reduction {
  enabled?: boolean
  strength?: number
}

function reductions({ noiseReduction, flickerReduction }: ClipProps): string[] {
  const noise = noiseReduction as Reduction | undefined
  const flicker = flickerReduction as Reduction | undefined
  const n = noise?.enabled ? (noise.strength ?? 25) : 0
  const f = flicker?.enabled ? (flicker.strength ?? 40) : 0
  return [
    ...(n > 0 ? [`blur(${0.02 * n}px) contrast(${1 + 0.003 * n})`] : []),
    ...(0.015 * f >= 0.01 ? [`blur(${0.015 * f}px) contrast(${1 - 0.001 * f})`] : []),
  ]
}

/** Sharpening and fading are drawn as effects of the clip; in its filter they would act twice. */
export function filteredColor(settings: SimpleColor | undefined): SimpleColor | undefined {
  if (!settings?.adjust?.effects) return settings
  const effects = { ...settings.adjust.effects, sharpen: 0, fade: 0 }
  return { ...settings, adjust: { ...settings.adjust, effects } }
}

/** How a clip's colours differ from those of its file, as a filter text; empty when they don't. */
export function clipLookFilter({ props = {}, effects }: Pick<TimelineClip, 'props' | 'effects'>): string {
  const read = (key: string, fallback: number) => Number(props[key] ?? fallback)
  const look = String(props.lutPreset ?? 'none')
  const hue = read('hue', 0)
  return [
    ...factors([
      ['brightness', percentOf(read('brightness', 100)) / 100],
      ['contrast', percentOf(read('contrast', 100)) / 100],
      ['saturate', read('saturation', 100) / 100],
    ]),
    hue ? `hue-rotate(${hue}deg)` : '',
    ...(own(LOOK_PRESET_FILTERS, look) ? LOOK_PRESET_FILTERS[look]!(read('lutIntensity', 100) / 100) : []),
    tintFilter(read('tint', 0)),
    simpleColorCssFilter(filteredColor(props.simpleColor as SimpleColor | undefined)),
    legacyEffectsFilter(effects),
    ...retouchFilter(props.fineTuning),
    ...reductions(props),
  ]
    .filter(Boolean)
    .join(' ')
}

/** What changes the colours of a clip; without them it looks as it was filmed. */
const LOOK_PROPS = [
  'brightness',
  'contrast',
  'saturation',
  'hue',
  'lutPreset',
  'tint',
  'simpleColor',
  'quality',
  'fineTuning',
  'noiseReduction',
  'flickerReduction',
  'vignette',
  'autoExposure',
]

export function withoutLook<Clip extends Pick<TimelineClip, 'props' | 'effects'>>(clip: Clip): Clip {
  const props = filterValues(clip.props, (_, key) => !LOOK_PROPS.includes(key))
  return { ...clip, props, effects: [] }
}

/** Strength of the dark edge around a clip's picture, 0 to 100. */
export function vignetteOf({ props = {} }: Pick<TimelineClip, 'props'>): number {
  const simple = props.simpleColor as SimpleColor | undefined
  return Math.max(0, Number(props.vignette ?? 0), simple?.adjust?.effects?.vignette ?? 0)
}
