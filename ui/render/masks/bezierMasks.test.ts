/*
 * Checks how drawMasks shares out softness between single outlines and a clip's masks as a whole.
 * Masks are built from the default rectangle with feathers at chosen vertices, drawn on one frame
 * size, and reduced to their sharpest and softest values. One number in a result means that the
 * layer has a single softness, two mean that it is split into stretches.
 */
import { expect, test } from 'vitest'
import type { BezierMask } from '@/common/project'
import { defaultRectangleMaskVertices } from '../geometry'
import { drawMasks } from './bezierMasks'

const size = { width: 1280, height: 720 }

const maskOf = (own: readonly (number | undefined)[], more: Partial<BezierMask> = {}): BezierMask => {
  // Past the end of `own` a vertex gets undefined, no feather of its own, which is not the same as
  // a 0.
  const vertices = defaultRectangleMaskVertices().map((vertex, i) => ({ ...vertex, feather: own[i] }))
  return { id: 'm', name: 'Maske', vertices, feather: 40, ...more }
}

/** How soft each mask is from its sharpest to its softest place. */
const softnessesOf = (masks: readonly BezierMask[], time = 0) =>
  drawMasks(masks, size, time)!.layers.map(({ softness }) =>
    typeof softness === 'number' ? [softness] : [softness[0]!.feather, softness.at(-1)!.feather],
  )

/** The same of one of 40 pixels, with these at single points. */
const softnessOf = (...mask: Parameters<typeof maskOf>) => softnessesOf([maskOf(...mask)])[0]

test.each([
  ['all of it as soft as the mask', [], [40]],
  ['a softer point, beside which the rest stays as soft as the mask', [undefined, 80], [40, 80]],
  ['a sharp point, beside which the rest stays as soft as the mask', [undefined, 0], [0, 40]],
  ['points that got a 0 when another one was added', [0, 0, 0, 0], [40]],
  ['points that are all as soft by themselves', [20, 20, 20, 20], [20]],
])('%s', (_, own, softness) => expect(softnessOf(own)).toEqual(softness))

test('a mask that moves stays as soft on its way', () => {
  const vertices = defaultRectangleMaskVertices()
  const keyframes = { vertices: [0, 2].map((time) => ({ time, vertices })) }
  // Time 1 lies between the keyframes at 0 and 2, so neither is met exactly.
  expect(softnessesOf([maskOf([], { keyframes })], 1)).toEqual([[40]])
})

test('a second mask leaves the first one as soft as it is, and has its own softness', () => {
  const soft = maskOf([undefined, 80])
  // Masks of different softness can't be blurred as one, so each layer keeps its own.
  expect(softnessesOf([soft, maskOf([], { feather: 0 })])).toEqual([[40, 80], [0]])
  const alike = [maskOf([]), maskOf([], { mode: 'subtract' })]
  // As one, or their common edge would be seen.
  expect([drawMasks(alike, size, 0)!.feather, softnessesOf(alike)]).toEqual([40, [[0], [0]]])
})
