import type { CSSProperties } from 'react'
import { BLEND_MODES, type BlendModeName } from '@/common/project'

type CssBlend = NonNullable<CSSProperties['mixBlendMode']>

/** One layer of a blend: the clip, changed by a filter, over or into what lies below it. */
export interface BlendPass {
  blend: CssBlend
  filter?: BlendFilterName
  /** What lies around the clip, where that takes part. */
  ground?: 'black'
  /** Drawn between two turns of everything below into its negative. */
  inNegative?: boolean
}

export type BlendFilterName =
  | 'doubled'
  | 'doubledUpper'
  | 'halfNegative'
  | 'halfUpper'
  | 'halfLower'
  | 'hardDark'
  | 'hardLight'
  | 'white'
  | 'black'
  | 'luma'
  | 'negativeLuma'
  | 'dissolve'
  | 'dancing'

const plain = (blend: CssBlend): BlendPass[] => [{ blend }]

/**
 * Takes a brightness away, or adds it, and mixes the outcome with the ground by what the clip covers. Taken away at once,
 * that share of it would reach beyond black or white. Half the distance to it and half of it are what is left above zero.
 */
const takenAway = (filter: BlendFilterName): BlendPass[] => [
  { blend: 'difference', filter },
  { blend: 'plus-lighter', filter, inNegative: true },
]
const added = (filter: BlendFilterName): BlendPass[] => [
  { blend: 'difference', filter, inNegative: true },
  { blend: 'plus-lighter', filter },
]

/** What each mode is drawn with. What the page can't do at once is done in several layers. */
export const BLEND_PASSES: Readonly<Record<BlendModeName, readonly BlendPass[]>> = {
  normal: plain('normal'),
  dissolve: [{ blend: 'normal', filter: 'dissolve' }],
  'dancing-dissolve': [{ blend: 'normal', filter: 'dancing' }],
  darken: plain('darken'),
  multiply: plain('multiply'),
  'color-burn': plain('color-burn'),
  'classic-color-burn': plain('color-burn'),
  'linear-burn': [...takenAway('halfNegative')],
  lighten: plain('lighten'),
  screen: plain('screen'),
  'color-dodge': plain('color-dodge'),
  'classic-color-dodge': plain('color-dodge'),
  'linear-dodge': plain('plus-lighter'),
  add: plain('plus-lighter'),
  overlay: plain('overlay'),
  'soft-light': plain('soft-light'),
  'hard-light': plain('hard-light'),
  'vivid-light': [
    { blend: 'color-burn', filter: 'doubled' },
    { blend: 'color-dodge', filter: 'doubledUpper' },
  ],
  'linear-light': [...takenAway('halfLower'), ...added('halfUpper')],
  'pin-light': [
    { blend: 'darken', filter: 'doubled' },
    { blend: 'lighten', filter: 'doubledUpper' },
  ],
  // Nothing can cut the ground into black and white and keep a share of it: translucent clips leave soft steps.
  'hard-mix': [
    { blend: 'color-burn', filter: 'hardDark' },
    { blend: 'color-dodge', filter: 'hardLight' },
  ],
  difference: plain('difference'),
  exclusion: plain('exclusion'),
  hue: plain('hue'),
  saturation: plain('saturation'),
  color: plain('color'),
  luminosity: plain('luminosity'),
  'stencil-alpha': [{ blend: 'multiply', filter: 'white', ground: 'black' }],
  'stencil-luma': [{ blend: 'multiply', filter: 'luma', ground: 'black' }],
  'silhouette-alpha': [{ blend: 'normal', filter: 'black' }],
  'silhouette-luma': [{ blend: 'multiply', filter: 'negativeLuma' }],
}

/** Stored by projects that know the style sheets' own names. */
const ALIASES: Readonly<Record<string, string>> = { 'plus-lighter': 'add' }

export const blendModeOf = (name: unknown): BlendModeName => {
  const known = ALIASES[String(name)] ?? String(name ?? 'normal')
  return Object.hasOwn(BLEND_MODES, known) ? (known as BlendModeName) : 'normal'
}

/** The style's own mode, where one is enough. */
export function plainBlendOf(name: BlendModeName): CssBlend | null {
  const passes = BLEND_PASSES[name]
  const [first] = passes
  return passes.length === 1 && !first!.filter && !first!.inNegative ? first!.blend : null
}
