/*
 * Checks maskCoverageAt at single points of a square that reaches from 0 to 100 both ways. The
 * height is 50 in each row, so only x and the mask settings decide the outcome.
 */
import { expect, test } from 'vitest'
import { polygon } from '../path/vector'
import { maskCoverageAt } from './maskCoverage'
import type { EvaluatedMask } from './masks'

const square = polygon([
  [0, 0],
  [100, 0],
  [100, 100],
  [0, 100],
])
const mask = (more: Partial<EvaluatedMask> = {}): EvaluatedMask => ({
  id: 'm',
  name: 'Maske',
  mode: 'add',
  inverted: false,
  path: square,
  feather: 0,
  opacity: 100,
  expansion: 0,
  ...more,
})

// In the subtract row the first active mask isn't an add, so the whole layer starts as covered;
// the edge has grown to 110, and 105 is cut out: 1 * (1 - 1) = 0.
test.each<[string, EvaluatedMask[], x: number, covered: number]>([
  ['inside', [mask()], 95, 1],
  ['outside', [mask()], 105, 0],
  ['outside, but grown up to there', [mask({ expansion: 10 })], 105, 1],
  ['beyond the grown edge', [mask({ expansion: 10 })], 115, 0],
  ['inside, but shrunk away', [mask({ expansion: -10 })], 95, 0],
  ['inside of what is left', [mask({ expansion: -10 })], 85, 1],
  ['turned around and grown', [mask({ expansion: 10, inverted: true })], 105, 0],
  ['cut out of the whole layer', [mask({ mode: 'subtract', expansion: 10 })], 105, 0],
  ['half let through', [mask({ opacity: 50 })], 50, 0.5],
  ['of two masks, in exactly one', [mask(), mask({ mode: 'difference', expansion: 10 })], 105, 1],
  ['switched off', [mask({ mode: 'none' })], 105, 1],
])('a point %s', (_where, masks, x, covered) => {
  expect(maskCoverageAt(masks, x, 50)).toBe(covered)
})
