/*
 * Checks how a part of the frame behaves when its clip is moved, and how the box around a clip
 * shrinks to the part of the frame that shows it.
 */
import { expect, test } from 'vitest'
import { type ClipRect, freePartOf, movedPart } from '@/common/frame'
import { matrixOfText } from '@/common/layout'
import type { DrawnBox } from './boxes'
import { boxInPart } from './partOfFrame'

const canvas = { width: 1920, height: 1080 }

test.each<[string, ClipRect, ClipRect | null]>([
  ['a picture in the picture', { x: 60, y: 60, w: 30, h: 30, r: 2 }, { x: 35, y: 35, w: 15, h: 15, r: 1 }],
  ['a half of the frame', { x: 0, y: 0, w: 50, h: 100 }, null],
])('%s goes along with its clip only where it stands free', (_, clipRect, moved) => {
  const part = freePartOf({ clipRect })
  // The left edge at 60 % is 1152 px; 0.5 × 1152 + 96 = 672 px, which is 35 % of 1920.
  const halfAsLarge = { a: 0.5, d: 0.5, e: 96, f: 54 }
  expect(part && movedPart(part, halfAsLarge, canvas)).toEqual(moved)
})

test('the frame around a clip is where its part of the frame shows it', () => {
  const ways: number[][] = []
  const numbers = matrixOfText('translate(480px, 540px)', canvas)!
  const matrix = {
    a: 1,
    b: 0,
    c: 0,
    d: 1,
    is2D: true,
    toFloat64Array: () => new Float64Array(numbers),
    transformPoint: ({ x, y }: DOMPoint) => ({ x: x + 480, y: y + 540, w: 1 }),
    // Notes the way and returns a count, not a matrix, so the test looks at the noted ways.
    translate: (...way: number[]) => ways.push(way),
  }
  // The box reaches from -480 to 1440 and its part from 0 to 480. What is left has its middle at
  // 240, which is 240 to the left of the box's own middle at 480.
  const box = { ...canvas, matrix } as unknown as DrawnBox
  const left = boxInPart(box, { clipRect: { x: 0, y: 0, w: 25, h: 100 } }, canvas)
  expect(left).toMatchObject({ width: 480, height: 1080 })
  expect(ways).toEqual([[-240, 0]])
})
