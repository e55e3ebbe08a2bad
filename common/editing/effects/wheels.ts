import { listIn, thousandths } from '@/common/basics'
import type { Point } from '@/common/project'

/** Colour wheels: one for the dark, one for the middle and one for the light tones of a picture. */
export type WheelZone = 'lift' | 'gamma' | 'gain'

type Rgb = [r: number, g: number, b: number]

export const WHEEL_ZONES: readonly WheelZone[] = ['lift', 'gamma', 'gain']

export const WHEEL_RANGES: Readonly<Record<WheelZone, { base: number; scale: number; label: string }>> = {
  lift: { base: 0, scale: 0.25, label: 'Tiefen' },
  gamma: { base: 1, scale: 0.5, label: 'Mitten' },
  gain: { base: 1, scale: 0.5, label: 'Lichter' },
}

/** Where red, green and blue lie on the wheel. */
const WHEEL_PHASES = [0, (-2 * Math.PI) / 3, (2 * Math.PI) / 3]

/** The angle runs clockwise, like the hues on the wheel. */
export const polarWheelPosition = (degrees: number, radius: number): Point => ({
  x: radius * Math.cos((-degrees * Math.PI) / 180),
  y: radius * Math.sin((-degrees * Math.PI) / 180),
})

export function wheelToRgb(zone: WheelZone, { x, y }: Point, luma = 0): Rgb {
  const { base, scale } = WHEEL_RANGES[zone]
  const radius = Math.min(1, Math.hypot(x, y))
  const angle = Math.atan2(y, x)
  return WHEEL_PHASES.map((phase) => base + scale * (luma + radius * Math.cos(angle - phase))) as Rgb
}

export function rgbToWheel(zone: WheelZone, triple: unknown): { pos: Point; luma: number } {
  const { base, scale } = WHEEL_RANGES[zone]
  const values = listIn(triple)
  const offsets = WHEEL_PHASES.map((_, c) =>
    typeof values[c] === 'number' && Number.isFinite(values[c]) ? (values[c] - base) / scale : 0,
  )
  const luma = offsets.reduce((sum, offset) => sum + offset, 0) / 3
  const along = (share: (phase: number) => number) =>
    thousandths(
      (2 / 3) * offsets.reduce((sum, offset, c) => sum + (offset - luma) * share(WHEEL_PHASES[c]!), 0),
    )
  return { pos: { x: along(Math.cos), y: along(Math.sin) }, luma: thousandths(luma) }
}

export const isWheelNeutral = (zone: WheelZone, triple: unknown): boolean =>
  !Array.isArray(triple) ||
  triple.every((value) => Math.abs((Number(value) || 0) - WHEEL_RANGES[zone].base) < 1e-4)

export const neutralWheels = (): Record<WheelZone, Rgb> => ({
  lift: [0, 0, 0],
  gamma: [1, 1, 1],
  gain: [1, 1, 1],
})
