/*
 * Paints a small picture in memory, hides its middle from a Ground and lets heal close the gap.
 * The surroundings of the hole are black on the left and grey elsewhere, while green dots lie
 * further out, so any green in the gap was copied from there.
 */
import { expect, test } from 'vitest'
import type { Homography } from '@/common/geometry'
import { Ground } from './ground'
import { heal } from './heal'

const SIDE = 200
const HOLE = { from: 85, to: 115 }
const AS_IT_IS: Homography = [1, 0, 0, 0, 1, 0, 0, 0, 1]

test('no piece of something else is put where a thing stood between two others', () => {
  const data = new Uint8Array(3 * SIDE * SIDE)
  // The 12 pixels around the hole are free of dots, so green can't spread in from the rim that
  // heal reads, which is 5 pixels wide.
  const isNear = (at: number) => at > HOLE.from - 12 && at < HOLE.to + 12
  for (let y = 0; y < SIDE; y++)
    for (let x = 0; x < SIDE; x++) {
      const isDotted = x % 12 < 3 && y % 12 < 3 && !(isNear(x) && isNear(y))
      const isDark = isNear(x) && isNear(y) && x < HOLE.from
      data.set(isDotted ? [0, 255, 0] : isDark ? [0, 0, 0] : [140, 140, 140], 3 * (y * SIDE + x))
    }
  const ground = new Ground({ left: 0, top: 0, right: SIDE, bottom: SIDE })
  const { from, to } = HOLE
  const hole = [
    { x: from, y: from },
    { x: to, y: from },
    { x: to, y: to },
    { x: from, y: to },
  ]
  ground.take({ data, width: SIDE, height: SIDE }, { move: AS_IT_IS, hole, away: 0, margin: 1 })
  heal(ground)
  let greenest = 0
  for (let y = from; y < to; y++)
    for (let x = from; x < to; x++) {
      const at = 3 * (y * SIDE + x)
      // Green minus red is 0 for black and grey and 255 for a dot.
      greenest = Math.max(greenest, ground.colours[at + 1]! - ground.colours[at]!)
    }
  expect(greenest).toBeLessThan(20)
})
