import type { SimpleColor } from './simpleColor'

/** Filter recipes by intensity, above 0 up to 1. */
export const LUT_LOOK_FILTERS: Record<string, (intensity: number) => string> = {
  cinematic: (i) => `saturate(${75 + 25 * i}%) contrast(${100 + 25 * i}%)`,
  vintage: (i) => `sepia(${50 * i}%) contrast(${100 + 15 * i}%)`,
  vibrant: (i) => `saturate(${100 + 60 * i}%) brightness(${100 + 10 * i}%)`,
  muted: (i) => `saturate(${100 - 50 * i}%) contrast(${100 - 20 * i}%)`,
  bw: (i) => `grayscale(${100 * i}%)`,
  warm: (i) => `sepia(${35 * i}%) saturate(${100 + 20 * i}%)`,
  // What is warm on the negative is cool on the picture; turned hues would make people pink.
  cool: (i) =>
    `contrast(${100 - 10 * i}%) invert(100%) sepia(${50 * i}%) invert(100%) saturate(${100 + 35 * i}%)`,
}

export const LUT_LOOK_NAMES: Readonly<Record<string, string>> = {
  cinematic: 'Kino',
  vintage: 'Vintage',
  vibrant: 'Kräftig',
  muted: 'Gedämpft',
  bw: 'Schwarzweiß',
  warm: 'Warm',
  cool: 'Kühl',
}

const LUT_LOOK_ALIASES: Readonly<Record<string, readonly string[]>> = {
  warm: ['warm_amber', 'warm-amber', 'amber', 'golden'],
  cool: ['cool_blue', 'cool-blue', 'teal', 'blue'],
  cinematic: ['cinematic_teal', 'filmic', 'film'],
  bw: ['bw_contrast', 'mono', 'monochrome', 'blackwhite'],
  vintage: ['retro'],
  muted: ['faded', 'pastel'],
  vibrant: ['punchy'],
}

export interface LutProps {
  lutPreset?: unknown
  lutIntensity?: unknown
}

/** The look that a clip's LUT setting stands for; only its name counts, the file is not read. */
export function resolveLutLook(settings?: SimpleColor | null, props?: LutProps | null) {
  const lut = settings?.lut
  // The file may be called like a built-in look.
  if (lut?.table) return null
  const setting = lut?.name || lut?.filename || props?.lutPreset
  const name = (typeof setting === 'string' ? setting : '')
    .trim()
    .toLowerCase()
    .replace(/^.*[\\/]/, '')
    .replace(/\.(cube|3dl|look)$/, '')
  const look = Object.keys(LUT_LOOK_FILTERS).find(
    (known) => known === name || LUT_LOOK_ALIASES[known]!.includes(name),
  )
  if (!look) return null

  const intensity = Number(
    lut?.strength != null ? lut.strength / 100 : (lut?.intensity ?? props?.lutIntensity ?? 1),
  )
  return Number.isFinite(intensity) && intensity > 0
    ? { name: look, intensity: Math.min(1, intensity) }
    : null
}
