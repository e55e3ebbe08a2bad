import type { ParamsOf } from '@/common/effects'
import { fractalNoise2D } from '@/common/noise'
import type { Point } from '@/common/project'
import { type Placed, reachFrom, standOf } from '../../ownPicture'
import type { EffectIn, EffectOf, Pixels } from '../../types'
import { radians, warp } from './warp'

export const applyTurbulentDisplace: EffectIn<'turbulentDisplace'> = (
  image,
  { frequency, amount, complexity, evolution },
  { scale },
) => {
  if (amount <= 0) return image
  const step = (frequency * 0.01) / scale
  const reach = amount / (1 + amount * step)
  const octaves = Math.max(1, complexity)
  const seed = Math.round(evolution * 1000)
  return warp(image, (spot) => {
    const x = spot.x * step
    const y = spot.y * step
    spot.x += reach * fractalNoise2D(x, y, octaves, 0.5, 2, seed)
    spot.y += reach * fractalNoise2D(x + 100, y + 100, octaves, 0.5, 2, seed)
  })
}

export const applyWave: EffectOf<'wave'> = (image, { amplitudeX, amplitudeY, frequency, phase }) => {
  const across = (2 * Math.PI * frequency) / image.width
  const down = (2 * Math.PI * frequency) / image.height
  const start = radians(phase)
  return warp(image, (spot) => {
    const { x, y } = spot
    spot.x = x + amplitudeX * Math.sin(down * y + start)
    spot.y = y + amplitudeY * Math.sin(across * x + start)
  })
}

/** Held at the left edge, free at the right one. */
export const applyFlag: EffectOf<'flag'> = (image, { amplitude, frequency, phase }) => {
  if (amplitude === 0) return image
  const { width, height } = image
  return warp(image, (spot) => {
    const share = spot.x / width
    const swing = (amplitude / 100) * share * height * 0.15
    const angle = 2 * Math.PI * frequency * share + radians(phase)
    spot.x += Math.cos(angle) * swing * 0.1
    spot.y += Math.sin(angle) * swing
  })
}

/** Waves that grow towards the bottom, like air over a fire. */
export const applyRise: EffectIn<'rise'> = (image, { amount, turbulence }, { scale }) => {
  if (amount === 0) return image
  return warp(image, (spot) => {
    const x = spot.x / scale
    const y = spot.y / scale
    const strength = (amount / 100) * (spot.y / image.height) ** 2 * scale
    spot.x += Math.sin(y * turbulence * 0.015 + x * 0.01) * strength * 15
    spot.y += Math.cos(x * turbulence * 0.01 + y * 0.02) * strength * 8
  })
}

/** The axis that a bend runs along, and the one across it. */
const axesOf = (direction: string) =>
  direction === 'vertical' ? (['y', 'x'] as const) : (['x', 'y'] as const)

const halfOf = ({ width, height }: Pixels): Point => ({ x: width / 2, y: height / 2 })

type Bend = ParamsOf<'arc'>

/** A title or shape bends where it stands; a whole picture grows as much as it takes to fill the frame. */
export function applyArc(image: Pixels, { bend, direction }: Bend, frame: Placed): Pixels {
  if (bend === 0) return image
  const share = bend / 200
  const half = halfOf(image)
  const stand = standOf(image, frame)
  const middle = stand ?? half
  const [along, across] = axesOf(direction)
  const move = (spot: Point) => {
    const push = 2 * share * ((spot[along] - middle[along]) / half[along]) ** 2
    const away = spot[across] / half[across] - 1
    spot[across] += (push - (stand ? 0 : share + Math.abs(share) * away)) * half[across]
  }
  return warp(image, move, stand !== null)
}

/** Stretches an axis from its middle, or from that of a title or shape, by how far out on the other axis a place is. */
function stretchAcross(
  image: Pixels,
  frame: Placed,
  [along, across, measured]: readonly [along: 'x' | 'y', across: 'x' | 'y', measured?: 'x' | 'y'],
  stretchAt: (away: number, isStanding: boolean) => number,
): Pixels {
  const half = halfOf(image)
  const stand = standOf(image, frame)
  const middle = stand ?? half
  const reach = stand ? reachFrom(image, stand, measured) : half[along]
  const move = (spot: Point) => {
    const away = Math.min(1, Math.abs(spot[along] - middle[along]) / reach)
    spot[across] = middle[across] + (spot[across] - middle[across]) * stretchAt(away, stand !== null)
  }
  return warp(image, move, stand !== null)
}

/** Bends two edges, and leaves the line in their middle straight. A title or shape keeps within its own height or width. */
export function applyArch(image: Pixels, { bend, direction }: Bend, frame: Placed): Pixels {
  if (bend === 0) return image
  const share = (0.6 * bend) / 100
  return stretchAcross(image, frame, axesOf(direction), (away, isStanding) => {
    const most = isStanding ? Math.min(0, share) : Math.max(0, share)
    return (1 + share * (1 - away * away)) / (1 + most)
  })
}

/** Widens the middle of an axis, or narrows it. A title or shape stays where it stands, and no wider than it was. */
export function applySqueeze(image: Pixels, { amount, axis }: ParamsOf<'squeeze'>, frame: Placed): Pixels {
  if (amount === 0) return image
  const share = (0.6 * amount) / 100
  const [squeezed, beside] = axesOf(axis)
  return stretchAcross(image, frame, [beside, squeezed, beside], (away, isStanding) => {
    const most = isStanding ? Math.max(0, share) : Math.min(0, share)
    return (1 + most) / (1 + share * (1 - away * away))
  })
}
