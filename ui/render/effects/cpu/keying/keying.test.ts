/*
 * Runs the keying effects by name on pictures one pixel high and compares the pixels that come
 * out. A table covers the cases where the alpha alone tells the result. Effects that need another
 * layer's frame, or that change colours, have tests of their own below it.
 */
import { describe, expect, it } from 'vitest'
import type { CpuFrame, Pixels } from '../../types'
import { keyingEffects } from '.'

type Rgba = [r: number, g: number, b: number, a?: number]

/**
 * Builds a picture from a list of colours, opaque where no alpha is given.
 */
const row = (...colours: Rgba[]): Pixels => ({
  width: colours.length,
  height: 1,
  data: Uint8ClampedArray.from(colours.flatMap(([r, g, b, a = 255]) => [r, g, b, a])),
})

type Name = keyof typeof keyingEffects
/**
 * The casts let a case pass just the parameters and frame fields its effect reads; whatever else
 * it read would be undefined.
 */
const draw = (name: Name, image: Pixels, params: object, frame: Partial<CpuFrame> = {}) =>
  keyingEffects[name](image, params as never, frame as CpuFrame)
const alphas = ({ data }: Pixels) => [...data.filter((_, i) => i % 4 === 3)]

const GREEN = { keyColor: '#00ff00' }
const grey = (code: number): Rgba => [code, code, code]
/**
 * The colour is the same at any alpha, so these cases differ in nothing but their edge.
 */
const clear = (alpha: number): Rgba => [9, 9, 9, alpha]

describe('keys', () => {
  // Each case holds a title, the effect, its parameters, the colours and the alphas expected. With
  // a choke of 1, the pixel beside the clear one takes its 0, while the last keeps 255 because the
  // picture's border does not count as clear. With -2, the opaque pixel spreads to the next two,
  // and the fourth, 3 away, stays at 0.
  it.each<[string, Name, object, Rgba[], number[]]>([
    [
      'green in light and shadow, and not skin',
      'applyKeylight',
      { ...GREEN, tolerance: 40, softness: 10, spillSuppression: 50 },
      [
        [0, 255, 0],
        [0, 90, 0],
        [210, 150, 120],
      ],
      [0, 0, 255],
    ],
    [
      'one colour alone',
      'applyColorKey',
      { ...GREEN, tolerance: 30, edgeFeather: 0 },
      [
        [0, 250, 0],
        [0, 90, 0],
      ],
      [0, 255],
    ],
    [
      'a screen, however far it reaches, and nobody before it',
      'applyColorKey',
      { keyColor: '#0ad020', tolerance: 80, edgeFeather: 60 },
      [
        [20, 170, 40],
        [210, 150, 120],
        [30, 30, 34],
        [250, 250, 245],
      ],
      [0, 255, 255, 255],
    ],
    [
      'light above the threshold, half of it there',
      'applyLumaKey',
      { keyType: 'key-out-brighter', threshold: 128, tolerance: 30 },
      [grey(98), grey(128), grey(160)],
      [255, 128, 0],
    ],
    [
      'darkness, softened',
      'applyExtract',
      { channel: 'luminance', blackPoint: 50, whitePoint: 150, softness: 50 },
      [grey(0), grey(50), grey(100), grey(200)],
      [0, 64, 128, 255],
    ],
    [
      'a shrinking edge',
      'applySimpleChoker',
      { chokeAmount: 1 },
      [clear(0), clear(255), clear(255), clear(255)],
      [0, 0, 255, 255],
    ],
    [
      'a growing edge',
      'applySimpleChoker',
      { chokeAmount: -2 },
      [clear(255), clear(0), clear(0), clear(0)],
      [255, 255, 255, 0],
    ],
    [
      'an edge worn away up to the frame',
      'applyInnerKey',
      { shrinkAmount: 2, softness: 50 },
      [clear(0), clear(255), clear(255), clear(255)],
      [0, 0, 255, 255],
    ],
    [
      'an edge that needs no refining',
      'applyRefineEdge',
      { smooth: 0, feather: 0, contrast: 0, shiftEdge: 0 },
      [clear(0), clear(40), clear(255)],
      [0, 40, 255],
    ],
    [
      'the clip as its own matte',
      'applySetMatte',
      { matteLayer: '', channel: 'red', invert: false, offsetX: 1, offsetY: 0 },
      [grey(77), grey(0)],
      [0, 77],
    ],
  ])('clear %s', (_, name, params, colours, expected) => {
    expect(alphas(draw(name, row(...colours), params))).toEqual(expected)
  })

  // With a tolerance of 10, grey 104 counts as the same as the layer's 100 and goes, while 220
  // stays. A layer that yields no frame leaves the alpha as it was.
  it('clear what another layer shows too', () => {
    const params = { referenceLayer: 'empty', tolerance: 10, softness: 0 }
    const getLayerFrame = () => row(grey(100), grey(100))
    const matte = draw('applyDifferenceMatte', row(grey(104), grey(220)), params, { getLayerFrame })
    expect(alphas(matte)).toEqual([0, 255])
    const unchanged = draw('applyDifferenceMatte', row(grey(104)), params, { getLayerFrame: () => null })
    expect(alphas(unchanged)).toEqual([255])
  })

  // Of the surplus of 100 in green, half is expected to go and red and blue to rise to the same
  // 150; the other two pixels must come through exactly, alpha included.
  it('take green from edges and leave greys and reds alone', () => {
    const params = { ...GREEN, suppressAmount: 100, colorBalance: 0 }
    const { data } = draw('applySpillSuppressor', row([100, 200, 100], grey(80), [200, 10, 10]), params)
    expect([...data]).toEqual([150, 150, 150, 255, 80, 80, 80, 255, 200, 10, 10, 255])
  })

  it('give half-clear edges the colour from further in', () => {
    // The middle pixel is pure green at half alpha, beside an opaque red one and a clear green
    // one.
    const params = { radius: 1, aggressiveness: 100, spillColor: '#00ff00' }
    const { data } = draw('applyOuterKey', row([200, 0, 0], [0, 255, 0, 0.5 * 255], [0, 255, 0, 0]), params)
    expect([...data.slice(0, 3)]).toEqual([200, 0, 0])
    // Indexes 4 and 5 are red and green of that middle pixel. Bounds instead of exact codes ask
    // only that it takes on clearly more red and loses much of its green.
    expect(data[4]).toBeGreaterThan(90)
    expect(data[5]).toBeLessThan(140)
  })
})
