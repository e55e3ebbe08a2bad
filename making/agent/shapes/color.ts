import { byWord, clamp01, lookUp, textIn } from '@/common/basics'
import { hexOfRgb } from '@/common/colour'

const COLOR_NAMES = byWord({
  '#000000': 'black schwarz',
  '#ffffff': 'white weiß weiss',
  '#ff0000': 'red rot',
  '#00a000': 'green grün gruen',
  '#00ff00': 'lime',
  '#0000ff': 'blue blau',
  '#ffff00': 'yellow gelb',
  '#ffa500': 'orange',
  '#800080': 'purple lila violett violet',
  '#ffc0cb': 'pink rosa',
  '#808080': 'grey gray grau',
  '#d3d3d3': 'lightgrey lightgray hellgrau',
  '#404040': 'darkgrey darkgray dunkelgrau',
  '#00ffff': 'cyan',
  '#ff00ff': 'magenta',
  '#000080': 'navy dunkelblau',
  '#008080': 'teal',
  '#8b4513': 'brown braun',
  '#ffd700': 'gold',
  '#c0c0c0': 'silver silber',
  '#f5f5dc': 'beige',
  '#fffdd0': 'cream creme',
  '#8b0000': 'dunkelrot',
  '#90ee90': 'hellgrün',
  '#006400': 'dunkelgrün',
  '#add8e6': 'hellblau',
  '#40e0d0': 'türkis turquoise',
})

/** What a clip's colour can be: as a shape's, and also one that lets something through. */
export function clipColor(value: unknown): string | null {
  const text = textIn(value)
  const { color, opacity = 100 } = readPaint(text) ?? {}
  // An opacity that is set beside a colour is mixed into #rrggbb alone.
  if (color && opacity === 100) return color
  if (/^#[\da-f]{8}$|^(?:rgb|hsl)a?\([\d\s.,%/]+\)$/i.test(text)) return text
  return /^(?:transparent|none|keine?)$/i.test(text) ? 'transparent' : null
}

/** A colour as models write it, as #rrggbb; null for none and for what is none. */
export function normalizeShapeColor(value: unknown): string | null {
  if (typeof value !== 'string') return null
  const text = value.trim().toLowerCase()
  if (/^#?[\da-f]{6}$/.test(text)) return `#${text.replace('#', '')}`
  if (/^#[\da-f]{3}$/.test(text)) return `#${[...text.slice(1)].map((digit) => digit + digit).join('')}`
  const known = lookUp(COLOR_NAMES, text.replace(/[\s_-]/g, ''))
  if (known) return known
  const parts = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/.exec(text)?.slice(1)
  return parts ? hexOfRgb(parts.map(Number)) : null
}

/** A colour that can let something through, such as rgba(0, 0, 0, 0.5) or #00000080; its opacity in percent. */
export function readPaint(value: unknown): { color: string; opacity?: number } | null {
  const text = textIn(value)
  const [, solid, last] = /^(#[\da-f]{6})([\da-f]{2})$/i.exec(text) ?? []
  const [, share, percent] = /^rgba?\((?:[^,]+,){3}\s*([\d.]+)(%?)\s*\)$/i.exec(text) ?? []
  const color = normalizeShapeColor(solid ?? text)
  if (!color) return null
  if (!last && !share) return { color }
  const seen = last ? Number.parseInt(last, 16) / 255 : Number(share) / (percent ? 100 : 1)
  return { color, opacity: Math.round(clamp01(seen) * 100) }
}

/** The same as one word. */
export const paintText = ({ color, opacity = 100 }: { color: string; opacity?: number }): string =>
  opacity < 100
    ? `${color}${Math.round((opacity * 255) / 100)
        .toString(16)
        .padStart(2, '0')}`
    : color

export const isOpaque = (color: unknown) => (readPaint(color)?.opacity ?? 100) === 100
