/*
 * Holds the ready-made looks for the glyphs of a text and turns a stored id into the CSS that
 * draws it. Small builders fill in the entries that share a pattern, and the groups are flattened
 * once on loading into the list that lookups search. An entry carries either a gradient, from
 * which the CSS is made only when asked for, or CSS that is handed out as it is.
 */
import type { CssStyle } from './boxes'

interface TextEffectPreset {
  /** Stored in projects, so it stays. */
  id: string
  name: string
  /** Fills the glyphs. */
  gradient?: string
  /**
   * Ignored by textStyleCss where the entry has a gradient.
   */
  css?: CssStyle
}

/**
 * The first of `colors` is really the direction, 'to bottom' or '90deg', because linear-gradient
 * takes it ahead of the colour stops.
 */
const gradient = (id: string, name: string, ...colors: string[]): TextEffectPreset => ({
  id,
  name,
  gradient: `linear-gradient(${colors.join(', ')})`,
})

/**
 * Three shadows without offset lie on top of each other, blurred by 6, 18 and 42 px, so the light
 * is dense at the letters and fades outwards.
 */
const glow = (id: string, name: string, color: string): TextEffectPreset => ({
  id,
  name,
  css: { color: '#ffffff', textShadow: `0 0 6px ${color}, 0 0 18px ${color}, 0 0 42px ${color}` },
})

/**
 * `css` is spread last and can add to the stroke or replace it; 'outline-hollow' uses it to make
 * the fill transparent, which leaves just the contour.
 */
const outline = (
  id: string,
  name: string,
  width: number,
  color: string,
  css: CssStyle = {},
): TextEffectPreset => ({
  id,
  name,
  css: { WebkitTextStroke: `${width}px ${color}`, ...css },
})

export const TEXT_EFFECT_PRESETS = {
  gradients: [
    gradient('gradient-gold', 'Gold', 'to bottom', '#fff3b0', '#e2a72e 55%', '#8c5a12'),
    gradient('gradient-silver', 'Silber', 'to bottom', '#ffffff', '#a9b4c0 55%', '#5f6b78'),
    gradient('gradient-copper', 'Kupfer', 'to bottom', '#ffd9bf', '#c46b3c 55%', '#6d3216'),
    gradient('gradient-sunset', 'Abendrot', '90deg', '#ffb347', '#ff5e62', '#a445b2'),
    gradient('gradient-ocean', 'Ozean', '90deg', '#7de2fc', '#2f80ed', '#1b2f8f'),
    gradient('gradient-forest', 'Wald', '90deg', '#d4fc79', '#3cb371', '#0b6e4f'),
    gradient('gradient-candy', 'Bonbon', '90deg', '#ff9a9e', '#fad0c4', '#a18cd1'),
  ],
  glow: [
    glow('glow-blue', 'Neon Blau', '#2d9bff'),
    glow('glow-pink', 'Neon Pink', '#ff2d95'),
    glow('glow-green', 'Neon Grün', '#2dff7a'),
    glow('glow-warm', 'Kerzenlicht', '#ffae42'),
  ],
  outlines: [
    outline('outline-black', 'Kontur Schwarz', 2, '#000000'),
    outline('outline-white', 'Kontur Weiß', 2, '#ffffff'),
    outline('outline-hollow', 'Nur Kontur', 2, '#ffffff', { WebkitTextFillColor: 'transparent' }),
    outline('outline-comic', 'Comic', 4, '#000000', {
      color: '#ffe14d',
      textShadow: '4px 4px 0 #000000',
    }),
  ],
  shadows: [
    { id: 'shadow-soft', name: 'Weicher Schatten', css: { textShadow: '0 6px 18px rgba(0,0,0,0.6)' } },
    { id: 'shadow-hard', name: 'Harter Schatten', css: { textShadow: '5px 5px 0 rgba(0,0,0,0.85)' } },
    {
      id: 'shadow-long',
      name: 'Tiefe',
      css: { textShadow: [1, 2, 3, 4, 5, 6, 7, 8].map((i) => `${i}px ${i}px 0 rgba(0,0,0,0.45)`).join(', ') },
    },
    {
      id: 'shadow-retro',
      name: 'Retro',
      css: { color: '#fff1d0', textShadow: '3px 3px 0 #e4572e, 6px 6px 0 #17bebb' },
    },
    {
      id: 'shadow-split',
      name: 'Farbversatz',
      css: { textShadow: '-3px 0 0 rgba(255,0,80,0.85), 3px 0 0 rgba(0,220,255,0.85)' },
    },
  ],
} as const satisfies Record<string, readonly TextEffectPreset[]>

/**
 * The type argument brings the differently typed groups to one entry type. Ids have to differ
 * across groups too, since the search takes the first match.
 */
const presets = Object.values<readonly TextEffectPreset[]>(TEXT_EFFECT_PRESETS).flat()

export const findTextEffectPreset = (id?: string | null) => presets.find((preset) => preset.id === id)

/**
 * An unknown or missing id gives an empty style. A gradient is painted as a background cut to the
 * shape of the glyphs, so the letters themselves must be transparent for it to show.
 */
export function textStyleCss(id?: string | null): CssStyle {
  const preset = findTextEffectPreset(id)
  if (!preset?.gradient) return preset?.css ?? {}
  return {
    backgroundImage: preset.gradient,
    backgroundClip: 'text',
    WebkitTextFillColor: 'transparent',
    color: 'transparent',
  }
}
