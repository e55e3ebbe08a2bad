/*
 * Bends a picture about a centre. Each effect reduces to a rule that takes a pixel's offset and
 * distance from the centre and gives the spot its colour is read from; `warp` then does the
 * reading into a new picture. The mapping runs backwards: a factor below 1 reads nearer the centre
 * and so enlarges, above 1 it shrinks. `isClear` is not passed here, so reading beyond an edge
 * finds the mirrored picture. Where a setting leaves nothing to do, several effects hand back the
 * very picture they were given, not a copy.
 */
import { clamp } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import type { Point } from '@/common/project'
import { type Placed, reachFrom, standOf } from '../../ownPicture'
import type { EffectOf, Pixels } from '../../types'
import { radians, warp } from './warp'

/** Moves every spot by what becomes of its way from a centre. */
const warpAround = (
  image: Pixels,
  cx: number,
  cy: number,
  move: (spot: Point, dx: number, dy: number, distance: number) => void,
): Pixels =>
  warp(image, (spot) => {
    // The offsets are taken before `move` writes to the spot, so a rule may set x and still work
    // out y from the old place.
    const dx = spot.x - cx
    const dy = spot.y - cy
    move(spot, dx, dy, Math.sqrt(dx * dx + dy * dy))
  })

/**
 * With a factor of 0.5, a pixel 40 from the centre shows what lies 20 from it.
 */
const scaleAround = (image: Pixels, cx: number, cy: number, scaleAt: (distance: number) => number): Pixels =>
  warpAround(image, cx, cy, (spot, dx, dy, distance) => {
    const scale = scaleAt(distance)
    spot.x = cx + dx * scale
    spot.y = cy + dy * scale
  })

type Disc = ParamsOf<'spherize'>

export function applyBulge(
  image: Pixels,
  { radius, height, center, taper = 1 }: Disc & { height: number; taper?: number },
): Pixels {
  if (radius <= 0 || height === 0) return image
  // Strongest in the centre and 1 at the rim, so no seam shows there. Height 50, taper 1 and
  // radius 100 give 1 - 0.5 * 0.5 = 0.75 at distance 50: it reads from 37.5.
  return scaleAround(image, center.x * image.width, center.y * image.height, (distance) =>
    distance < radius ? 1 - (1 - distance / radius) ** taper * height * 0.01 : 1,
  )
}

export function applyTwist(image: Pixels, { angle, radius, center }: Disc & { angle: number }): Pixels {
  if (angle === 0 || radius <= 0) return image
  const cx = center.x * image.width
  const cy = center.y * image.height
  return warpAround(image, cx, cy, (spot, dx, dy, distance) => {
    // The spot already holds the pixel's own place, so returning leaves it unmoved.
    if (distance >= radius) return
    // The square lets the turn run out gently at the rim: of 90 degrees, 22.5 are left at half the
    // radius.
    const turn = radians(angle) * (1 - distance / radius) ** 2
    const cos = Math.cos(turn)
    const sin = Math.sin(turn)
    spot.x = cx + dx * cos - dy * sin
    spot.y = cy + dx * sin + dy * cos
  })
}

export function applySpherize(image: Pixels, { radius, center }: Disc): Pixels {
  if (radius <= 0) return image
  // The factor is 0.5 in the centre, about 0.56 at 0.6 of the radius and 1 at the rim. The test
  // also keeps the root from a negative number.
  return scaleAround(image, center.x * image.width, center.y * image.height, (distance) =>
    distance < radius ? 1 / (Math.sqrt(1 - (distance / radius) ** 2) + 1) : 1,
  )
}

type Rings = Omit<ParamsOf<'ripple'>, 'center'>

/** Moves spots along their rays by a wave that `fade` weakens on its way. */
function ripple(
  image: Pixels,
  cx: number,
  cy: number,
  { wavelength, amplitude, phase }: Rings,
  fade: (distance: number) => number,
): Pixels {
  const start = radians(phase)
  // Steeper, the picture would fold over itself.
  const height = clamp(amplitude, -wavelength / 7, wavelength / 7)
  // The wave is a shift in pixels; dividing by the distance makes it a factor, which the centre
  // itself cannot have.
  return scaleAround(image, cx, cy, (distance) =>
    distance > 0
      ? 1 + (height * Math.sin((2 * Math.PI * distance) / wavelength + start) * fade(distance)) / distance
      : 1,
  )
}

export function applyRipple(image: Pixels, { center, ...rings }: ParamsOf<'ripple'>): Pixels {
  if (rings.amplitude === 0 || rings.wavelength <= 0) return image
  return ripple(image, center.x * image.width, center.y * image.height, rings, () => 1)
}

export function applyCCRipplePulse(
  image: Pixels,
  { centerX, centerY, decay, ...rings }: Rings & { centerX: number; centerY: number; decay: number },
): Pixels {
  if (rings.amplitude === 0) return image
  const { width, height } = image
  const far = Math.hypot(width, height) / 2
  const wavelength = Math.max(rings.wavelength, 1)
  const [cx, cy] = [(centerX / 100) * width, (centerY / 100) * height]
  // At full decay a wave half a diagonal away keeps exp(-5), under 1 percent; at none it stays as
  // high as it began.
  const fade = (distance: number) => Math.exp((-distance / far) * (decay / 100) * 5)
  return ripple(image, cx, cy, { ...rings, wavelength }, fade)
}

/** As a wide lens bends lines, or back; up to the frame's edge: to its farthest corner, or to the nearest point of it. */
function throughLens(image: Pixels, cx: number, cy: number, angle: number, isBack: boolean): Pixels {
  const [besideX, besideY] = [image.width - cx, image.height - cy]
  const far = Math.hypot(Math.max(cx, besideX), Math.max(cy, besideY))
  const view = Math.tan(angle)
  const bent = (share: number) => (isBack ? Math.atan(share * view) : Math.tan(share * angle)) / share
  // Dividing by `fit` makes the factor 1 at the farthest corner, or at the nearest edge on the way
  // back. The floor of 0.05 keeps the share positive when the centre lies on an edge or outside.
  const fit = bent(isBack ? Math.max(0.05, Math.min(cx, cy, besideX, besideY) / far) : 1)
  return scaleAround(image, cx, cy, (distance) => bent(Math.max(distance / far, 0.001)) / fit)
}

export const applyFisheye: EffectOf<'fisheye'> = (image, { amount, centerX, centerY }) => {
  if (amount === 0) return image
  const [cx, cy] = [(centerX / 100) * image.width, (centerY / 100) * image.height]
  // The tangent needs less than a right angle: an amount of 100 gives 1.3 radians, about 74
  // degrees.
  return throughLens(image, cx, cy, Math.max(0.001, Math.abs(amount) * 0.013), amount < 0)
}

export const applyOpticsCompensation: EffectOf<'optics-compensation'> = (image, { fieldOfView, reverse }) =>
  throughLens(image, image.width / 2, image.height / 2, radians(clamp(fieldOfView, 1, 150) / 2), reverse)

/**
 * The middle comes forward, or goes back; the corners stay where they are when it comes. A title or shape does so where
 * it stands, within its own size.
 */
export function applyInflate(image: Pixels, { amount }: ParamsOf<'inflate'>, frame: Placed): Pixels {
  if (amount === 0) return image
  const stand = standOf(image, frame)
  const { x, y } = stand ?? { x: image.width / 2, y: image.height / 2 }
  const far = stand ? reachFrom(image, stand) : Math.hypot(x, y)
  const share = Math.abs(amount) / 100
  // For an amount of 50, `pulled` runs from 1 to 1.5. Inflating goes from 0.67 in the middle to 1;
  // deflating goes from 1.5 to 1 for something that stands, and from 1 to 0.67 for a whole
  // picture.
  return scaleAround(image, x, y, (distance) => {
    const pulled = 1 + share * Math.min(1, distance / far) ** 2
    return amount > 0 ? pulled / (1 + share) : (stand ? 1 + share : 1) / pulled
  })
}
