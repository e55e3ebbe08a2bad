import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { BezierMask } from '@/common/project'
import { blendByMaskCoverage, masksOnPicture, rasterizeEffectMasks } from './masks'

/** How opaque each pixel becomes. */
const OPERATIONS: Record<string, (own: number, drawn: number) => number> = {
  'source-over': (own, drawn) => drawn + own * (1 - drawn),
  'destination-out': (own, drawn) => own * (1 - drawn),
  'destination-in': (own, drawn) => own * drawn,
  xor: (own, drawn) => own * (1 - drawn) + drawn * (1 - own),
}

/** A canvas that is one row high and knows paths by their left and right ends. */
class Row {
  readonly canvas = this
  readonly opacities: number[]
  globalAlpha = 1
  globalCompositeOperation = 'source-over'
  constructor(
    readonly width: number,
    readonly height: number,
  ) {
    this.opacities = Array<number>(width).fill(0)
  }
  getContext = () => this
  setTransform() {}
  private draw(opacityAt: (x: number) => number) {
    const operate = OPERATIONS[this.globalCompositeOperation]!
    for (const [x, own] of this.opacities.entries())
      this.opacities[x] = operate(own, opacityAt(x) * this.globalAlpha)
  }
  fillRect = () => this.draw(() => 1)
  fill = ({ ends }: Path) => this.draw((x) => (x >= Math.min(...ends) && x < Math.max(...ends) ? 1 : 0))
  drawImage = ({ opacities }: Row) => this.draw((x) => opacities[x]!)
  getImageData = () => ({ data: this.opacities.flatMap((opacity) => [0, 0, 0, opacity * 255]) })
}

class Path {
  readonly ends: number[]
  constructor(data: string) {
    this.ends = Array.from(data.matchAll(/([\d.-]+),[\d.-]+(?= [CZ])/g), ([, x]) => Number(x))
  }
}

beforeEach(() => {
  vi.stubGlobal('OffscreenCanvas', Row)
  vi.stubGlobal('Path2D', Path)
})
afterEach(() => void vi.unstubAllGlobals())

/** From one percentage of the width to another. */
const mask = (id: string, from: number, to: number, changes: Partial<BezierMask> = {}): BezierMask => ({
  id,
  name: id,
  vertices: [
    { x: from, y: 0 },
    { x: to, y: 0 },
    { x: to, y: 100 },
    { x: from, y: 100 },
  ],
  ...changes,
})

it.each<[string, BezierMask[], number[]]>([
  ['inside', [mask('a', 0, 50)], [255, 255, 0, 0]],
  ['outside of an inverted one', [mask('a', 0, 50, { inverted: true })], [0, 0, 255, 255]],
  ['outside of one that takes away', [mask('a', 0, 50, { mode: 'subtract' })], [0, 0, 255, 255]],
  ['inside of one that takes away all else', [mask('a', 0, 50, { mode: 'intersect' })], [255, 255, 0, 0]],
  [
    'where an inverted one takes nothing away',
    [mask('a', 0, 75), mask('b', 25, 100, { mode: 'subtract', inverted: true })],
    [0, 255, 255, 0],
  ],
  [
    'in an earlier one that an inverted one is added to',
    [mask('a', 0, 25), mask('b', 0, 50, { inverted: true })],
    [255, 0, 255, 255],
  ],
])('lets effects through %s, as masks do with the clip itself', (_, masks, coverage) => {
  const ids = masks.map(({ id }) => id)
  expect([...rasterizeEffectMasks(masks, ids, 4, 1, { scale: 1 })!]).toEqual(coverage)
})

it('lets the area of an effect grow with its mask', () => {
  const size = { width: 100, height: 100 }
  const [grown] = masksOnPicture([mask('a', 30, 70, { expansion: 10 })], size, size, 'contain')
  expect(grown!.vertices[0]!.x).toBeLessThan(27)
  expect(grown!.vertices[1]!.x).toBeGreaterThan(73)
})

it.each([
  ['a cleared picture only grows fainter', [200, 100, 50, 255], [0, 0, 0, 0], 102, [200, 100, 50, 153]],
  [
    'a picture that an effect brings keeps its colour',
    [0, 0, 0, 0],
    [200, 100, 50, 255],
    51,
    [200, 100, 50, 51],
  ],
  ['two whole pictures mix', [200, 100, 50, 255], [100, 0, 50, 255], 51, [180, 80, 50, 255]],
  ['what a key has cleared can come back', [0, 200, 0, 0], [0, 100, 0, 0], 51, [0, 180, 0, 0]],
])('at the soft rim of an effect %s', (_, before, after, coverage, result) => {
  const pixel = (rgba: number[]) => ({ width: 1, height: 1, data: Uint8ClampedArray.from(rgba) })
  expect([...blendByMaskCoverage(pixel(before), pixel(after), [coverage]).data]).toEqual(result)
})
