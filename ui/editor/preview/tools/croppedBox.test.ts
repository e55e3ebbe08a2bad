/*
 * Checks the arithmetic of boxes without a laid-out page. The matrices are plain objects with just
 * the members that the tested functions use: translate records or returns its arguments, and
 * toFloat64Array hands over numbers parsed from a CSS transform.
 */
import { expect, test } from 'vitest'
import { matrixOfText } from '@/common/layout'
import { buildShapeSvg } from '@/ui/render/shapes'
import { croppedBox, type DrawnBox, isInBox, isSeenAt } from './boxes'

test('a cropped picture has a smaller box, whose middle is that of what is left', () => {
  const moves: number[][] = []
  // push returns the new length, which is never 0 here, so the expression gives 'moved'.
  const matrix = { translate: (...way: number[]) => moves.push(way) && 'moved' } as unknown as DOMMatrix
  const props = { cropLeft: 50, cropTop: 10, cropBottom: 40 }
  const whole = { width: 400, height: 200, matrix }
  expect(croppedBox(whole, { type: 'video', props })).toMatchObject({ width: 200, height: 100 })
  // From the middle, 0 to 200 is left across and −80 to 20 down, which makes the middles 100 and
  // −30.
  expect(moves[0]!.map(Math.round)).toEqual([100, -30])
  // Crop props on a text change nothing: the very same object comes back.
  expect(croppedBox(whole, { type: 'text', props })).toBe(whole)
})

test('a picture that has a half of the frame is found in that half alone', () => {
  const matrix = { translate: (...way: number[]) => way } as unknown as DOMMatrix
  const right = { splitLayout: 'split-right', cropX: 50, cropY: 0, cropW: 50, cropH: 100 }
  const halfOf = (width: number, height: number) =>
    croppedBox({ width, height, frame: { width: 400, height: 200 }, matrix }, { type: 'video', props: right })
  expect(halfOf(400, 200)).toMatchObject({ width: 200, height: 200, matrix: [100, 0] })
  // The narrow picture reaches from −50 to 50 in the frame and the right half starts at 0, so 0 to
  // 50 is left, with its middle at 25.
  expect(halfOf(100, 200)).toMatchObject({ width: 50, height: 200, matrix: [25, 0] })
})

test('the box of a shape with copies beside it ends where they do', () => {
  const matrix = { translate: (...way: number[]) => way } as unknown as DOMMatrix
  const shape = { shapeType: 'rectangle', width: 100, height: 40 }
  const transform = { posX: 50, posY: 0 }
  const moment = { time: 0, frame: { width: 1920, height: 1080 }, at: (_: string, value: number) => value }
  const { content: _, ...box } = buildShapeSvg('s', { shape, repeater: { copies: 5, transform } }, moment)
  expect(box).toMatchObject({ width: 500, height: 40 })
  const seen = croppedBox({ ...box, matrix }, { type: 'shape', props: {} })
  // Five copies, each 50 further, reach from −50 to 250. The box of 500 is even around the first
  // one, while the part that is filled is 300 wide with its middle at 100.
  expect(seen).toMatchObject({ width: 300, height: 40, matrix: [100, 0] })
})

test('a picture is taken where its part of the frame shows it, not where it goes on behind another one', () => {
  const canvas = { width: 1920, height: 1080 }
  const numbers = matrixOfText('translate(480px, 540px)', canvas)!
  const matrix = { a: 1, b: 0, c: 0, d: 1, toFloat64Array: () => new Float64Array(numbers) }
  const box = { ...canvas, matrix } as unknown as DrawnBox
  const props = { clipRect: { x: 0, y: 0, w: 50, h: 100 } }
  // The box spans −480 to 1440 and holds both points, but the clip's part ends at 960. The margin
  // of 10 widens the box alone, not that part.
  const taken = [900, 1000].map((x) => isSeenAt({ x, y: 540 }, { props }, box, canvas, 10))
  expect(taken).toEqual([true, false])
})

test('a shape in depth is found where it is seen', () => {
  const numbers = matrixOfText('perspective(800px) translate3d(100px, 0px, 400px)', {
    width: 1920,
    height: 1080,
  })!
  // The four plain numbers only serve to scale the margin, which is 0 here; the depth is in the
  // array. 800 / (800 − 400) doubles the box to 100 to 300 across, and y 90 is inside only because
  // of that.
  const matrix = { a: 1, b: 0, c: 0, d: 1, toFloat64Array: () => new Float64Array(numbers) }
  const box = { width: 100, height: 100, matrix } as unknown as DrawnBox
  // Half as far away it is seen twice as large, and twice as far from the middle.
  expect([95, 105, 200, 295, 305].map((x) => isInBox(box, { x, y: 90 }))).toEqual([
    false,
    true,
    true,
    true,
    false,
  ])
})
