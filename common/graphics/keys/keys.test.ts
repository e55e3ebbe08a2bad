/*
 * Checks what a property is worth between its keys, where roving keys come to lie, and how a keyed
 * speed adds up. The helpers take times in seconds and turn them into ticks, build a property from
 * the keys and read it through the same functions that other code calls. Expected numbers are
 * worked out by hand from the shape of the curve.
 */
import { describe, expect, test } from 'vitest'
import { makeProperty } from '../model/tree'
import type { GraphicKey, GraphicValue } from '../model/types'
import { SECOND } from '../testing'
import { easyEaseKey, makeKey } from './key'
import { resolvedKeys, rovingKeySpans } from './roving'
import { movingValueAt } from './speed'
import { propertyValueAt, steppedValueAt } from './value'

/**
 * The id comes from the second, so two keys at one time share it; reading a value goes by order,
 * not by id.
 */
const key = (seconds: number, v: GraphicValue, more: Partial<GraphicKey> = {}): GraphicKey => ({
  ...makeKey(seconds * SECOND, v, `k${seconds}`),
  ...more,
})
const leaf = (...keys: GraphicKey[]) => ({ ...makeProperty('p', 'P', keys[0]!.v), keys })
const at = (keys: GraphicKey[], seconds: number) => propertyValueAt(leaf(...keys), seconds * SECOND)

const path = (...vertices: [number, number][]) => {
  const none = vertices.map(() => [0, 0] as const)
  return { vertices, inTangents: none, outTangents: none, closed: true }
}

describe('the value between keys', () => {
  // Soft on both sides, progress follows 3p² - 2p³: at a quarter of the time that is 0.1875 -
  // 0.03125 = 0.15625, hence 15.63 of 100.
  const eased = [easyEaseKey(key(0, 0), 'both'), easyEaseKey(key(1, 100), 'both')]

  test.each<[what: string, keys: GraphicKey[], seconds: number, value: number]>([
    ['linear', [key(0, 0), key(1, 100)], 0.25, 25],
    ['before the first key', [key(1, 5), key(2, 9)], 0, 5],
    ['after the last key', [key(1, 5), key(2, 9)], 3, 9],
    ['eased on both sides', eased, 0.25, 15.63],
    ['linear out, eased in', [key(0, 0), easyEaseKey(key(1, 100), 'in')], 0.5, 62.5],
    ['held until just before the next', [key(0, 3, { outInterp: 'hold' }), key(1, 8)], 0.999, 3],
    ['at the next key of a held one', [key(0, 3, { outInterp: 'hold' }), key(1, 8)], 1, 8],
    ['a jump between two keys at one time', [key(0, 0), key(1, 10), key(1, 50), key(2, 60)], 1, 50],
  ])('%s', (_, keys, seconds, value) => {
    expect(at(keys, seconds)).toBeCloseTo(value, 1)
  })

  test('a path turns into one with as many points, and jumps to any other', () => {
    const square = path([0, 0], [10, 0], [10, 10])
    const wider = path([0, 0], [20, 0], [20, 10])
    expect(at([key(0, square), key(1, wider)], 0.5)).toMatchObject({
      vertices: [
        [0, 0],
        [15, 0],
        [15, 10],
      ],
    })
    // The number of points differs, so the first path itself comes back, not a copy.
    expect(at([key(0, square), key(1, path([0, 0]))], 0.5)).toBe(square)
  })

  test('colours blend, words jump, and both paths and colours ease', () => {
    expect(at([key(0, '#ff0000'), key(1, '#0000ff')], 0.5)).toBe('#800080')
    expect(at([key(0, 'Anna'), key(1, 'Änne')], 0.9)).toBe('Anna')
    const gently = (from: GraphicKey['v'], to: GraphicKey['v']) => [
      easyEaseKey(key(0, from), 'both'),
      easyEaseKey(key(1, to), 'both'),
    ]
    // c8 is 200, and 200 × 0.15625 = 31.25 rounds to 31, which is 1f.
    expect(at(gently('#000000', '#c8c8c8'), 0.25)).toBe('#1f1f1f')
    expect(at(gently(path([0, 0]), path([100, 0])), 0.25)).toMatchObject({
      vertices: [[expect.closeTo(15.63, 1), 0]],
    })
  })

  test('a point with bent keys leaves the straight line', () => {
    const spatial = { inTangent: [0, -40], outTangent: [0, -40] }
    // Halfway, both inner points of the curve weigh 3/8, so y is 2 × 0.375 × -40 = -30, while x
    // stays at 50.
    expect(at([key(0, [0, 0], { spatial }), key(1, [100, 0], { spatial })], 0.5)).toEqual([50, -30])
  })

  test('a stepped value never lies between two keys', () => {
    expect(steppedValueAt(leaf(key(0, 0), key(1, 1)), 0.9 * SECOND)).toBe(0)
  })
})

describe('roving keys', () => {
  const times = (keys: GraphicKey[]) => resolvedKeys(leaf(...keys)).map(({ t }) => t / SECOND)

  test('lie where the way up to them says', () => {
    // The way is 30 up to the roving key and 10 after it, so the key lies at 30/40 of four
    // seconds.
    expect(times([key(0, 0), key(1, 30, { roving: true }), key(4, 40)])).toEqual([0, 3, 4])
    // Without any change there is no way to measure, and the keys are spread evenly.
    expect(times([key(0, 5), key(1, 5, { roving: true }), key(4, 5)])).toEqual([0, 2, 4])
  })

  test('stay where they are at the ends and beside a held key', () => {
    const held = key(0, 0, { outInterp: 'hold' })
    expect(times([held, key(1, 30, { roving: true }), key(4, 40)])).toEqual([0, 1, 4])
    // The first key has no fixed neighbour before it, so its flag counts for nothing.
    expect(rovingKeySpans(leaf(key(0, 0, { roving: true }), key(1, 1)))).toEqual(new Map())
  })
})

test('what wiggles at a keyed speed goes on from where it is', () => {
  const speed = {
    ...leaf(key(0, 4), key(10, 4, { outInterp: 'hold' }), key(20, 1)),
    matchName: 'wigglesPerSecond',
  }
  // Seconds times the mean speed give the way covered: 4 a second up to second 20 makes 80, then 1
  // a second makes 90 at second 30. Taking the current speed instead would give 30 there.
  const wayAt = (seconds: number) => seconds * (movingValueAt(speed, seconds * SECOND) as number)
  expect([5, 20, 20.01, 30].map(wayAt)).toEqual([20, 80, 80.01, 90].map((way) => expect.closeTo(way, 3)))
})
