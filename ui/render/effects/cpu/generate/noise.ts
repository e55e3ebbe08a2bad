import { clamp01 } from '@/common/basics'
import { seedNoisePermutation, simplexNoise2D } from '@/common/noise'
import { smoothstep } from '../../pixels'
import type { Plane } from '../../planes'
import type { EffectIn } from '../../types'

/** How the octaves of noise, each -1 to 1, make one value of 0 to 1. */
interface Recipe {
  add(sum: number, noise: number, weight: number): number
  finish(sum: number, weights: number): number
}

const weighed = (sum: number, noise: number, weight: number) => sum + noise * weight
const creased = (sum: number, noise: number, weight: number) => sum + Math.abs(noise) * weight

const CLOUDS: Recipe = { add: weighed, finish: (sum, weights) => (sum / weights + 1) / 2 }
const RECIPES: Record<string, Recipe> = {
  soft: { add: weighed, finish: (sum, weights) => ((sum / weights + 1) / 2) ** 2 },
  turbulent: { add: creased, finish: (sum, weights) => sum / weights },
  turbulentSmooth: { add: creased, finish: (sum, weights) => sum / weights },
  turbulentSharp: { add: creased, finish: (sum, weights) => (sum / weights) ** 2 },
  max: { add: (sum, noise) => Math.max(sum, Math.abs(noise)), finish: (sum) => sum },
  rocky: {
    add: (sum, noise, weight) => sum + (1 - Math.abs(noise)) * weight,
    finish: (sum, weights) => (sum / weights) ** 2,
  },
}

/** How many features far the noise is bent by other noise. */
const BENDS: Record<string, number> = { dynamic: 0.35, dynamicTwist: 1.2 }

interface Field {
  width: number
  height: number
  /** Features of the first octave in a pixel. */
  frequency: number
  rotation: number
  offset: { x: number; y: number }
  octaves: number
  gain: number
  lacunarity: number
  /** Each octave is turned by so much against the one before. */
  twist: number
  evolution: number
  seed: number
  /** Moves the places that noise is read from, in features. */
  bend?: readonly [Plane, Plane]
}

/** Two patterns take turns, which lets the noise flow; each octave does it at its own pace. */
const PACE = 1.3

/** Steps in a feature between which noise is as good as straight. */
const SMOOTH = 16

/** Adds a smooth rule to a plane. It is asked every `step` pixels only, with straight lines between. */
function addSmooth(
  plane: Plane,
  width: number,
  height: number,
  step: number,
  share: number,
  rule: (x: number, y: number) => number,
) {
  if (step === 1) {
    for (let y = 0, p = 0; y < height; y++)
      for (let x = 0; x < width; x++, p++) plane[p]! += rule(x, y) * share
    return
  }
  const columns = Math.ceil(width / step) + 1
  const readRow = (y: number) => Float32Array.from({ length: columns }, (_, k) => rule(k * step, y) * share)
  let below = readRow(0)
  for (let top = 0; top < height; top += step) {
    const above = below
    below = readRow(top + step)
    for (let y = top; y < Math.min(top + step, height); y++) {
      const down = (y - top) / step
      for (let k = 0, x = 0, p = y * width; x < width; k++) {
        const left = above[k]! + (below[k]! - above[k]!) * down
        const right = above[k + 1]! + (below[k + 1]! - above[k + 1]!) * down
        const slope = (right - left) / step
        for (let n = 0; n < step && x < width; n++, x++, p++) plane[p]! += left + slope * n
      }
    }
  }
}

function fillField(field: Field, { add, finish }: Recipe): Plane {
  const { width, height, offset, bend } = field
  const plane = new Float32Array(width * height)
  let weights = 0
  for (let k = 0, weight = 1, f = field.frequency; k < field.octaves; k++) {
    weights += weight
    // Finer than pixels it is but a grey.
    if (f < 1) {
      const phase = field.evolution * (PACE + k * 0.7)
      const here = Math.cos(phase)
      const there = Math.sin(phase)
      const turn = field.rotation + k * field.twist
      const cos = Math.cos(turn) * f
      const sin = Math.sin(turn) * f
      const bending = f / field.frequency
      const octave = new Float32Array(plane.length)
      const noise = (x: number, y: number) => {
        const dx = x + offset.x - width / 2
        const dy = y + offset.y - height / 2
        const p = y * width + x
        const u = dx * cos - dy * sin + (bend ? bend[0][p]! * bending : 0)
        const v = dx * sin + dy * cos + (bend ? bend[1][p]! * bending : 0)
        return simplexNoise2D(u, v)
      }
      const step = bend ? 1 : Math.max(1, Math.floor(1 / (f * SMOOTH)))
      seedNoisePermutation(field.seed + k)
      addSmooth(octave, width, height, step, here, noise)
      if (there !== 0) {
        seedNoisePermutation(field.seed + k + 5000)
        addSmooth(octave, width, height, step, there, noise)
      }
      for (let p = 0; p < plane.length; p++) plane[p] = add(plane[p]!, octave[p]!, weight)
    }
    weight *= field.gain
    f *= field.lacunarity
  }
  for (let p = 0; p < plane.length; p++) plane[p] = finish(plane[p]!, weights || 1)
  return plane
}

const OVERFLOWS: Record<string, (value: number) => number> = {
  clip: clamp01,
  softClamp: (value) => smoothstep(0, 1, value),
  wrapBack: (value) => value - Math.floor(value),
}

/** A channel's code with a noise of 0 to 255. */
const BLENDS: Record<string, (code: number, noise: number) => number> = {
  screen: (code, noise) => code + (noise * (255 - code)) / 255,
  multiply: (code, noise) => (code * noise) / 255,
  add: (code, noise) => code + noise,
}

/** Clouds, smoke and stone; a larger scale gives finer ones. */
export const applyFractalNoise: EffectIn<'fractalNoise'> = (image, params, frame) => {
  const { width, height, data } = image
  const radians = Math.PI / 180
  const field: Field = {
    width,
    height,
    frequency: (Math.max(params.scale, 0.1) * 5e-5) / frame.scale,
    rotation: params.rotation * radians,
    offset: params.offset,
    octaves: Math.max(1, params.complexity),
    gain: params.subInfluence / 100,
    lacunarity: params.subScaling / 100,
    // Without a turn of its own each octave would repeat the slant of the one before.
    twist: (params.subRotation + 37) * radians,
    evolution: params.evolution,
    seed: params.randomSeed,
  }
  const reach = BENDS[params.fractalType]
  if (reach) {
    const bent: Recipe = { add: weighed, finish: (sum) => reach * sum }
    const bendBy = (seed: number) => fillField({ ...field, octaves: 2, seed: field.seed + seed }, bent)
    field.bend = [bendBy(100), bendBy(200)]
  }
  const noise = fillField(field, RECIPES[params.fractalType] ?? CLOUDS)
  const contain = OVERFLOWS[params.overflow] ?? clamp01
  const blend = BLENDS[params.blendingMode]
  for (let p = 0, i = 0; p < noise.length; p++, i += 4) {
    const toned = ((noise[p]! - 0.5) * params.contrast) / 50 + 0.5 + (params.brightness - 50) / 100
    const level = contain(toned)
    const light = (params.invert ? 1 - level : level) * 255
    for (let c = i; c < i + 3; c++) data[c] = blend ? blend(data[c]!, light) : light
    if (!blend) data[i + 3] = 255
  }
  return image
}
