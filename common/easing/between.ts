/*
 * Mixes two values of one kind evenly and answers undefined for others, upon which keyedValue
 * switches from one value to the other. The first value decides the kind; the second must match
 * it.
 */
import type { Point, Rgba } from '@/common/project'

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null
const isPoint = (value: object): value is Point => 'x' in value && 'y' in value
const isColour = (value: object): value is Rgba => 'r' in value && 'g' in value && 'b' in value

/** What lies at a share of the way between two numbers, points or colours; undefined where nothing does. */
export function between(a: unknown, b: unknown, share: number): unknown {
  const mix = (from: number, to: number) => from + (to - from) * share
  if (typeof a === 'number' && typeof b === 'number') return mix(a, b)
  if (!isRecord(a) || !isRecord(b)) return undefined
  if (isPoint(a)) return { x: mix(a.x, (b as Point).x), y: mix(a.y, (b as Point).y) }
  if (!isColour(a)) return undefined
  const to = b as Rgba
  // Channels become whole numbers: halfway from 0 to 255 gives 128. Alpha stays a fraction.
  const channel = (key: 'r' | 'g' | 'b') => Math.round(mix(a[key], to[key]))
  return { r: channel('r'), g: channel('g'), b: channel('b'), a: mix(a.a ?? 1, to.a ?? 1) }
}
