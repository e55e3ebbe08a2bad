import type { CSSProperties } from 'react'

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

interface BlendMode {
  label: string
  group: string
  passes: readonly BlendPass[]
}

const plain = (label: string, group: string, blend: CssBlend): BlendMode => ({
  label,
  group,
  passes: [{ blend }],
})
const mode = (label: string, group: string, ...passes: BlendPass[]): BlendMode => ({ label, group, passes })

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

const [DARKER, LIGHTER, CONTRAST, COMPARED, COLOUR, CUT] = [
  'Abdunkeln',
  'Aufhellen',
  'Kontrast',
  'Vergleich',
  'Farbe',
  'Ausschneiden',
]

/** How a clip can mix with what lies below it. What the page can't do at once is done in several layers. */
export const BLEND_MODES: Readonly<Record<string, BlendMode>> = {
  normal: plain('Normal', 'Standard', 'normal'),
  dissolve: mode('Auflösen', 'Standard', { blend: 'normal', filter: 'dissolve' }),
  'dancing-dissolve': mode('Auflösen, bewegt', 'Standard', { blend: 'normal', filter: 'dancing' }),
  darken: plain('Abdunkeln', DARKER, 'darken'),
  multiply: plain('Multiplizieren', DARKER, 'multiply'),
  'color-burn': plain('Farbig nachbelichten', DARKER, 'color-burn'),
  'classic-color-burn': plain('Farbig nachbelichten (klassisch)', DARKER, 'color-burn'),
  'linear-burn': mode('Linear nachbelichten', DARKER, ...takenAway('halfNegative')),
  lighten: plain('Aufhellen', LIGHTER, 'lighten'),
  screen: plain('Negativ multiplizieren', LIGHTER, 'screen'),
  'color-dodge': plain('Farbig abwedeln', LIGHTER, 'color-dodge'),
  'classic-color-dodge': plain('Farbig abwedeln (klassisch)', LIGHTER, 'color-dodge'),
  'linear-dodge': plain('Linear abwedeln', LIGHTER, 'plus-lighter'),
  add: plain('Addieren', LIGHTER, 'plus-lighter'),
  overlay: plain('Ineinanderkopieren', CONTRAST, 'overlay'),
  'soft-light': plain('Weiches Licht', CONTRAST, 'soft-light'),
  'hard-light': plain('Hartes Licht', CONTRAST, 'hard-light'),
  'vivid-light': mode(
    'Strahlendes Licht',
    CONTRAST,
    { blend: 'color-burn', filter: 'doubled' },
    { blend: 'color-dodge', filter: 'doubledUpper' },
  ),
  'linear-light': mode('Lineares Licht', CONTRAST, ...takenAway('halfLower'), ...added('halfUpper')),
  'pin-light': mode(
    'Lichtpunkte',
    CONTRAST,
    { blend: 'darken', filter: 'doubled' },
    { blend: 'lighten', filter: 'doubledUpper' },
  ),
  // Nothing can cut the ground into black and white and keep a share of it: translucent clips leave soft steps.
  'hard-mix': mode(
    'Hart mischen',
    CONTRAST,
    { blend: 'color-burn', filter: 'hardDark' },
    { blend: 'color-dodge', filter: 'hardLight' },
  ),
  difference: plain('Differenz', COMPARED, 'difference'),
  exclusion: plain('Ausschluss', COMPARED, 'exclusion'),
  hue: plain('Farbton', COLOUR, 'hue'),
  saturation: plain('Sättigung', COLOUR, 'saturation'),
  color: plain('Farbe', COLOUR, 'color'),
  luminosity: plain('Luminanz', COLOUR, 'luminosity'),
  'stencil-alpha': mode('Schablone', CUT, { blend: 'multiply', filter: 'white', ground: 'black' }),
  'stencil-luma': mode('Schablone (Helligkeit)', CUT, { blend: 'multiply', filter: 'luma', ground: 'black' }),
  'silhouette-alpha': mode('Silhouette', CUT, { blend: 'normal', filter: 'black' }),
  'silhouette-luma': mode('Silhouette (Helligkeit)', CUT, { blend: 'multiply', filter: 'negativeLuma' }),
}

/** Stored by projects that know the style sheets' own names. */
const ALIASES: Readonly<Record<string, string>> = { 'plus-lighter': 'add' }

export const blendModeOf = (name: unknown): string => {
  const known = ALIASES[String(name)] ?? String(name ?? 'normal')
  return Object.hasOwn(BLEND_MODES, known) ? known : 'normal'
}

/** The style's own mode, where one is enough. */
export function plainBlendOf(name: string): CssBlend | null {
  const { passes } = BLEND_MODES[name]!
  const [first] = passes
  return passes.length === 1 && !first!.filter && !first!.inNegative ? first!.blend : null
}
