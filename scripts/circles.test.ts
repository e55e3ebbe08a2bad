/*
 * Checks the circle search on one small graph.
 */
import { expect, test } from 'vitest'
import { circlesIn } from './circles.mjs'

test('each circle is found once, by its shortest way, and nothing that only leads to or from one', () => {
  // Each letter is one way: 'abx' leads to a, b and x, and z leads nowhere.
  const ways = { start: 'abx', a: 'b', b: 'cd', c: 'a', d: 'ae', e: 'd', x: 'y', y: 'xz', z: '' }
  const found = circlesIn(new Map(Object.entries(ways).map(([one, next]) => [one, new Set(next)])))
  expect(found).toEqual([
    ['a', 'b', 'c'],
    ['d', 'e'],
    ['x', 'y'],
  ])
})
