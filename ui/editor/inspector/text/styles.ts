import type { ClipProps } from '@/common/project'
import { textShadowOffset } from '@/common/text'

/** The look of a text, as a style keeps it. */
export interface TextStyleConfig {
  fontFamily?: string
  fontWeight?: number | string
  fontSize?: number
  letterSpacing?: number
  lineHeight?: number
  color?: string
  colorOpacity?: number
  textTransform?: string
  fontStyle?: string
  outlineWidth?: number
  outlineColor?: string
  outlineOpacity?: number
  shadowEnabled?: boolean
  shadowX?: number
  shadowY?: number
  shadowBlur?: number
  shadowColor?: string
  shadowOpacity?: number
  glowEnabled?: boolean
  glowColor?: string
  glowIntensity?: number
  bgBoxEnabled?: boolean
  bgBoxColor?: string
  bgBoxOpacity?: number
  bgBoxRadius?: number
  bgBoxPaddingX?: number
  bgBoxPaddingY?: number
  glowRadius?: number
  textEffect?: string | null
  innerLineEnabled?: boolean
  innerLineWidth?: number
  innerLineColor?: string
  fillGradientEnabled?: boolean
  fillGradientTop?: string
  fillGradientBottom?: string
}

export interface TextStylePreset {
  id: string
  name: string
  category: string
  previewLabel?: string
  isUserPreset?: boolean
  config: TextStyleConfig
}

const TAKEN = [
  ...(['fontFamily', 'fontWeight', 'fontSize', 'letterSpacing', 'lineHeight', 'color'] as const),
  ...(['innerLineWidth', 'innerLineColor', 'fillGradientTop', 'fillGradientBottom'] as const),
]

const FALLBACKS = {
  colorOpacity: 100,
  textTransform: 'none',
  fontStyle: 'normal',
  outlineWidth: 0,
  outlineColor: '#000000',
  outlineOpacity: 100,
  shadowEnabled: false,
  shadowX: 0,
  shadowY: 0,
  shadowBlur: 0,
  shadowColor: '#000000',
  shadowOpacity: 0,
  glowEnabled: false,
  glowColor: '#00ffd5',
  glowIntensity: 0,
  bgBoxEnabled: false,
  bgBoxColor: '#000000',
  bgBoxOpacity: 80,
  bgBoxRadius: 8,
  bgBoxPaddingX: 16,
  bgBoxPaddingY: 8,
  glowRadius: 0,
  textEffect: null,
  innerLineEnabled: false,
  fillGradientEnabled: false,
} satisfies TextStyleConfig

/** How a text is drawn that never was told otherwise. */
const DRAWN: TextStyleConfig = {
  fontWeight: 'bold',
  letterSpacing: 0,
  lineHeight: 1.2,
  shadowOpacity: 50,
  glowIntensity: 50,
  glowColor: '#5ea2ff',
  bgBoxPaddingX: 24,
  bgBoxPaddingY: 12,
  bgBoxRadius: 12,
}

const FIELDS = [...TAKEN, ...(Object.keys(FALLBACKS) as (keyof typeof FALLBACKS)[])]

/** What a style sets on a text. A shadow told by its distance would hide the style's own. */
export function textStyleToStyleProps(config: TextStyleConfig): ClipProps {
  const given = Object.fromEntries(
    TAKEN.flatMap((key) => (config[key] === undefined ? [] : [[key, config[key]]])),
  )
  const filled = Object.entries(FALLBACKS).map(([key, fallback]) => {
    const value = config[key as keyof TextStyleConfig]
    return [key, value === undefined || value === null || value === '' ? fallback : value]
  })
  return {
    ...given,
    ...Object.fromEntries(filled),
    shadowDistance: undefined,
    textWidth: undefined,
    textHeight: undefined,
  }
}

/** The look as it is drawn, also where nothing was set. */
export function captureTextStyle(props: ClipProps = {}): TextStyleConfig {
  const [shadowX, shadowY] = textShadowOffset(props)
  const drawn: ClipProps = { ...DRAWN, ...props, shadowX, shadowY }
  return Object.fromEntries(FIELDS.flatMap((key) => (drawn[key] === undefined ? [] : [[key, drawn[key]]])))
}

const USER_TEXT_STYLES_KEY = 'zerquilling_user_text_styles'

export function loadUserTextStyles(): TextStylePreset[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(USER_TEXT_STYLES_KEY) ?? '[]')
    return Array.isArray(stored) ? stored : []
  } catch {
    return []
  }
}

const write = (styles: TextStylePreset[]) =>
  localStorage.setItem(USER_TEXT_STYLES_KEY, JSON.stringify(styles))

export const saveUserTextStyle = (style: Pick<TextStylePreset, 'name' | 'config'>) =>
  write([
    ...loadUserTextStyles(),
    { ...style, id: `user-${Date.now()}`, category: 'custom', isUserPreset: true },
  ])

export const deleteUserTextStyle = (id: string) =>
  write(loadUserTextStyles().filter((style) => style.id !== id))
