import { toEven } from '@/common/basics'
import { ASPECT_RATIOS } from '../geometry/aspectRatios'

export interface CanvasSettings {
  aspectRatio: string
  width: number
  height: number
  backgroundColor: string
  backgroundImage: string | null
  backgroundBlur: number
  fps?: number
}

/** A colour that fills the whole canvas behind the clips. */
export interface BackgroundLayer {
  id: string
  name: string
  color: string
  width: number
  height: number
  visible?: boolean
  opacity?: number
  blendMode?: string
}

/** "16:9" → 1.78; a square for what can't be read. */
export function ratioOf(aspectRatio: string): number {
  const [width, height] = aspectRatio.split(':').map(Number)
  return width && height ? width / height : 1
}

/** The one whose shape comes nearest to another's; of the same, the first. */
export function nearestRatio(ratios: readonly string[], wished: string): string | undefined {
  const distance = (one: string) => Math.abs(Math.log(ratioOf(one) / ratioOf(wished)))
  return ratios.toSorted((one, other) => distance(one) - distance(other))[0]
}

/** Of the formats that are offered. */
export function knownRatioOf({ width, height }: { width: number; height: number }): string | undefined {
  const isNear = (ratio: number) => Math.abs(ratio - width / height) < 0.01
  return ASPECT_RATIOS.find((one) => isNear(one.w / one.h) || isNear(one.width / one.height))?.id
}

export const aspectRatioOf = (size: { width: number; height: number }) =>
  knownRatioOf(size) ?? `${size.width}:${size.height}`

/** The picture size for a ratio, with as many pixels on the shorter side as another one has: a film in 4K stays that. */
export function sizeOfRatio(aspectRatio: string, like = { width: 1920, height: 1080 }) {
  const ratio = ratioOf(aspectRatio)
  const shorter = Math.min(like.width, like.height)
  return { width: toEven(shorter * Math.max(1, ratio)), height: toEven(shorter / Math.min(1, ratio)) }
}
