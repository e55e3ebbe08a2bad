/*
 * Maps the picture onto round bodies and back, and repeats it as tiles. Each effect tells `warp`
 * where a pixel reads from, mostly by way of an angle that is turned into a share of the width or
 * height. The ball and the pillar also ask for a clear surrounding and shade the new picture
 * afterwards, in place. Half pixels are added and taken off where the sums are about pixel
 * centres.
 */
import { clamp } from '@/common/basics'
import { hexToRgb } from '../../colours'
import type { EffectOf, Pixels } from '../../types'
import { radians, warp } from './warp'

/** "rect-to-polar" rolls the picture up into a disc, everything else unrolls one. */
export function applyPolarCoordinates(image: Pixels, { type }: { type: string }): Pixels {
  const { width, height } = image
  const cx = width / 2
  const cy = height / 2
  const far = Math.hypot(cx, cy)
  if (type !== 'rect-to-polar')
    return warp(image, (spot) => {
      // The width is one full turn that starts to the right of the centre; the height reaches from
      // the centre to a corner.
      const angle = (2 * Math.PI * spot.x) / width
      const distance = (far * spot.y) / height
      spot.x = cx + distance * Math.cos(angle)
      spot.y = cy + distance * Math.sin(angle)
    })
  return warp(image, (spot) => {
    const dx = spot.x - cx
    const dy = spot.y - cy
    spot.x = ((Math.atan2(dy, dx) + Math.PI) / (2 * Math.PI)) * width
    spot.y = (Math.hypot(dx, dy) / far) * height
  })
}

/**
 * Angles are in degrees, the radius in pixels and the intensity in percent.
 */
interface Sphere {
  rotation?: number
  radius?: number
  lightIntensity?: number
  lightColor?: string
  lightAngle?: number
}

/** Wraps the picture around a lit ball. */
export function applyCCSphere(
  image: Pixels,
  { rotation = 0, radius = 200, lightIntensity = 50, lightColor = '#ffffff', lightAngle = 45 }: Sphere,
): Pixels {
  const { width, height } = image
  const size = clamp(radius, 1, Math.max(width, height))
  const turn = radians(rotation)
  const cos = Math.cos(turn)
  const sin = Math.sin(turn)
  /** From 0 at the rim to 1 in front; negative beside the ball. */
  const depthAt = (u: number, v: number) => (u * u + v * v > 1 ? -1 : Math.sqrt(1 - u * u - v * v))
  const out = warp(
    image,
    (spot) => {
      const u = (spot.x - width / 2) / size
      const v = (spot.y - height / 2) / size
      const depth = depthAt(u, v)
      if (depth < 0) {
        // One pixel outside leaves no share of the picture, so `warp` skips this pixel.
        spot.x = -1
        return
      }
      // Turns the point about the upright axis. At 90 degrees the front of the ball has side 1 and
      // front 0, and reads from 0.75 of the width.
      const side = u * cos + depth * sin
      const front = depth * cos - u * sin
      // Staying within the last pixel keeps `warp` from fading the seam as if it were an outer
      // edge.
      spot.x = clamp(((Math.atan2(side, front) / Math.PI + 1) / 2) * width, 0, width - 1)
      spot.y = clamp(height * (Math.asin(clamp(v, -1, 1)) / Math.PI + 0.5), 0, height - 1)
    },
    true,
  )

  const light = lightIntensity / 100
  // At intensity 50 a colour code of 0 leaves 0.75 of the channel and 255 leaves all of it.
  const tint = hexToRgb(lightColor).map((code) => 1 - light / 2 + ((light / 2) * code) / 255)
  const lightX = Math.cos(radians(lightAngle))
  const lightY = Math.sin(radians(lightAngle))
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      if (out.data[i + 3] === 0) continue
      const u = (x - width / 2) / size
      const v = (y - height / 2) / size
      // Rows count downwards, hence the minus: a light at 90 degrees comes from above. Half the
      // depth is added as light from the front.
      const lit = Math.max(0, u * lightX - v * lightY + depthAt(u, v) * 0.5)
      // A `lit` of 0.5 changes nothing; at intensity 50, 0 gives 0.75 and 1 gives 1.25.
      const shade = 1 + (lit - 0.5) * light
      for (let c = 0; c < 3; c++) out.data[i + c] = out.data[i + c]! * shade * tint[c]!
    }
  return out
}

/** Wraps the picture around a lit pillar. */
export const applyCCCylinder: EffectOf<'ccCylinder'> = (
  image,
  { rotation = 0, radius = 200, lightAngle = 45, position = 0 },
) => {
  const { width } = image
  const turn = radians(rotation)
  const light = radians(lightAngle)
  // Source and light depend on the column alone, so they are worked out once for all rows.
  const columns = Array.from({ length: width }, (_, x) => {
    // From -1 to 1 across the pillar. A radius of 200 makes it 0.4 of the width to either side.
    const across = ((x + 0.5) / width - 0.5 - position / 1000) / Math.max(radius / 500, 0.001)
    if (Math.abs(across) > 1) return { from: -1, lit: 0 }
    const depth = Math.sqrt(1 - across * across)
    const side = across * Math.cos(turn) - depth * Math.sin(turn)
    const front = across * Math.sin(turn) + depth * Math.cos(turn)
    return {
      from: clamp(((Math.atan2(side, front) / Math.PI + 1) / 2) * width - 0.5, 0, width - 1),
      lit: 0.3 + 0.7 * Math.max(0, across * Math.cos(light) + depth * Math.sin(light)),
    }
  })
  // `warp` hands over whole pixel numbers, so the spot can serve as an index before it is
  // overwritten.
  const out = warp(image, (spot) => void (spot.x = columns[spot.x]!.from), true)
  for (let i = 0; i < out.data.length; i += 4)
    for (let c = 0; c < 3; c++) out.data[i + c] = out.data[i + c]! * columns[(i / 4) % width]!.lit
  return out
}

/** Turns the view of a panorama: `pan` to the side, `tilt` up. */
export const applyVRRotateSphere: EffectOf<'vr-rotate-sphere'> = (image, { tilt, pan }) => {
  const { width, height } = image
  const cos = Math.cos(radians(tilt))
  const sin = Math.sin(radians(tilt))
  return warp(image, (spot) => {
    const longitude = ((spot.x + 0.5) / width - 0.5) * 2 * Math.PI
    const latitude = ((spot.y + 0.5) / height - 0.5) * Math.PI
    const x = Math.cos(latitude) * Math.sin(longitude)
    const y = Math.sin(latitude)
    const z = Math.cos(latitude) * Math.cos(longitude)
    // For the middle of the view this is the sine of the tilt: 30 degrees give 0.5, which reads
    // from two thirds of the height.
    const down = y * cos + z * sin
    const turned = Math.atan2(x, z * cos - y * sin) / (2 * Math.PI) + 0.5 + pan / 360
    // Keeps the fraction, so a view past one side goes on at the other: 1.1 becomes 0.1 and -0.2
    // becomes 0.8.
    spot.x = (turned - Math.floor(turned)) * width - 0.5
    spot.y = (Math.asin(clamp(down, -1, 1)) / Math.PI + 0.5) * height - 0.5
  })
}

/** Fills the frame with copies of the picture, every second one mirrored if wished. */
export const applyMotionTile: EffectOf<'motion-tile'> = (
  image,
  { tileWidth, tileHeight, offsetX, offsetY, mirror },
) => {
  const { width, height } = image
  const across = Math.max(tileWidth / 100, 0.01)
  const down = Math.max(tileHeight / 100, 0.01)
  const inTile = (place: number) => {
    // Rounding down also suits places left of the frame: -0.25 is tile -1 at 0.75, or 0.25
    // mirrored. The remainder of an odd negative tile is -1, so it is compared with 0.
    const tile = Math.floor(place)
    return mirror && tile % 2 !== 0 ? 1 - (place - tile) : place - tile
  }
  return warp(image, (spot) => {
    spot.x = inTile((spot.x + 0.5 + offsetX) / width / across) * width - 0.5
    spot.y = inTile((spot.y + 0.5 + offsetY) / height / down) * height - 0.5
  })
}
