/*
 * Draws tiny pictures with the effects of `blurEffects` and compares the codes with numbers worked
 * out by hand, with a plain slow count, or with the noiseless picture. `row` and `noise` make the
 * input, `draw` runs an effect by its name, and `greys` reads a result back. Seeded noise keeps
 * the runs alike.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../random'
import type { CpuFrame, Pixels } from '../../types'
import { blurEffects } from '.'

/**
 * Holds just these three fields despite its type; an effect that needs more must be given its own
 * frame, as the title below is.
 */
const frame = { scale: 1, time: 0, random: Math.random } as CpuFrame

const row = (...greys: number[]): Pixels => ({
  width: greys.length,
  height: 1,
  data: Uint8ClampedArray.from(greys.flatMap((grey) => [grey, grey, grey, 255])),
})

function noise(width: number, height: number): Pixels {
  const random = seededRandom(5)
  const data = Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) =>
    (i & 3) === 3 ? 255 : random() * 255,
  )
  return { width, height, data }
}

/**
 * Effects get a copy of the codes, because several tests compare the result with the untouched
 * input afterwards.
 */
const draw = (name: keyof typeof blurEffects, image: Pixels, params: object, moment = frame) =>
  blurEffects[name]({ ...image, data: image.data.slice() }, params as never, moment)

/**
 * Red stands for the whole pixel, which holds for pictures from `row`.
 */
const greys = ({ data }: Pixels) => [...data.filter((_, i) => i % 4 === 0)]

describe('blurs', () => {
  // With radius 1 the first pixel of the box counts its edge twice, (90 + 90 + 0) / 3 = 60, and so
  // does the last one, (0 + 60 + 60) / 3 = 40.
  it.each<[string, keyof typeof blurEffects, object, number[], number[]]>([
    ['a box repeats the edge', 'applyBlur', { radius: 1 }, [90, 0, 0, 0, 60], [60, 30, 0, 20, 40]],
    ['less than half a pixel is nothing', 'applyBlur', { radius: 0.4 }, [90, 0, 60], [90, 0, 60]],
    ['a line along the row', 'applyDirectionalBlur', { angle: 0, distance: 1 }, [90, 0, 60], [60, 50, 40]],
    ['a line across the row', 'applyDirectionalBlur', { angle: 90, distance: 9 }, [90, 0, 60], [90, 0, 60]],
    ['black stays sharp', 'applyCompoundBlur', { maxBlur: 1 }, [0, 0, 255, 0], [0, 0, 153, 0]],
  ])('%s', (_, name, params, before, after) => {
    expect(greys(draw(name, row(...before), params))).toEqual(after)
  })

  it('enlarge a title where it stands', () => {
    const title = {
      ...frame,
      clip: { type: 'text' },
      placeOnClip: () => ({ x: 2, y: 0 }),
    } as unknown as CpuFrame
    // Doubled around the middle pixel, 4, the bright one goes from 6 to 8. The title is placed 2
    // to the right of the middle, so there it must stay at 6.
    const enlarged = (moment: CpuFrame) => {
      const params = { scale: 200, detail: 0 } as never
      const seen = greys(
        blurEffects.applyDetailPreservingUpscale(row(0, 0, 0, 0, 0, 0, 200, 0, 0), params, moment),
      )
      return seen.indexOf(Math.max(...seen))
    }
    expect([enlarged(title), enlarged(frame)]).toEqual([6, 8])
  })

  it('smear a title beyond its letters, as far as these are bright', () => {
    // A single opaque pixel; its alpha of 255 spread over three gives the 85 expected below.
    const title = row(0, 0, 255, 0, 0)
    for (const i of [0, 1, 3, 4]) title.data[i * 4 + 3] = 0
    const smeared = draw('applyVectorBlur', title, { amount: 2, angle: 0 })
    expect([...smeared.data.filter((_, i) => i % 4 === 3)]).toEqual([0, 85, 85, 85, 0])
  })

  it('leave the colour of cut-outs alone', () => {
    // The clear pixels hold black, which must not darken the rest. Alpha is averaged as usual,
    // (255 + 255 + 0) / 3 = 170 and then 85, while the colour remains 240, 120, 60.
    const data = Uint8ClampedArray.from([240, 120, 60, 255, 0, 0, 0, 0, 0, 0, 0, 0])
    const blurred = draw('applyBlur', { width: 3, height: 1, data }, { radius: 1 })
    expect([...blurred.data.slice(0, 8)]).toEqual([240, 120, 60, 170, 240, 120, 60, 85])
  })

  it('sum a lens’s opening as a plain count of its pixels would', () => {
    const image = noise(23, 17)
    const drawn = draw('applyCameraLensBlur', image, {
      radius: 4,
      bladeCount: 6,
      irisRoundness: 100,
      gain: 100,
      threshold: 128,
      blurMap: '',
    })
    // Places beyond the edges read the outermost pixel, the last row being 16 and the last column
    // 22.
    const at = (x: number, y: number) =>
      (Math.min(Math.max(y, 0), 16) * 23 + Math.min(Math.max(x, 0), 22)) * 4
    for (const [x, y] of [
      [0, 0],
      [11, 8],
      [22, 16],
    ] as const) {
      let sum = 0
      let weights = 0
      for (let dy = -4; dy <= 4; dy++)
        for (let dx = -4; dx <= 4; dx++) {
          if (dx * dx + dy * dy > 16) continue
          const [r, g, b] = image.data.subarray(at(x + dx, y + dy)) as unknown as [number, number, number]
          const mean = (r + g + b) / 3
          // Pixels brighter than the threshold count up to six times: a mean of 204 weighs 1 + 0.8
          // * 5 = 5.
          const weight = mean > 128 ? 1 + (mean / 255) * 5 : 1
          sum += r * weight
          weights += weight
        }
      // The drawn code is a whole number and the plain mean is not, so they cannot be expected to
      // be equal.
      expect(Math.abs(drawn.data[at(x, y)]! - sum / weights)).toBeLessThan(1)
    }
  })

  it('keep the band of a tilt-shift sharp', () => {
    const image = noise(10, 100)
    const params = { blurAmount: 8, centerY: 50, angle: 0, bandWidth: 20, feather: 10, highlight: 0 }
    const { data } = draw('applyTiltShift', image, params)
    // A row of 10 pixels has 40 codes, so these are rows 41 to 59, just inside a band of 20
    // percent around the middle of 100 rows. The first row lies far outside and must change.
    expect(data.slice(41 * 40, 60 * 40)).toEqual(image.data.slice(41 * 40, 60 * 40))
    expect(data.slice(0, 40)).not.toEqual(image.data.slice(0, 40))
  })
})

describe('noise reduction', () => {
  // In an 8K film, ten pixels are forty.
  it.each([1, 2, 6, 40])('finds the middle value of a square, radius %i', (radius) => {
    const image = noise(15, 12)
    const { data } = draw('applyMedian', image, { radius, channels: 'g' })
    for (const [x, y] of [
      [0, 0],
      [7, 5],
      [14, 11],
    ] as const) {
      const values: number[] = []
      for (let dy = -radius; dy <= radius; dy++)
        for (let dx = -radius; dx <= radius; dx++) {
          // At radius 40 the square is far larger than the picture, and most of its values are
          // repeats of the edge.
          const [nx, ny] = [Math.min(Math.max(x + dx, 0), 14), Math.min(Math.max(y + dy, 0), 11)]
          values.push(image.data[(ny * 15 + nx) * 4 + 1]!)
        }
      values.sort((a, b) => a - b)
      // A square has an odd number of values, so there is one in the middle: index 4 of the 9 at
      // radius 1. Red must stay, as just green was asked for.
      expect(data[(y * 15 + x) * 4 + 1]).toBe(values[values.length >> 1])
      expect(data[(y * 15 + x) * 4]).toBe(image.data[(y * 15 + x) * 4])
    }
  })

  it.each<[keyof typeof blurEffects, object]>([
    ['applyRemoveGrain', { strength: 50, patchSize: 5, searchSize: 11 }],
    ['applyReduceNoise', { luminance: 100, color: 100, radius: 3 }],
    ['applyVRDeNoise', { strength: 100 }],
  ])('%s takes most of the noise and leaves the edge', (name, params) => {
    const random = seededRandom(9)
    // The left half is 70 and the right half 180; the noise added to it stays within 25 either
    // way.
    const clean = (i: number) => ((i >> 2) % 64 < 32 ? 70 : 180)
    const size = { width: 64, height: 48 }
    const data = Uint8ClampedArray.from({ length: 64 * 48 * 4 }, (_, i) =>
      (i & 3) === 3 ? 255 : clean(i) + (random() + random() - 1) * 25,
    )
    const drawn = draw(name, { ...size, data }, params)
    const error = (codes: Uint8ClampedArray) =>
      codes.reduce((sum, code, i) => sum + ((i & 3) === 3 ? 0 : (code - clean(i)) ** 2), 0)
    // Errors are squared, so a quarter means half the deviation. Smearing the edge would cost more
    // than calming the noise gains.
    expect(error(drawn.data)).toBeLessThan(error(data) / 4)
  })

  it('leaves the corners of a title alone that has a soft shadow', () => {
    const title = row(...Array(49).fill(0))
    for (let i = 0; i < 49; i++) {
      // The letter fills the columns and rows from 3 on, over a shadow of alpha 60. Around its
      // corner are 4 letter pixels and 5 of shadow, so by count black would win; by alpha the
      // letter does, with 1020 to 300. Just left of the corner it is 510 to 420.
      const isLetter = i % 7 > 2 && i > 20
      title.data.set(isLetter ? [250, 250, 250, 255] : [0, 0, 0, 60], i * 4)
    }
    const { data } = draw('applyMedian', { ...title, width: 7, height: 7 }, { radius: 1, channels: 'rgb' })
    expect([data[(3 * 7 + 3) * 4], data[(3 * 7 + 2) * 4]]).toEqual([250, 250])
  })

  it.each<[keyof typeof blurEffects, object, object]>([
    ['applyReduceNoise', { luminance: 100, color: 100, radius: 5 }, { radius: 10 }],
    ['applyVRDeNoise', { strength: 100 }, {}],
  ])('%s calms a 4K film as it does one in HD', (name, params, larger) => {
    const small = noise(24, 24)
    const large = noise(48, 48)
    // Maps a pixel of the large picture to the code where its source in the small one begins: row
    // 23, column 23 comes from row 11, column 11, at 1100.
    const place = (i: number) => (Math.floor(i / 96) * 24 + Math.floor((i % 48) / 2)) * 4
    const pixelOf = ({ data }: Pixels, i: number) => data.slice(i, i + 4)
    for (let i = 0; i < 48 * 48; i++) large.data.set(pixelOf(small, place(i)), i * 4)
    // Twice the reach over doubled pixels, read at every second one, meets the same colours as the
    // small picture, so the results can be equal to the code.
    const [hd, uhd] = [
      draw(name, small, params),
      draw(name, large, { ...params, ...larger }, { ...frame, scale: 2 }),
    ]
    const middle = 23 * 48 + 23
    expect(pixelOf(uhd, middle * 4)).toEqual(pixelOf(hd, place(middle)))
  })

  it('smooths a panorama across its seam', () => {
    const image = noise(8, 5)
    for (let y = 0; y < 5; y++) {
      // The first column is 100 and the last 110, so the first can borrow brighter neighbours from
      // across the seam.
      image.data.set([100, 100, 100], y * 32)
      image.data.set([110, 110, 110], y * 32 + 28)
    }
    const { data } = draw('applyVRDeNoise', image, { strength: 20 })
    expect(data[2 * 32]).toBeGreaterThan(100)
    // The reach is 1 here, and rows that close to the top or bottom are left as they were.
    expect(data.slice(0, 32)).toEqual(image.data.slice(0, 32))
  })
})
