import { describe, expect, test } from 'vitest'
import { edgeCover, type PlacementBox, parseTransformText, rotatedBoxBounds } from '.'

const frame = { x0: 0, y0: 0, x1: 1920, y1: 1080 }
const box = (change: Partial<PlacementBox> = {}): PlacementBox => ({
  cx: 960,
  cy: 540,
  w: 1920,
  h: 1080,
  rot: 0,
  ...change,
})

describe('a picture that is moved for a moment keeps the edges covered that it covered', () => {
  test.each([
    ['moved aside it comes back', box({ cx: 960 + 768 }), box(), { scale: 1, dx: -768, dy: 0 }],
    ['made smaller it grows', box({ w: 960, h: 540 }), box(), { scale: 2, dx: 0, dy: 0 }],
    ['at rest nothing changes', box(), box(), null],
    ['larger than the frame it may move', box({ cx: 1000, w: 2400, h: 1350 }), box(), null],
    [
      'a small picture away from the edges is free',
      box({ cx: 900, w: 300, h: 200 }),
      box({ w: 300, h: 200 }),
      null,
    ],
  ])('%s', (_, moved, rest, cover) => {
    expect(edgeCover(moved, rest, frame)).toEqual(cover)
  })

  test('turned it grows until all corners are covered', () => {
    const moved = box({ rot: 10 })
    const { scale } = edgeCover(moved, box(), frame)!
    const needed = Math.cos(Math.PI / 18) + (1920 / 1080) * Math.sin(Math.PI / 18)
    expect(scale).toBeCloseTo(needed, 6)
  })
})

test('the rectangle around a turned picture', () => {
  const bounds = rotatedBoxBounds(box({ rot: 90 }))
  expect(bounds.x1 - bounds.x0).toBeCloseTo(1080)
})

test('a style’s transform as numbers', () => {
  expect(
    parseTransformText('translate(3%, -2%) scale(0.5) rotate(4deg) scale(2, 3) translateX(1px)'),
  ).toEqual({
    scale: 1,
    tx: 4,
    ty: -2,
    rot: 4,
    rotY: 0,
  })
  expect(parseTransformText('perspective(1000px) rotateY(40deg) scale(x)')).toMatchObject({
    rotY: 40,
    scale: 1,
  })
})
