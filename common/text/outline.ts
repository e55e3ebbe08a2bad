import type { ClipProps } from '@/common/project'
import { findTextEffectPreset } from './effects'

/** What is painted first; the other lies over it. */
type PaintOrder = 'stroke fill' | 'fill stroke'

export interface TextOutline {
  /** Pixels. */
  width: number
  color: string
  order: PaintOrder
}

const HEX = /^#?([\da-f]{3}|[\da-f]{6}|[\da-f]{8})$/i

/** A hex colour with an opacity; any other colour text as it is. */
export function hexToRgba(color: string, alpha: number): string {
  const digits = HEX.exec(color)?.[1]
  if (!digits) return color
  const wide = digits.length === 3 ? [...digits].map((digit) => digit + digit).join('') : digits
  const value = Number.parseInt(wide.slice(0, 6), 16)
  return `rgba(${[value >> 16, (value >> 8) & 255, value & 255, alpha].join(',')})`
}

/** The outline of a text: its own, else the one its effect brings. */
export function resolveTextOutline(props?: ClipProps | null): TextOutline | null {
  if (!props) return null
  const order: PaintOrder = props.paintOrder === 'fill stroke' ? 'fill stroke' : 'stroke fill'
  const width = Number(props.outlineWidth) || 0
  if (width > 0) {
    const color = String(props.outlineColor || '#000000')
    const opacity = Number(props.outlineOpacity ?? 100) / 100
    return { width, color: opacity < 1 ? hexToRgba(color, opacity) : color, order }
  }
  const stroke = findTextEffectPreset(props.textEffect as string | undefined)?.css?.WebkitTextStroke
  const [, size, color] = /^\s*(\d*\.?\d+)px\s+(\S.*?)\s*$/.exec(String(stroke ?? '')) ?? []
  return color && Number(size) > 0 ? { width: Number(size), color, order } : null
}
