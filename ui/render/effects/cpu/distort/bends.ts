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

/** The same with coordinates from -1 to 1, and with the axes changed over for "vertical". */
function warpShares(image: Pixels, direction: string, move: (spot: Point) => void, isClear = false): Pixels {
  const { width, height } = image
  const isVertical = direction === 'vertical'
  const turned: Point = { x: 0, y: 0 }
  return warp(
    image,
    (spot) => {
      const u = (2 * spot.x) / width - 1
      const v = (2 * spot.y) / height - 1
      turned.x = isVertical ? v : u
      turned.y = isVertical ? u : v
      move(turned)
      spot.x = (((isVertical ? turned.y : turned.x) + 1) * width) / 2
      spot.y = (((isVertical ? turned.x : turned.y) + 1) * height) / 2
    },
    isClear,
  )
}

type Bend = ParamsOf<'arc'>

/** A title or shape bends where it stands; a whole picture grows as much as it takes to fill the frame. */
export function applyArc(image: Pixels, { bend, direction }: Bend, frame: Placed): Pixels {
  if (bend === 0) return image
  const share = bend / 200
  const stand = standOf(image, frame)
  if (stand) {
    const middle = direction === 'vertical' ? (2 * stand.y) / image.height : (2 * stand.x) / image.width
    const bendThere = (spot: Point) => {
      spot.y += 2 * share * (spot.x + 1 - middle) ** 2
    }
    return warpShares(image, direction, bendThere, true)
  }
  return warpShares(image, direction, (spot) => {
    spot.y = spot.y * (1 - Math.abs(share)) + share * (2 * spot.x * spot.x - 1)
  })
}

/** Bends two edges, and leaves the line in their middle straight. A title or shape keeps within its own height or width. */
export function applyArch(image: Pixels, { bend, direction }: Bend, frame: Placed): Pixels {
  if (bend === 0) return image
  const share = (0.6 * bend) / 100
  const bentAt = (along: number) => 1 + share * (1 - along * along)
  const stand = standOf(image, frame)
  if (!stand)
    return warpShares(image, direction, (spot) => {
      spot.y *= bentAt(spot.x) / (1 + Math.max(0, share))
    })
  const [along, across] = direction === 'vertical' ? (['y', 'x'] as const) : (['x', 'y'] as const)
  const reach = reachFrom(image, stand)
  const bendThere = (spot: Point) => {
    const away = Math.min(1, Math.abs(spot[along] - stand[along]) / reach)
    spot[across] = stand[across] + ((spot[across] - stand[across]) * bentAt(away)) / (1 + Math.min(0, share))
  }
  return warp(image, bendThere, true)
}

/** Widens the middle of an axis, or narrows it. A title or shape stays where it stands, and no wider than it was. */
export function applySqueeze(image: Pixels, { amount, axis }: ParamsOf<'squeeze'>, frame: Placed): Pixels {
  if (amount === 0) return image
  const share = (0.6 * amount) / 100
  const widthAt = (across: number) => 1 + share * (1 - across * across)
  const stand = standOf(image, frame)
  if (!stand)
    return warpShares(image, axis, (spot) => {
      spot.x *= (1 + Math.min(0, share)) / widthAt(spot.y)
    })
  const [along, across] = axis === 'vertical' ? (['y', 'x'] as const) : (['x', 'y'] as const)
  const reach = reachFrom(image, stand, across)
  const squeezeThere = (spot: Point) => {
    const away = Math.min(1, Math.abs(spot[across] - stand[across]) / reach)
    spot[along] = stand[along] + ((spot[along] - stand[along]) * (1 + Math.max(0, share))) / widthAt(away)
  }
  return warp(image, squeezeThere, true)
}
