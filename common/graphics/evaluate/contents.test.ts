/*
 * Checks the evaluation of shape contents by its draws: their order, the length of their paths,
 * their matrices and their paints. The helpers build contents from shape items with few settings
 * and evaluate them at time 0. Lengths are measured in the space of the paint, before the draw's
 * matrix, so a group's scale shows only in paints outside it.
 */
import { describe, expect, test } from 'vitest'
import { makePropertyGroup } from '../model/tree'
import type { GraphicGroup, GraphicValue } from '../model/types'
import { pathLength } from '../path/segments'
import { makeShapeItem, type ShapeItemKind } from '../shapes'
import { evaluateShapeContents, paintToCssRgba } from '.'

const item = (kind: ShapeItemKind, params: Record<string, GraphicValue> = {}, items: GraphicGroup[] = []) =>
  makeShapeItem(kind, { params, items })
const draws = (...items: GraphicGroup[]) => evaluateShapeContents(makePropertyGroup('contents', '', items), 0)
/** Type and whole length of each draw's paths; a rectangle of 100 px has 400. */
const shown = (...items: GraphicGroup[]) =>
  draws(...items).map(
    ({ paint, paths }) => `${paint.type} ${paths.map((path) => Math.round(pathLength(path))).join('+')}`,
  )

const rect = () => item('rect')
const half = () => item('trim', { end: 50 })

describe('what paints draw', () => {
  // Expected draws run from the bottom up, so the first paint of a list comes last. In the scaled
  // group the fill keeps 400, as its matrix holds the scale, while the stroke outside sees the
  // path at 800. The ellipse adds 314, which is 100 times pi, and a paint without paths leaves
  // nothing after its type.
  test.each<[what: string, items: GraphicGroup[], expected: string[]]>([
    ['the first paint lies on top', [rect(), item('fill'), item('stroke')], ['stroke 400', 'fill 400']],
    ['an operator reaches the paint before it', [rect(), item('stroke'), half()], ['stroke 200']],
    [
      'an operator leaves what comes after it',
      [rect(), half(), item('ellipse'), item('fill')],
      ['fill 200+314'],
    ],
    ['a paint before any shape draws nothing', [item('fill'), rect()], ['fill ']],
    [
      'a group is filled inside and outlined outside',
      [item('group', { 'transform/scale': [200, 200] }, [rect(), item('fill')]), item('stroke')],
      ['stroke 800', 'fill 400'],
    ],
    [
      'an operator outside reaches into the group',
      [item('group', { 'transform/scale': [200, 200] }, [rect(), item('fill')]), half()],
      ['fill 200'],
    ],
    ['no copies, nothing to see', [rect(), item('fill'), item('repeater', { copies: 0 })], []],
  ])('%s', (_, items, expected) => {
    expect(shown(...items)).toEqual(expected)
  })

  test('a disabled item does nothing', () => {
    // The trim is switched off through its own leaf, so the rectangle keeps its full 400 instead
    // of 200.
    const off = half()
    const children = off.children.map((leaf) =>
      leaf.matchName === '_enabled' ? { ...leaf, value: 0 } : leaf,
    )
    expect(shown(rect(), { ...off, children } as GraphicGroup, item('fill'))).toEqual(['fill 400'])
  })
})

test('merged shapes are one draw with a tree of its paths', () => {
  // The parts are indexes into the draw's paths: both rectangles stay separate paths, and the tree
  // says how to combine them.
  const [draw, ...more] = draws(rect(), rect(), item('merge', { mode: 'subtract' }), item('fill'))
  expect([draw!.merge, draw!.paths.length, more]).toEqual([{ mode: 'subtract', parts: [0, 1] }, 2, []])
})

describe('a repeater', () => {
  test('moves and scales each copy on from the one before, and fades the last part of one', () => {
    // 2.5 copies make three draws, the last at half opacity. Each step halves the scale again, 1,
    // 0.5, 0.25, and the first copy lies on top, so it is listed last.
    const repeater = item('repeater', { copies: 2.5, 'transform/scale': [50, 50] })
    const copies = draws(rect(), item('fill'), repeater)
    expect(copies.map(({ matrix, opacity }) => [matrix[2], matrix[0], opacity])).toEqual([
      [200, 0.25, 0.5],
      [100, 0.5, 1],
      [0, 1, 1],
    ])
  })

  test('inside others makes no more copies than a picture can show', () => {
    // Six repeaters stand inside each other. The innermost uses 10,000 of the room, the next has
    // room for one copy of those 10,000 draws, and the others find none left.
    const nested = (depth: number): GraphicGroup[] => [
      ...(depth ? [item('group', {}, nested(depth - 1))] : [rect(), item('fill')]),
      item('repeater', { copies: 10_000 }),
    ]
    expect(draws(...nested(5)).length).toBeLessThanOrEqual(20_000)
    // 100 times 100 stays below the limit, so nothing may be cut off here.
    const grid = item('group', {}, [rect(), item('fill'), item('repeater', { copies: 100 })])
    expect(draws(grid, item('repeater', { copies: 100 }))).toHaveLength(10_000)
  })

  test('gives an operator after it each copy by itself', () => {
    const repeated = [rect(), item('fill'), item('repeater', { copies: 2 })]
    // Both copies together are 800 long and the trim keeps the first 400: the first copy stays
    // whole and the second is empty. With paths shared between copies, both would look alike.
    const oneLine = item('trim', { end: 50, mode: 'individually' })
    expect(shown(...repeated, oneLine)).toEqual(['fill ', 'fill 400'])
  })
})

test('a gradient of one colour is that colour', () => {
  // The opacity of the only stop counts within that of the paint: 50 % of 80 % is 40.
  const stops = JSON.stringify([{ offset: 0, color: '#ff8000', opacity: 50 }])
  const [draw] = draws(rect(), item('gfill', { opacity: 80, stops }))
  expect(draw!.paint).toMatchObject({ color: '#ff8000', opacity: 40 })
  expect(draw!.paint).not.toHaveProperty('gradient')
  expect(paintToCssRgba({ color: '#ff8000', opacity: 150 })).toBe('rgba(255,128,0,1)')
})
