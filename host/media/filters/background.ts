import { clamp } from '@/common/basics'
import type { BackgroundSettings } from '@/common/project'
import { share } from './numbers'

interface BackgroundFilters {
  filters: string[]
  /** A second video tells which parts stay: white keeps, black removes. */
  requiresMaskVideo: boolean
  maskFilterGraph: string | null
  maskMode?: 'auto' | 'custom'
  maskSettings?: object
}

const NOTHING: BackgroundFilters = { filters: [], requiresMaskVideo: false, maskFilterGraph: null }

const keyOf = (chroma: NonNullable<BackgroundSettings['chromaKey']>) => {
  const { r, g, b } = chroma.keyColor ?? { r: 0, g: 255, b: 0 }
  const color = `0x${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`
  const similarity = clamp(share(chroma.similarity), 0.01, 1).toFixed(2)
  const blend = clamp(share(chroma.smoothness), 0, 1).toFixed(2)
  const spill = Math.min(1, share(chroma.spill)).toFixed(2)
  return {
    key: `${color}:${similarity}:${blend}`,
    despill: (chroma.spill ?? 0) > 0 ? `despill=type=${g > b ? 'green' : 'blue'}:mix=${spill}` : null,
  }
}

export function buildBackgroundFilters(background?: BackgroundSettings | null): BackgroundFilters {
  const { activeMode, chromaKey, autoRemove, customRemove } = background ?? {}
  if (activeMode === 'chroma' && chromaKey?.enabled) {
    const { key, despill } = keyOf(chromaKey)
    // Soft edges need the slower filter.
    const filters = [`${(chromaKey.smoothness ?? 0) > 20 ? 'chromakey' : 'colorkey'}=${key}`]
    if (despill) filters.push(despill)
    if (chromaKey.invert) filters.push('negate')
    return { ...NOTHING, filters }
  }
  const maskSettings = { auto: autoRemove, custom: customRemove }[activeMode as string]
  if (!maskSettings?.enabled) return NOTHING
  return {
    filters: [],
    requiresMaskVideo: true,
    maskFilterGraph: '[0:v][1:v]alphamerge[out]',
    maskMode: activeMode as 'auto' | 'custom',
    maskSettings,
  }
}

/** Lays a keyed or masked clip over a background; the inputs are labels such as [0:v]. */
export function buildCompositeFilterGraph(
  foreground: string,
  background: string,
  mask: string | null | undefined,
  { activeMode, chromaKey }: BackgroundSettings,
): string {
  const over = (label: string) => `${background}${label}overlay=format=auto[out]`
  if (activeMode === 'chroma' && chromaKey?.enabled) {
    const { key, despill } = keyOf(chromaKey)
    const parts = [`${foreground}colorkey=${key}[fg_keyed]`]
    if (despill) parts.push(`[fg_keyed]${despill}[fg_despilled]`)
    return [...parts, over(despill ? '[fg_despilled]' : '[fg_keyed]')].join(';')
  }
  if (mask) return `${foreground}${mask}alphamerge[fg_alpha];${over('[fg_alpha]')}`
  return `${foreground}copy[out]`
}
