/*
 * Checks the curves in `TONE_EFFECTS` from outside: parameters go through the catalogue and
 * `effectParamsAt`, as time 0, and the resulting functions are sampled. One test guards order and
 * end points, the other the size of a change.
 */
import { expect, test } from 'vitest'
import { getEffectDefinition } from './catalogue'
import { TONE_EFFECTS, type ToneEffect } from './tones'
import { effectParamsAt } from './values'

/**
 * All 256 levels of an 8-bit channel, scaled to 0 to 1.
 */
const GREYS = Array.from({ length: 256 }, (_, code) => code / 255)

const curvesOf = (id: ToneEffect, params: Record<string, unknown>) =>
  TONE_EFFECTS[id](effectParamsAt(getEffectDefinition(id)!, { params }, 0) as never)

const wheel = (value: number) => [value, value, value]

test.each<[ToneEffect, Record<string, unknown>]>([
  ...[-100, -50, 50, 100].flatMap((shadows): [ToneEffect, Record<string, unknown>][] =>
    [-100, 0, 100].map((highlights) => ['highlightsShadows', { shadows, highlights, whites: -highlights }]),
  ),
  ...[1, 50, 100].flatMap((width): [ToneEffect, Record<string, unknown>][] =>
    [-100, 100].map((amount) => [
      'shadow-highlight',
      {
        shadowAmount: amount,
        highlightAmount: -amount,
        shadowTonalWidth: width,
        highlightTonalWidth: width,
        midtoneContrast: amount,
      },
    ]),
  ),
  ['liftGammaGain', { lift: wheel(0.5), gamma: wheel(0.1), gain: wheel(0) }],
  ['liftGammaGain', { lift: wheel(-0.5), gamma: wheel(2), gain: wheel(2), shadowWidth: 0.5 }],
  ['colorBalance', { shadowR: 100, midG: -100, highlightB: -100 }],
])('%s %o keeps the order of tones, black dark and white bright', (id, params) => {
  for (const curve of curvesOf(id, params)) {
    const tones = GREYS.map(curve)
    // The first tone is compared with 0, so a negative black fails as well as any later drop.
    expect(tones.findIndex((tone, i) => tone < (tones[i - 1] ?? 0))).toBe(-1)
    // Level 3 is about 0.012, so near-black has to stay dark too, not just pure black.
    expect([tones[0]! < 0.05, tones[3]! < 0.05, tones[255]! > 0.85]).toEqual([true, true, true])
  }
})

test.each<[string, Record<string, number>, dark: number, middle: number, bright: number]>([
  ['lights bring a pale sky back', { highlights: -100 }, 0, -0.08, -0.15],
  ['shadows lift a dark face', { shadows: 100 }, 0.15, 0.08, 0],
  ['white shines', { whites: 100 }, 0, 0.01, 0.06],
])('%s and leave the other end alone', (_, params, ...changes) => {
  const [curve] = curvesOf('highlightsShadows', params)
  // With `highlights` at -100, 0.5 should become about 0.42, and anything between 0.36 and 0.48
  // passes.
  for (const [i, tone] of [0.2, 0.5, 0.8].entries())
    expect(Math.abs(curve(tone) - tone - changes[i]!)).toBeLessThan(0.06)
})
