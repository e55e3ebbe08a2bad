/*
 * Holds the ready-made text styles as a table and flattens it into the list that the style grid
 * shows. Small helpers each return part of a config, and a style spreads the parts it needs into
 * one object. Where parts share a key the later one wins, so their order matters.
 */
import type { TextStyleConfig, TextStylePreset } from './styles'

/**
 * Black unless a colour is given: shadow(5, 5, 0, 100, '#e4572e') is an orange one without blur, 5
 * to the right and 5 down.
 */
const shadow = (x: number, y: number, blur: number, opacity: number, color = '#000000'): TextStyleConfig => ({
  shadowEnabled: true,
  shadowX: x,
  shadowY: y,
  shadowBlur: blur,
  shadowOpacity: opacity,
  shadowColor: color,
})
/**
 * The flag is needed beside the colour, as the style card ignores a glow colour without it.
 */
const glow = (color: string, intensity: number): TextStyleConfig => ({
  glowEnabled: true,
  glowColor: color,
  glowIntensity: intensity,
})
const outline = (width: number, color = '#000000'): TextStyleConfig => ({
  outlineWidth: width,
  outlineColor: color,
})
/**
 * The padding is the same for all boxes. A style that needs another must set it after spreading
 * this.
 */
const box = (color: string, opacity: number, radius: number): TextStyleConfig => ({
  bgBoxEnabled: true,
  bgBoxColor: color,
  bgBoxOpacity: opacity,
  bgBoxRadius: radius,
  bgBoxPaddingX: 24,
  bgBoxPaddingY: 12,
})
/**
 * Spacing and line height are always set, so a style's own value has to follow the spread.
 * 'poster' gets its spacing of 4 that way; placed before, it would fall back to 0.
 */
const font = (fontFamily: string, fontWeight: number, fontSize: number, color = '#ffffff') => ({
  fontFamily,
  fontWeight,
  fontSize,
  color,
  letterSpacing: 0,
  lineHeight: 1.2,
})

/**
 * Keys are the category ids that the grid filters by. Each style's id must be unique across all
 * groups, since it is the card's key and is compared with `appliedStylePresetId` to mark the
 * applied style.
 */
const STYLES: Record<string, [id: string, name: string, config: TextStyleConfig][]> = {
  trending: [
    [
      'bold-pop',
      'Kräftig',
      {
        ...font('Montserrat', 900, 110, '#ffe14d'),
        ...outline(6),
        ...shadow(0, 6, 0, 100),
        textTransform: 'uppercase',
      },
    ],
    ['neon-night', 'Neon', { ...font('Orbitron', 700, 96), ...glow('#ff2d95', 90) }],
    ['poster', 'Plakat', { ...font('Bebas Neue', 400, 150), letterSpacing: 4, ...shadow(0, 4, 18, 60) }],
  ],
  subtitle: [
    ['sub-clean', 'Klar', { ...font('Inter', 600, 54), ...shadow(0, 2, 8, 80) }],
    ['sub-box', 'Hintergrund', { ...font('Inter', 600, 50), ...box('#000000', 70, 10) }],
    ['sub-outline', 'Umrandet', { ...font('Poppins', 700, 56), ...outline(5) }],
    ['sub-yellow', 'Gelb', { ...font('Roboto', 700, 54, '#ffe14d'), ...outline(3) }],
  ],
  meme: [
    ['meme-classic', 'Klassisch', { ...font('Anton', 400, 120), ...outline(7), textTransform: 'uppercase' }],
    ['comic', 'Comic', { ...font('Bangers', 400, 130, '#ffe14d'), ...outline(6), ...shadow(7, 7, 0, 100) }],
  ],
  minimal: [
    ['thin', 'Fein', { ...font('Inter', 400, 84), letterSpacing: 2 }],
    ['serif', 'Buch', { ...font('Playfair Display', 500, 92) }],
    [
      'caps',
      'Sperrschrift',
      { ...font('Montserrat', 500, 54), letterSpacing: 14, textTransform: 'uppercase' },
    ],
  ],
  creative: [
    ['hand', 'Handschrift', { ...font('Caveat Brush', 400, 120), ...shadow(0, 3, 10, 50) }],
    ['marker', 'Filzstift', { ...font('Permanent Marker', 400, 100, '#ff5c50') }],
    ['retro', 'Retro', { ...font('Fredoka', 700, 110, '#fff1d0'), ...shadow(5, 5, 0, 100, '#e4572e') }],
    ['ice', 'Eis', { ...font('Poppins', 700, 100, '#e6f7ff'), ...glow('#2d9bff', 70) }],
  ],
}

/**
 * Keeps the table's order and adds the group's key, so 'ice' becomes an entry with category
 * 'creative'. `isUserPreset` stays unset, and therefore these cards have no delete button.
 */
export const BUILT_IN_TEXT_STYLES: readonly TextStylePreset[] = Object.entries(STYLES).flatMap(
  ([category, rows]) => rows.map(([id, name, config]) => ({ id, name, category, config })),
)
