import { clamp01 } from '@/common/basics'

const COLOR_NAMES: Readonly<Record<string, string | null>> = {
  black: '#000000',
  white: '#ffffff',
  red: '#ff0000',
  green: '#00a000',
  lime: '#00ff00',
  blue: '#0000ff',
  yellow: '#ffff00',
  orange: '#ffa500',
  purple: '#800080',
  pink: '#ffc0cb',
  grey: '#808080',
  gray: '#808080',
  lightgrey: '#d3d3d3',
  lightgray: '#d3d3d3',
  darkgrey: '#404040',
  darkgray: '#404040',
  cyan: '#00ffff',
  magenta: '#ff00ff',
  navy: '#000080',
  teal: '#008080',
  brown: '#8b4513',
  gold: '#ffd700',
  silver: '#c0c0c0',
  beige: '#f5f5dc',
  cream: '#fffdd0',
  transparent: null,
  schwarz: '#000000',
  weiß: '#ffffff',
  weiss: '#ffffff',
  rot: '#ff0000',
  dunkelrot: '#8b0000',
  grün: '#00a000',
  gruen: '#00a000',
  hellgrün: '#90ee90',
  dunkelgrün: '#006400',
  blau: '#0000ff',
  hellblau: '#add8e6',
  dunkelblau: '#000080',
  gelb: '#ffff00',
  lila: '#800080',
  violett: '#800080',
  violet: '#800080',
  rosa: '#ffc0cb',
  grau: '#808080',
  hellgrau: '#d3d3d3',
  dunkelgrau: '#404040',
  türkis: '#40e0d0',
  turquoise: '#40e0d0',
  braun: '#8b4513',
  silber: '#c0c0c0',
  creme: '#fffdd0',
}

/** What a clip's colour can be: as a shape's, and also one that lets something through. */
export function clipColor(value: unknown): string | null {
  const text = typeof value === 'string' ? value.trim() : ''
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
  const name = text.replace(/[\s_-]/g, '')
  if (Object.hasOwn(COLOR_NAMES, name)) return COLOR_NAMES[name]!
  const parts = /^rgba?\(\s*(\d+)\s*,\s*(\d+)\s*,\s*(\d+)/.exec(text)?.slice(1)
  return parts
    ? `#${parts.map((part) => Math.min(255, Number(part)).toString(16).padStart(2, '0')).join('')}`
    : null
}

interface Paint {
  color: string
  /** Percent, where the colour says it. */
  opacity?: number
}

/** A colour that can let something through, such as rgba(0, 0, 0, 0.5) or #00000080. */
export function readPaint(value: unknown): Paint | null {
  const text = typeof value === 'string' ? value.trim() : ''
  const [, solid, last] = /^(#[\da-f]{6})([\da-f]{2})$/i.exec(text) ?? []
  const [, share, percent] = /^rgba?\((?:[^,]+,){3}\s*([\d.]+)(%?)\s*\)$/i.exec(text) ?? []
  const color = normalizeShapeColor(solid ?? text)
  if (!color) return null
  if (!last && !share) return { color }
  const seen = last ? Number.parseInt(last, 16) / 255 : Number(share) / (percent ? 100 : 1)
  return { color, opacity: Math.round(clamp01(seen) * 100) }
}

/** The same as one word. */
export const paintText = ({ color, opacity = 100 }: Paint): string =>
  opacity < 100
    ? `${color}${Math.round((opacity * 255) / 100)
        .toString(16)
        .padStart(2, '0')}`
    : color

export const isOpaque = (color: unknown) => (readPaint(color)?.opacity ?? 100) === 100
