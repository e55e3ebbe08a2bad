import { clamp01 } from '@/common/basics'
import { hexOfRgb } from '@/common/colour'
import { hexToRgb, rgbBytesToHsl } from '@/ui/render/effects'

/** Hue in degrees, saturation and value 0 to 1. */
export interface Hsv {
  h: number
  s: number
  v: number
}

export function hexToHsv(hex: string): Hsv {
  const rgb = hexToRgb(hex)
  const v = Math.max(...rgb)
  return { h: rgbBytesToHsl(...rgb)[0] * 360, s: v === 0 ? 0 : 1 - Math.min(...rgb) / v, v: v / 255 }
}

export function hsvToHex(h: number, s: number, v: number): string {
  const channel = (sector: number) => {
    const place = (sector + h / 60) % 6
    return (v - v * s * clamp01(Math.min(place, 4 - place))) * 255
  }
  return hexOfRgb([5, 3, 1].map(channel))
}
