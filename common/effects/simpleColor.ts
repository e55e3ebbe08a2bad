import type { Point } from '@/common/project'

interface ToneCurve {
  points: Point[]
}

interface SimpleColorHsl {
  active: string
  values: Record<string, { hue: number; sat: number; lum: number }>
  customHue: number
}

interface SimpleColorLut {
  name?: string
  filename?: string
  /** Percent. */
  strength?: number
  /** 0 to 1; `strength` wins. */
  intensity?: number
  /** Id of an imported table in the project's `lutTables`; without it the name is that of a built-in look. */
  table?: string
}

/** A clip's simple colour sliders, automatic correction, look and tone curves; what is missing is neutral. */
export interface SimpleColor {
  adjust?: {
    color?: { tint?: number; temperature?: number; richness?: number }
    light?: {
      exposure?: number
      contrast?: number
      highlightTones?: number
      shadowTones?: number
      whiteTones?: number
      blacks?: number
      /** Strengthens pale colours and spares rich ones. */
      paleTones?: number
    }
    effects?: {
      clarity?: number
      fade?: number
      sharpen?: number
      sharpenRadius?: number
      particles?: number
      vignette?: number
    }
  }
  colorCorrection?: { auto?: boolean; strength?: number }
  lut?: SimpleColorLut | null
  hsl?: SimpleColorHsl
  curves?: { rgb?: ToneCurve; rot?: ToneCurve; gruen?: ToneCurve; blau?: ToneCurve }
  /** What a look has taken the place of; it comes back when that is taken away. */
  beforeLook?: { adjust: SimpleColor['adjust']; wheels?: Record<string, unknown> }
}

export const HSL_RANGE_IDS = [
  'rot',
  'orange',
  'gelb',
  'gruen',
  'cyan',
  'blau',
  'violett',
  'magenta',
  'custom',
] as const

const straightCurve = (): ToneCurve => ({
  points: [
    { x: 0, y: 0 },
    { x: 1, y: 1 },
  ],
})

export const DEFAULT_SIMPLE_COLOR = {
  adjust: {
    color: { tint: 0, richness: 0, temperature: 0 },
    light: {
      exposure: 0,
      contrast: 0,
      highlightTones: 0,
      shadowTones: 0,
      whiteTones: 0,
      blacks: 0,
      paleTones: 0,
    },
    effects: { sharpen: 0, particles: 0, fade: 0, vignette: 0 },
  },
  hsl: {
    active: 'rot',
    values: Object.fromEntries(HSL_RANGE_IDS.map((id) => [id, { hue: 0, sat: 0, lum: 0 }])),
    customHue: 0,
  },
  curves: { rgb: straightCurve(), rot: straightCurve(), gruen: straightCurve(), blau: straightCurve() },
} satisfies SimpleColor
