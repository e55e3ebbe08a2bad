import { clamp01 } from '@/common/basics'
import type { ParamsOf } from '@/common/effects'
import { showsMedium } from '@/common/project'
import { copyPixels } from '../../pixels'
import type { EffectIn, EffectOf, Pixels } from '../../types'
import { radians } from '../distort/warp'

/** Keeps of each pixel as much as the rule for its place says, from 0 to 1. */
function keepByPlace(image: Pixels, weightAt: (x: number, y: number) => number): Pixels {
  const out = copyPixels(image)
  const { width, height, data } = out
  for (let y = 0, i = 3; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) data[i] = data[i]! * clamp01(weightAt(x, y))
  return out
}

/** 0 shows the whole clip, 100 nothing of it, at any angle and softness. */
export const applyLinearWipe: EffectOf<'linearWipe'> = (image, { angle, transition, feather }) => {
  const cos = Math.cos(radians(angle))
  const sin = Math.sin(radians(angle))
  const across = image.width * cos
  const down = image.height * sin
  const soft = Math.max(feather, 1)
  const passed = (transition / 100) * (Math.abs(across) + Math.abs(down) + soft)
  const start = Math.min(across, 0) + Math.min(down, 0)
  return keepByPlace(image, (x, y) => (x * cos + y * sin - start - passed) / soft + 1)
}

/** What is left is a sector around the middle: everything at 0, nothing at 100. */
export const applyRadialWipe: EffectOf<'radialWipe'> = (
  image,
  { startAngle, completion, feather, center },
) => {
  const turn = 2 * Math.PI
  const cx = center.x * image.width
  const cy = center.y * image.height
  const soft = Math.max(radians(feather), 0.001)
  const left = (1 - completion / 100) * (turn + soft)
  return keepByPlace(image, (x, y) => {
    const angle = (Math.atan2(y - cy, x - cx) - radians(startAngle)) / turn
    return (left - (angle - Math.floor(angle)) * turn) / soft
  })
}

/** Blocks vanish one after another, in the same order in every frame. */
export function applyBlockDissolve(
  image: Pixels,
  { blockWidth, blockHeight, transition }: Omit<ParamsOf<'blockDissolve'>, 'feather'>,
): Pixels {
  const width = Math.max(blockWidth, 1)
  const height = Math.max(blockHeight, 1)
  const share = transition / 100
  return keepByPlace(image, (x, y) => {
    const column = Math.imul(Math.floor(x / width), 73856093)
    const row = Math.imul(Math.floor(y / height), 19349663)
    return (((column ^ row) & 0x7fffffff) % 1000) / 1000 >= share ? 1 : 0
  })
}

export const applyVenetianBlinds: EffectOf<'venetianBlinds'> = (
  image,
  { direction, width, transition, feather },
) => {
  const blind = Math.max(width, 1)
  const soft = Math.max(feather, 0.1)
  const passed = (transition / 100) * (blind + soft)
  return keepByPlace(image, (x, y) => (((direction === 'vertical' ? x : y) % blind) - passed) / soft + 1)
}

const TIP = Math.PI / 5
const NOTCH = 0.6

/** How far a star with its tip up reaches in a direction; its notches are nearer than its tips. */
function starReach(dx: number, dy: number): number {
  const turn = (Math.atan2(dy, dx) + Math.PI / 2) / (2 * TIP)
  const fromTip = Math.abs(turn - Math.round(turn)) * 2 * TIP
  const side = NOTCH * Math.sin(TIP)
  return side / (side * Math.cos(fromTip) + (1 - NOTCH * Math.cos(TIP)) * Math.sin(fromTip))
}

const SHAPES: Record<string, (dx: number, dy: number) => number> = {
  circle: Math.hypot,
  diamond: (dx, dy) => Math.abs(dx) + Math.abs(dy),
  star: (dx, dy) => Math.hypot(dx, dy) / starReach(dx, dy),
}

/** An opening of some shape: nothing at 0. As large as what is seen: a title, or the part of a picture in the frame. */
export const applyIrisWipe: EffectIn<'irisWipe', 'inFrame' | 'clip'> = (
  image,
  { radius, centerX, centerY, shape },
  { inFrame, clip },
) => {
  const { width, height } = image
  const cx = (centerX / 100) * width
  const cy = (centerY / 100) * height
  const { x: left, y: top, ...seen } = inFrame ?? { x: 0, y: 0, width: 1, height: 1 }
  // A title may have moved away from its opening, which still reaches all of it.
  const mayStray = inFrame && clip && !showsMedium(clip)
  const reach = (centre: number, start: number, length: number) =>
    mayStray ? Math.max(centre - start, start + length - centre) : length / 2
  const half = Math.hypot(
    reach(cx, left * width, seen.width * width),
    reach(cy, top * height, seen.height * height),
  )
  const open = (radius / 100) * half
  if (open <= 0) return keepByPlace(image, () => 0)
  const soft = Math.min(0.02 * half, open)
  const distanceOf = SHAPES[shape] ?? SHAPES.circle!
  return keepByPlace(image, (x, y) => 1 - (distanceOf(x - cx, y - cy) - open) / soft)
}

const fromMiddle = (u: number, v: number) => 2 * Math.hypot(u - 0.5, v - 0.5)

const GRADIENTS: Record<string, (u: number, v: number) => number> = {
  radial: fromMiddle,
  diamond: (u, v) => 2 * (Math.abs(u - 0.5) + Math.abs(v - 0.5)),
  spiral: (u, v) => ((Math.atan2(v - 0.5, u - 0.5) + Math.PI) / (2 * Math.PI) + fromMiddle(u, v)) % 1,
}

/** The clip vanishes along a gradient, or with `invert` appears along it from the other end. */
export const applyGradientWipe: EffectOf<'gradientWipe'> = (
  image,
  { transition, softness, gradientType, angle, invert },
) => {
  const cos = Math.cos(radians(angle))
  const sin = Math.sin(radians(angle))
  const linear = (u: number, v: number) => {
    const start = Math.min(cos, 0) + Math.min(sin, 0)
    return (u * cos + v * sin - start) / (Math.abs(cos) + Math.abs(sin))
  }
  const gradient = GRADIENTS[gradientType] ?? linear
  const soft = Math.max(0.001, softness / 100)
  const front = (transition / 100) * (1 + 2 * soft) - soft
  return keepByPlace(image, (x, y) => {
    const place = clamp01(gradient((x + 0.5) / image.width, (y + 0.5) / image.height))
    const passed = clamp01(((invert ? 1 - place : place) - front + soft) / (2 * soft))
    return invert ? 1 - passed : passed
  })
}
