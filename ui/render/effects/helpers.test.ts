import { describe, expect, it } from 'vitest'
import { fractalNoise2D, seedNoisePermutation, simplexNoise2D, turbulenceNoise2D } from '@/common/noise'
import { hexToRgb, hslToRgbBytes, hueDegrees, rgbBytesToHsl } from './colours'
import { masksOnPicture } from './masks'
import { seededRandom } from './random'
import { sampleBilinear } from './sampling'
import { traceArcLengthPrefix, traceArcLengthSegment } from './strokes'

const row = Uint8ClampedArray.from([0, 0, 0, 255, 100, 50, 0, 255])

it.each([
  [-5.5, 0, 0],
  [0, 0, 0],
  [0.25, 0, 25],
  [1.5, 0, 100],
  [0.5, 9, 50],
])('reads between pixels and repeats the edges: red at (%f, %f) is %f', (x, y, red) => {
  expect(sampleBilinear(row, 2, 1, x, y)[0]).toBeCloseTo(red)
})

it('draws the same random numbers again for a seed', () => {
  expect(seededRandom(42)()).toBe((42 * 16807) / 2147483647)
})

it.each([
  ['#ff0000', 0],
  ['#ffff00', 60],
  ['#0000ff', 240],
  ['#ff00ff', 300],
  ['#808080', 0],
])('turns %s to the hue %i and back', (colour, hue) => {
  const rgb = hexToRgb(colour)
  expect(hueDegrees(...rgb)).toBeCloseTo(hue)
  expect(hslToRgbBytes(...rgbBytesToHsl(...rgb))).toEqual(rgb)
})

describe('noise', () => {
  it('belongs to its seed, whoever asked before', () => {
    const first = fractalNoise2D(3.3, -7.1, 4, 0.5, 2, 1)
    expect(fractalNoise2D(3.3, -7.1, 4, 0.5, 2, 0)).not.toBeCloseTo(first)
    expect(fractalNoise2D(3.3, -7.1, 4, 0.5, 2, 1)).toBe(first)
    expect(simplexNoise2D(0, 0)).toBe(0)
  })

  it('stays in its range without steps, on both sides of zero', () => {
    seedNoisePermutation(0)
    let [low, high, step] = [0, 0, 0]
    for (let x = -30; x < 30; x += 0.01) {
      const value = simplexNoise2D(x, x * 0.7)
      step = Math.max(step, Math.abs(value - simplexNoise2D(x + 0.01, (x + 0.01) * 0.7)))
      low = Math.min(low, value)
      high = Math.max(high, value)
      expect(turbulenceNoise2D(x, 2)).toBeGreaterThanOrEqual(0)
    }
    expect(low).toBeGreaterThan(-1.01)
    expect(low).toBeLessThan(-0.6)
    expect(high).toBeLessThan(1.01)
    expect(high).toBeGreaterThan(0.6)
    expect(step).toBeLessThan(0.1)
  })
})

it.each([
  ['contain', { x: 0, y: 0 }, 4],
  ['cover', { x: 37.5, y: 37.5 }, 1],
] as const)('finds the frame’s masks on a picture that is fitted by %s', (fit, corner, feather) => {
  const masks = [{ id: 'm', name: 'm', vertices: [{ x: 37.5, y: 0 }], feather: 4 }]
  const [mask] = masksOnPicture(masks, { width: 400, height: 100 }, { width: 100, height: 100 }, fit)
  expect(mask).toMatchObject({ vertices: [corner], feather })
})

describe('paths by length', () => {
  const points = [
    { x: 0, y: 0 },
    { x: 10, y: 0 },
    { x: 10, y: 10 },
  ]
  const lengths = [0, 10, 20]
  const drawn = (trace: (context: CanvasRenderingContext2D) => void) => {
    const calls: unknown[] = []
    const note =
      (name: string) =>
      (...at: number[]) =>
        void calls.push([name, ...at])
    trace({
      beginPath() {},
      moveTo: note('M'),
      lineTo: note('L'),
      quadraticCurveTo: note('Q'),
    } as unknown as CanvasRenderingContext2D)
    return calls
  }

  it('cuts a stretch out of a line', () => {
    expect(drawn((context) => traceArcLengthSegment(context, points, lengths, 5, 12))).toEqual([
      ['M', 5, 0],
      ['L', 10, 0],
      ['L', 10, 2],
    ])
    expect(drawn((context) => traceArcLengthSegment(context, points, lengths, 25, 30))).toEqual([])
  })

  it('draws as much of a line as is wanted', () => {
    expect(drawn((context) => traceArcLengthPrefix(context, points, lengths, 15))).toEqual([
      ['M', 0, 0],
      ['Q', 0, 0, 5, 0],
      ['L', 10, 5],
    ])
  })
})
