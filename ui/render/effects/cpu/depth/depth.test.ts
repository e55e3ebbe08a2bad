/*
 * Checks fog and depth of field on small pictures, with and without a depth map. `draw` finds the
 * effect through its definition, has effectParamsAt work out the parameters, and offers
 * getDepthMap only when a depth picture is given; `red` then reads one pixel of row 16.
 */
import { expect, test } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { CpuFrame, Pixels } from '../../types'
import { depthEffects } from '.'

const SIDE = 32
const pixels = (code: (x: number) => number): Pixels => ({
  width: SIDE,
  height: SIDE,
  data: Uint8ClampedArray.from({ length: SIDE * SIDE * 4 }, (_, i) =>
    i % 4 === 3 ? 255 : code((i >> 2) % SIDE),
  ),
})
const stripes = () => pixels((x) => (x % 2) * 200)
const red = ({ data }: Pixels, x: number) => data[(SIDE * 16 + x) * 4]!

function draw(id: string, image: Pixels, params: object, depth?: Pixels) {
  const definition = getEffectDefinition(id)!
  const effect = depthEffects[definition.renderFn as keyof typeof depthEffects]
  const frame = { scale: 1, ...(depth && { getDepthMap: () => depth }) } as CpuFrame
  return effect(image, effectParamsAt(definition, { params } as never, 0) as never, frame)
}

test.each([
  ['at the depth of its layer', { layerDepth: 2000 }, undefined, 160],
  ['none where the air is clear', { layerDepth: 200 }, undefined, 0],
  [
    'none where it begins further away, even behind its end',
    { layerDepth: 1100, fogNear: 2600 },
    undefined,
    0,
  ],
  ['by the clip where it has depth', { layerDepth: 0, fogNear: 900 }, 255, 160],
])('fog: %s', (_, params, depth, expected) => {
  const map = depth === undefined ? undefined : pixels(() => depth)
  const out = draw(
    'fog-3d',
    pixels(() => 0),
    { fogColor: '#c80000', ...params },
    map,
  )
  // At a depth of 255 only the density counts, so 160 out of the fog's red of 200 stands for a
  // default density of 80.
  expect(red(out, 8)).toBe(expected)
})

test('a slanted clip is sharp where the focus lies, and soft before and behind', () => {
  const image = stripes()
  const contrast = (picture: Pixels, x: number) => Math.abs(red(picture, x) - red(picture, x + 1))
  const out = draw(
    'dof-3d',
    image,
    { focalDistance: 2500, aperture: 10 },
    pixels((x) => x * 8),
  )
  // Column 16 holds code 128, a depth of about 2510 and so nearly in focus; columns 2 and 28 lie
  // some 2190 and 1890 away.
  expect(contrast(out, 16)).toBe(200)
  for (const x of [2, 28]) expect(contrast(out, x)).toBeLessThan(60)
  expect(contrast(draw('dof-3d', stripes(), {}), 16)).toBeLessThan(60)
})
