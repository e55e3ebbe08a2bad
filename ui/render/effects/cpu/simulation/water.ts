import { clamp01 } from '@/common/basics'
import { seedNoisePermutation, simplexNoise2D } from '@/common/noise'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { addLight, eachPixelAround } from '../../marks'
import type { EffectIn } from '../../types'
import { warp } from '../distort/warp'

/** The net of light at the bottom of a pool. */
export const applyCaustics: EffectIn<'caustics'> = (image, { speed, scale, intensity, color }, frame) => {
  const { width, height, data } = image
  const light = hexToRgb(color).map((code) => (code * intensity) / 50)
  const flow = speed.sum(0, frame.time) * 0.25
  const step = 1 / (Math.max(scale, 1) * 3 * frame.scale)
  seedNoisePermutation(0)
  // Bright lines run where the noise is 0. Two nets drift through each other and shine where they meet.
  const net = (x: number, y: number) => {
    const line = 1 - Math.abs(simplexNoise2D(x, y))
    return line * line * line * line * line * line
  }
  const sway = Float32Array.from({ length: width }, (_, x) => 0.25 * Math.sin(2.1 * x * step - flow * 1.7))
  for (let y = 0, i = 0; y < height; y++) {
    const bend = 0.25 * Math.sin(2.3 * y * step + flow * 2)
    for (let x = 0; x < width; x++, i += 4) {
      const u = x * step + bend
      const v = y * step + sway[x]!
      const first = net(u + flow, v + 0.6 * flow)
      const second = net(1.3 * v - flow + 31.7, 1.3 * u + 0.4 * flow)
      addLight(data, i, light, 0.25 * (first + second) + first * second)
    }
  }
  return image
}

export const applyFoam: EffectIn<'foam'> = (image, params, { time }) => {
  const { width, height, data } = image
  const bubbleSize = Math.max(params.bubbleSize, 1)
  const light = hexToRgb(params.color)
  const flow = params.speed.sum(0, time)
  const drift = flow * (1 - params.viscosity.mean(0, time) / 100)
  const popping = params.popRate.at(time) > 0
  const popped = flow * (1 + (3 * params.popRate.mean(0, time)) / 100)
  const cell = bubbleSize * (1 + params.bubbleSizeVariation / 100)
  const columns = Math.ceil(width / cell) + 2
  const rows = Math.ceil(height / cell) + 2
  const bubbles = new Float32Array(columns * rows * 3)
  for (let row = 0, k = 0; row < rows; row++) {
    // Each row by itself: a smaller copy of the picture may have room for one more bubble.
    const random = seededRandom(row)
    for (let column = 0; column < columns; column++, k += 3) {
      const phase = random() * 2 * Math.PI
      bubbles[k] = (column - 1 + random()) * cell + Math.sin(phase + 0.7 * drift) * cell * 0.3
      bubbles[k + 1] = (row - 1 + random()) * cell + Math.cos(phase + 0.5 * drift) * cell * 0.2
      bubbles[k + 2] = popping ? Math.max(0, Math.sin(phase * 7 + popped)) : 1
    }
  }
  const furthest = ((bubbleSize * params.coverage) / 100) * 1.5
  const skin = 0.08 * bubbleSize
  for (let y = 0, i = 0; y < height; y++)
    for (let x = 0; x < width; x++, i += 4) {
      let first = Number.POSITIVE_INFINITY
      let second = first
      let life = 0
      const column = Math.floor(x / cell)
      const row = Math.floor(y / cell)
      for (let k = row; k < row + 3; k++)
        for (let n = (k * columns + column) * 3; n < (k * columns + column + 3) * 3; n += 3) {
          const dx = bubbles[n]! - x
          const dy = bubbles[n + 1]! - y
          // Young ones are small, and where one has popped nothing cuts its neighbours off.
          const size = Math.min(1, 2 * bubbles[n + 2]!)
          const away = (dx * dx + dy * dy) / (size * size)
          if (away < first) {
            second = first
            first = away
            life = bubbles[n + 2]!
          } else if (away < second) second = away
        }
      first = Math.sqrt(first)
      if (first >= furthest) continue
      // Bubbles share a wall where they touch, and are thickest to look through at their rims.
      const wall = clamp01(1 - (Math.sqrt(second) - first) / skin)
      const rim = (first / furthest) ** 4 * clamp01(furthest - first)
      const strength = ((0.12 + 0.8 * Math.max(wall, rim)) * life * params.opacity) / 100
      for (let c = 0; c < 3; c++) data[i + c]! += light[c]! * strength * (1 - data[i + c]! / 255)
    }
  return image
}

const WHITE = [255, 255, 255]
/** How much light the slopes of a ring catch, or keep away. */
const GLINT = 0.25

/** Rings in which drops bend the picture, each drop in another place than the one before. */
export const applyDrizzle: EffectIn<'drizzle'> = (
  image,
  { drops, rippleSize, displacement, lifespan },
  { time, scale },
) => {
  const { width, height } = image
  const moveX = new Float32Array(width * height)
  const moveY = new Float32Array(width * height)
  const shine = new Float32Array(width * height)
  // Wide rings push wide walls of water before them.
  const wall = Math.max(10 * scale, rippleSize / 4)
  for (let drop = 0; drop < drops; drop++) {
    const start = seededRandom(drop)() * lifespan
    const fallen = Math.floor((time - start) / lifespan)
    const age = (time - start) / lifespan - fallen
    const random = seededRandom(drop + fallen * 7919)
    const x = random() * width
    const y = random() * height
    const radius = age * rippleSize
    eachPixelAround(image, x, y, radius + wall, (p, away) => {
      const near = 1 - Math.abs(away - radius) / wall
      if (near <= 0 || away === 0) return
      const slope = (1 - age) * near * Math.sin(((away - radius) / wall) * Math.PI)
      const toRight = ((p % width) + 0.5 - x) / away
      const down = (Math.floor(p / width) + 0.5 - y) / away
      moveX[p]! += toRight * slope * displacement
      moveY[p]! += down * slope * displacement
      shine[p]! += (toRight + down) * slope * GLINT
    })
  }
  const out = warp(image, (spot) => {
    const p = spot.y * width + spot.x
    spot.x += moveX[p]!
    spot.y += moveY[p]!
  })
  for (let p = 0; p < shine.length; p++)
    if (shine[p] !== 0) addLight(out.data, p * 4, WHITE, (shine[p]! * out.data[p * 4 + 3]!) / 255)
  return out
}

/** Looks at the picture through the surface of calm water. */
export const applyWaveWorld: EffectIn<'wave-world'> = (image, params, { time, scale }) => {
  const flow = params.speed.sum(0, time) / 50
  const reach = (params.height / 100) * 30 * (1 - params.damping / 100) * (params.steepness / 100) * scale
  const across = (params.frequency * 2 * Math.PI) / image.width
  const down = (params.frequency * 2 * Math.PI) / image.height
  const columns = Float32Array.from({ length: image.width }, (_, x) => Math.sin(x * across + flow) * reach)
  const rows = Float32Array.from({ length: image.height }, (_, y) => Math.cos(y * down + 0.7 * flow))
  return warp(image, (spot) => {
    const push = columns[spot.x]! * rows[spot.y]!
    spot.x += push
    spot.y += push * 0.5
  })
}
