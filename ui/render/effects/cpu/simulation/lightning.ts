/*
 * Draws a forked bolt into the given picture. Main path and branches are first gathered in two
 * maps, core and glow, that keep the strongest value at a pixel, so crossing strokes do not add
 * up; the maps are then laid on the picture as light. One generator, seeded by the params and the
 * time, feeds all of it in turn, so another order of random calls gives another bolt.
 */
import { clamp01 } from '@/common/basics'
import { seededRandom } from '@/common/random'
import { hexToRgb } from '../../colours'
import { addGlow, eachPixelAlong } from '../../marks'
import type { EffectIn } from '../../types'

type Spot = readonly [x: number, y: number]

/**
 * At 60 frames a second the seed moves on by about 5 a frame, so neighbouring frames get different
 * bolts.
 */
const BOLTS_PER_SECOND = 311.7

/** A way in jags that are widest in its middle. */
function jagged(from: Spot, to: Spot, segments: number, amplitude: number, random: () => number): Spot[] {
  const wayX = to[0] - from[0]
  const wayY = to[1] - from[1]
  // Two ends in the same place would otherwise divide by 0.
  const length = Math.hypot(wayX, wayY) || 1
  return Array.from({ length: segments + 1 }, (_, k) => {
    const at = k / segments
    // The last factor is 0 at both ends, so the path meets its two points exactly; 4 segments give
    // 0, 0.5, 1, 0.5, 0.
    const push = (random() - 0.5) * 2 * amplitude * (1 - Math.abs(at - 0.5) * 2)
    return [from[0] + wayX * at - (wayY / length) * push, from[1] + wayY * at + (wayX / length) * push]
  })
}

/** A bolt that strikes anew with every frame. */
export const applyLightning: EffectIn<'lightning'> = (image, params, { time }) => {
  const { width, height, data } = image
  const { amplitude, thickness, decay, glowRadius } = params
  const segments = Math.max(1, Math.round(params.segments))
  const random = seededRandom(params.seed * 7919 + Math.round(time * BOLTS_PER_SECOND))
  const start: Spot = [(params.startX / 100) * width, (params.startY / 100) * height]
  const end: Spot = [(params.endX / 100) * width, (params.endY / 100) * height]
  const core = new Float32Array(width * height)
  const glow = new Float32Array(width * height)

  const draw = (path: Spot[], radius: number, glowReach: number, strength: number) => {
    for (let k = 1; k < path.length; k++) {
      const fade = strength * Math.exp((-k / path.length) * (decay / 100) * 3)
      eachPixelAlong(image, path[k - 1]!, path[k]!, radius + glowReach + 0.5, (p, away) => {
        // A stroke thinner than a pixel is dimmed: radius 0.25 gives half the strength.
        core[p] = Math.max(core[p]!, clamp01(radius + 0.5 - away) * Math.min(1, radius * 2) * fade)
        const near = glowReach > 0 ? clamp01(1 - away / (radius + glowReach)) : 0
        glow[p] = Math.max(glow[p]!, near * near * fade)
      })
    }
  }

  const main = jagged(start, end, segments, amplitude, random)
  draw(main, thickness / 2, glowRadius, 1)
  const whole = Math.hypot(end[0] - start[0], end[1] - start[1])
  const heading = Math.atan2(end[1] - start[1], end[0] - start[0])
  const spacing = Math.max(1, Math.floor(segments / (params.branches + 1)))
  for (let branch = 1; branch <= params.branches; branch++) {
    // With 10 segments and 3 branches the forks are at 2, 4 and 6. Stopping before the last point
    // keeps the share below above 0.
    const fork = Math.min(spacing * branch, main.length - 2)
    const share = (0.3 + random() * 0.4) * (1 - fork / segments)
    // Up to 72 degrees to either side of the main way.
    const angle = heading + (random() - 0.5) * Math.PI * 0.8
    const from = main[fork]!
    const to: Spot = [from[0] + Math.cos(angle) * whole * share, from[1] + Math.sin(angle) * whole * share]
    const path = jagged(from, to, Math.max(3, Math.round(segments * share)), amplitude * 0.4, random)
    draw(path, thickness / 4, glowRadius / 2, 0.7)
  }

  const [coreColour, glowColour] = [hexToRgb(params.color), hexToRgb(params.glowColor)]
  for (let p = 0; p < core.length; p++) {
    if (glow[p]! > 0) addGlow(data, p * 4, glowColour, glow[p]!)
    if (core[p]! > 0) addGlow(data, p * 4, coreColour, core[p]!)
  }
  return image
}
