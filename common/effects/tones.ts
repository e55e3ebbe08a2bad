import { clamp, clamp01 } from '@/common/basics'

/** How much the dark, the middle and the bright tones of a picture are lightened, from -1 to 1. */
interface Tones {
  shadows?: number
  middle?: number
  highlights?: number
  whites?: number
  contrast?: number
  /** How far each end reaches, up to 1 for all of the picture. */
  shadowWidth?: number
  highlightWidth?: number
}

/** From a tone to the one that takes its place, both from 0 to 1. */
type ToneCurve = (tone: number) => number

export type ToneCurves = readonly [red: ToneCurve, green: ToneCurve, blue: ToneCurve]

/** More of it, and tones would change places. */
const MOST = 1.2

/** Black stays, what is nearly black changes most in proportion, and bright tones hardly do. */
function lifted(tone: number, amount: number, width: number): number {
  const more = Math.expm1(MOST * Math.min(1, Math.abs(amount)))
  const factor = 1 + more * (1 - tone) ** (2 / clamp(width, 0.05, 2))
  return amount < 0 ? tone / factor : tone * factor
}

/** Always rises: no tone becomes darker than one that was darker before. */
const toneCurve =
  ({
    shadows = 0,
    middle = 0,
    highlights = 0,
    whites = 0,
    contrast = 0,
    shadowWidth = 0.5,
    highlightWidth = 0.5,
  }: Tones): ToneCurve =>
  (tone) => {
    const dark = lifted(lifted(tone, shadows, shadowWidth), 0.4 * clamp(middle, -1, 1), 2)
    const bright = 1 - lifted(1 - dark, -highlights, highlightWidth)
    const apart = bright + 0.9 * clamp(contrast, -1, 1) * bright * (1 - bright) * (2 * bright - 1)
    return clamp01(apart + 0.12 * clamp(whites, -1, 1) * apart ** 3)
  }

const forAll = (tones: Tones): ToneCurves => {
  const curve = toneCurve(tones)
  return [curve, curve, curve]
}

const forEach = (tonesOf: (channel: 0 | 1 | 2) => Tones): ToneCurves => [
  toneCurve(tonesOf(0)),
  toneCurve(tonesOf(1)),
  toneCurve(tonesOf(2)),
]

type Percents<Name extends string> = Readonly<Record<Name, number>>

/** Three numbers as the colour wheels store them: how far each is from the one that changes nothing. */
const turned = (values: unknown, neutral: number, channel: number) => {
  const value = Array.isArray(values) ? values[channel] : neutral
  return Number.isFinite(value) ? value - neutral : 0
}

interface Wheels {
  lift?: unknown
  gamma?: unknown
  gain?: unknown
  shadowWidth: number
  highlightStart: number
}

/** The effects that weigh tones: what their values make of red, green and blue. */
export const TONE_EFFECTS = {
  highlightsShadows: ({ highlights, shadows, whites }: Percents<'highlights' | 'shadows' | 'whites'>) =>
    forAll({ highlights: highlights / 100, shadows: shadows / 100, whites: whites / 100 }),

  'shadow-highlight': (
    params: Percents<
      'shadowAmount' | 'highlightAmount' | 'shadowTonalWidth' | 'highlightTonalWidth' | 'midtoneContrast'
    >,
  ) =>
    forAll({
      shadows: params.shadowAmount / 100,
      highlights: params.highlightAmount / 100,
      shadowWidth: params.shadowTonalWidth / 100,
      highlightWidth: params.highlightTonalWidth / 100,
      contrast: params.midtoneContrast / 100,
    }),

  colorBalance: (params: Percents<`${'shadow' | 'mid' | 'highlight'}${'R' | 'G' | 'B'}`>) =>
    forEach((channel) => {
      const name = (['R', 'G', 'B'] as const)[channel]
      return {
        shadows: params[`shadow${name}`] / 100,
        middle: params[`mid${name}`] / 100,
        highlights: params[`highlight${name}`] / 100,
      }
    }),

  liftGammaGain: ({ lift, gamma, gain, shadowWidth, highlightStart }: Wheels) =>
    forEach((channel) => ({
      shadows: 4 * turned(lift, 0, channel),
      middle: 2 * turned(gamma, 1, channel),
      highlights: 2 * turned(gain, 1, channel),
      shadowWidth: 1.5 * shadowWidth,
      highlightWidth: 1.5 * (1 - highlightStart),
    })),
}

export type ToneEffect = keyof typeof TONE_EFFECTS
