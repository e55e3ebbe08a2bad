/*
 * Runs the effects on tiny pictures made from a function of x and y, and compares single pixels or
 * the spread of alpha values with what can be worked out by hand. Most cases call the effect table
 * directly with a common frame, whose fields a case can override; one goes through the registry to
 * test a picture that lies in a larger one.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../random'
import { cpuEffectRenderers } from '../../registry'
import type { CpuFrame, Pixels } from '../../types'
import { stylizeEffects } from '.'

const frame = { scale: 1, time: 1.4, random: seededRandom(3) } as CpuFrame

type Colour = readonly [number, number, number, number]
type Name = keyof typeof stylizeEffects

function picture(width: number, height: number, colourAt: (x: number, y: number) => Colour): Pixels {
  const data = new Uint8ClampedArray(width * height * 4)
  for (let p = 0; p < width * height; p++) data.set(colourAt(p % width, Math.floor(p / width)), p * 4)
  return { width, height, data }
}

/**
 * The cast is needed because the name may be that of any effect, and no one set of params fits
 * them all.
 */
const draw = (name: Name, image: Pixels, params: object, changes: Partial<CpuFrame> = {}) =>
  stylizeEffects[name](image, params as never, { ...frame, ...changes })

const pixel = ({ data, width }: Pixels, x: number, y: number) => [
  ...data.subarray((y * width + x) * 4, (y * width + x) * 4 + 4),
]

const GREY: Colour = [90, 90, 90, 255]
const CLEAR: Colour = [0, 0, 0, 0]

describe('stylize effects', () => {
  it('find no edges where a picture ends', () => {
    // With one grey all over, a slope could only come from how the borders are handled. Black with
    // full alpha means that none was found.
    const plain = picture(6, 5, () => GREY)
    const { data } = draw('applyEdgeDetect', plain, { threshold: 10, invert: false })
    expect(data).toEqual(picture(6, 5, () => [0, 0, 0, 255]).data)
  })

  it.each([false, true])('draw a red thing before a dark wall with red lines, on black: %s', (invert) => {
    const thing = picture(12, 3, (x) => (x < 6 ? [200, 30, 30, 255] : [30, 30, 30, 255]))
    const drawing = draw('applyFindEdges', thing, { strength: 100, width: 2, invert })
    const ground = invert ? 0 : 255
    expect(pixel(drawing, 1, 1)).toEqual([ground, ground, ground, 255])
    // Column 5 is the last red one, right beside the wall, so the line there must take its colour
    // from the thing.
    const [red, green, blue] = pixel(drawing, 5, 1)
    expect(red).toBeGreaterThan(150)
    expect(Math.max(green!, blue!)).toBeLessThan(60)
  })

  it('let colours of a panorama go on at its other side', () => {
    // The white pixel at 0 leaves its green there. Red goes 2 to the right, and blue goes 2 to the
    // left, past the border to column 6.
    const line = picture(8, 1, (x) => (x === 0 ? [255, 255, 255, 255] : [0, 0, 0, 255]))
    const split = draw('applyVRChromaticAberration', line, { redShift: 2, radialFalloff: 100 })
    expect([0, 2, 6].map((x) => pixel(split, x, 0))).toEqual([
      [0, 255, 0, 255],
      [255, 0, 0, 255],
      [0, 0, 255, 255],
    ])
  })

  it.each([
    ['a picture', 60, undefined],
    ['what lies in the frame of one', 180, { x: 1 / 3, y: 0, width: 1 / 3, height: 1 }],
  ])('gnaw at the border of %s and leave its inside whole', (_, wide, inFrame) => {
    const params = { border: 8, scale: 10, complexity: 3, evolution: 40 }
    // In the second case the frame is the middle third, so the 60 columns looked at start at 60,
    // with grey going on at both sides.
    const whole = picture(wide, 60, () => GREY)
    const gnawed = cpuEffectRenderers.applyRoughenEdges!(whole, params, { ...frame, inFrame })
    const alphas = { border: new Set<number>(), sides: new Set<number>(), inside: new Set<number>() }
    for (let p = 0; p < 3600; p++) {
      const [x, y] = [p % 60, Math.floor(p / 60)]
      const nearest = Math.min(x, 59 - x, y, 59 - y)
      // The border is 8, so pixels 9 or more from the nearest side must stay whole. Left and right
      // are gathered apart from top and bottom, since only they have picture beyond the frame in
      // the second case.
      const part = nearest >= 9 ? 'inside' : Math.min(y, 59 - y) < 9 ? 'border' : 'sides'
      alphas[part].add(pixel(gnawed, x + (wide - 60) / 2, y)[3]!)
    }
    expect([...alphas.inside]).toEqual([255])
    // Both values must turn up: some places eaten away entirely, others left alone.
    for (const gnawedAt of [alphas.border, alphas.sides]) {
      expect(gnawedAt).toContain(0)
      expect(gnawedAt).toContain(255)
    }
  })

  it('gnaw at a letter’s strokes without breaking them', () => {
    // The stroke is 11 pixels wide, so a border of 10 from both sides would eat through it if thin
    // shapes were not spared.
    const stroke = picture(60, 300, (x) => (Math.abs(x - 30) < 6 ? GREY : CLEAR))
    const params = { border: 10, scale: 10, complexity: 3, evolution: 0 }
    const { data } = draw('applyRoughenEdges', stroke, params)
    // Leaves out ten rows at the top and bottom, where the end of the picture is gnawed as well.
    const column = (x: number) => Array.from({ length: 280 }, (_, y) => data[((y + 10) * 60 + x) * 4 + 3]!)
    expect(Math.min(...column(30))).toBe(255)
    expect(column(26)).toContain(0)
  })

  it('scatter the same grains on a small copy as in the film', () => {
    const columns = (width: number) =>
      picture(width, width, (x) => [Math.floor((x / width) * 16) * 16, 0, 0, 255])
    const params = (scale: number) => ({ amount: 40 * scale, randomness: 100, grain: 4 * scale })
    const film = draw('applyScatter', columns(64), params(1))
    const copy = draw('applyScatter', columns(32), params(0.5), { scale: 0.5 })
    let different = 0
    for (let y = 0; y < 32; y++)
      for (let x = 0; x < 32; x++)
        if (Math.abs(pixel(copy, x, y)[0]! - pixel(film, 2 * x, 2 * y)[0]!) > 16) different++
    // A colour may be off by one band of 16 before it counts, and fewer than 30 of the 1024 pixels
    // may be off by more.
    expect(different).toBeLessThan(30)
  })

  it('cast soft shadows in their own colour', () => {
    // The post covers columns 0 to 4 and its shadow, before the blur, 4 to 8. Column 9 is reached
    // by the blur alone, so its alpha lies in between while its colour stays pure red.
    const post = picture(20, 3, (x) => (x < 5 ? [0, 0, 255, 255] : CLEAR))
    const params = { offsetX: 4, offsetY: 0, blur: 3, opacity: 100, color: '#ff0000' }
    const [red, green, blue, alpha] = pixel(draw('applyDropShadow', post, params), 9, 1)
    expect([red, green, blue]).toEqual([255, 0, 0])
    expect(alpha).toBeGreaterThan(50)
    expect(alpha).toBeLessThan(200)
  })

  it('mix squares without the black of clear pixels', () => {
    // Every other column is clear. A plain mean would darken red to about 128; weighted by alpha
    // it stays 255, and only alpha is halved.
    const half = picture(16, 16, (x) => (x % 2 ? [255, 0, 0, 255] : CLEAR))
    const [red, , , alpha] = pixel(draw('applyPixelate', half, { amount: 100 }), 3, 3)
    expect([red, alpha]).toEqual([255, 128])
  })
})

it('splits a logo’s colours with their transparency: nothing lies around it, and no colour is darkened', () => {
  const logo = picture(8, 1, (x) => (x === 3 || x === 4 ? [200, 60, 30, 255] : CLEAR))
  // Column 2 gets only blue: 30 at the mean alpha of 85 becomes 90. Column 5 gets only red: 200 is
  // more than 85, so alpha rises to 200 and red to 255.
  const split = draw('applyRGBSplit', logo, { amount: 1, angle: 0 })
  // Blue goes to the left, red to the right.
  expect([0, 2, 5].map((x) => pixel(split, x, 0))).toEqual([CLEAR, [0, 0, 90, 85], [255, 0, 0, 200]])
})
