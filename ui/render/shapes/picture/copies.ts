/*
 * Works out where the copies of a repeater lie and how they look. Offset and turn grow evenly from
 * copy to copy, scale multiplies, and opacity runs from a start to an end value. Random shaking
 * and delayed movement come on top.
 */
import { fraction } from '@/common/basics'
import type { ClipRepeater, ShapeClipProps } from '@/common/graphics'
import type { FlatPlace } from '@/common/layout'
import { partsOf, type Trim } from './trims'
import type { ShapeMoment } from './types'

export interface ShapeCopy extends FlatPlace {
  opacity: number
  /** The shown part from left to right, as shares of the shape's box. */
  cut?: [from: number, to: number]
}

const ALONE: ShapeCopy = { x: 0, y: 0, scaleX: 1, scaleY: 1, rotation: 0, opacity: 1 }
const MOST_COPIES = 50

/**
 * Repeatable: the same seed and copy give the same number in each frame, so copies don't flicker.
 */
const chance = (value: number) => 2 * fraction(Math.sin(12.9898 * value + 78.233) * 43758.5453) - 1

/**
 * The first copy stays where the shape is.
 */
function shaken({ wiggleTransform }: ShapeClipProps, i: number) {
  if (!wiggleTransform || i === 0) return { x: 0, y: 0, rotation: 0, scale: 1 }
  const { positionAmount = 0, rotationAmount = 0, scaleAmount = 0, seed = 42 } = wiggleTransform
  return {
    x: chance(seed + 7.13 * i) * positionAmount,
    y: chance(seed + 13.37 * i + 500) * positionAmount,
    rotation: chance(seed + 23.71 * i + 1000) * rotationAmount,
    scale: 1 + (chance(seed + 31.97 * i + 1500) * scaleAmount) / 100,
  }
}

const opacityOf = ({ transform, ...repeater }: ClipRepeater, share: number) => {
  const start = transform?.startOpacity ?? repeater.startOpacity ?? 100
  const end = transform?.endOpacity ?? repeater.endOpacity ?? 50
  return (start + (end - start) * share) / 100
}

/** The parts of a copy that a trim after the repeater leaves; none of those that it hides. */
function cutsOf(trim: Trim, i: number, count: number): ShapeCopy['cut'][] {
  // One `undefined` means a whole copy, an empty list a hidden one.
  if (!trim.isAfterRepeater || (trim.from <= 0 && trim.to >= 1)) return [undefined]
  // The trim spans the row. With 3 copies, 0 to 0.5 reaches 1.5 copies: the first is whole, the
  // second cut to [0, 0.5], the third gone.
  return partsOf(trim)
    .map(([from, to]): [number, number] => [Math.max(0, from * count - i), Math.min(1, to * count - i)])
    .filter(([begin, end]) => end > begin)
}

/** All copies of a shape, the lowest first. `moment.delayed` tells how far expressions have moved a later copy. */
export function copiesOf(props: ShapeClipProps, trim: Trim, moment: ShapeMoment): ShapeCopy[] {
  const { repeater } = props
  const count = Math.min(MOST_COPIES, Math.round(Number(repeater?.copies) || 0))
  // Leaving here for a single copy also keeps `count - 1` below from being zero.
  if (!repeater || count <= 1) return [ALONE]
  const { posX = 0, posY = 0, scaleX = 100, scaleY = 100, rotation = 0 } = repeater.transform ?? {}
  const stagger = Number(repeater.stagger) || 0
  return Array.from({ length: count }, (_, i) => i).flatMap((i): ShapeCopy[] => {
    const cuts = cutsOf(trim, i, count)
    if (!cuts.length) return []
    const shake = shaken(props, i)
    const late = (stagger > 0 && i > 0 && moment.delayed?.(i * stagger)) || { x: 0, y: 0 }
    // A copy with several cuts is listed once for each, at the same place. With `scaleX` 80 the
    // third copy has 0.8 ** 2 = 0.64 of the width, before shaking.
    return cuts.map((cut) => ({
      x: posX * i + late.x + shake.x,
      y: posY * i + late.y + shake.y,
      scaleX: (scaleX / 100) ** i * shake.scale,
      scaleY: (scaleY / 100) ** i * shake.scale,
      rotation: rotation * i + shake.rotation,
      opacity: Math.min(1, Math.max(0, opacityOf(repeater, i / (count - 1)))),
      cut,
    }))
  })
}
