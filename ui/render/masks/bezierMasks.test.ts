import { expect, test } from 'vitest'
import type { BezierMask } from '@/common/project'
import { defaultRectangleMaskVertices } from '../geometry'
import { drawMasks } from './bezierMasks'

const size = { width: 1280, height: 720 }

/** How soft a mask of 40 pixels is from its sharpest to its softest place, with these at single points. */
function softnessOf(own: readonly (number | undefined)[], more: Partial<BezierMask> = {}, time = 0) {
  const vertices = defaultRectangleMaskVertices().map((vertex, i) => ({ ...vertex, feather: own[i] }))
  const mask: BezierMask = { id: 'm', name: 'Maske', vertices, feather: 40, ...more }
  const { feather, stretches } = drawMasks([mask], size, time)!
  return stretches ? [stretches[0]!.feather, stretches.at(-1)!.feather] : [feather]
}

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
  expect(softnessOf([], { keyframes }, 1)).toEqual([40])
})
