import { describe, expect, it, vi } from 'vitest'
import { type EffectParams, effectParamsAt, getEffectDefinition } from '@/common/effects'
import type { Point } from '@/common/project'
import type { CpuFrame, Pixels } from '../../types'
import { generateEffects } from '.'
import { writtenLine } from './paths'
import { formatBurnInTimecode } from './timecode'

/**
 * Only these two fields are filled; a test whose effect reads more hands it over as `changes`.
 */
const frame = { scale: 1, time: 0 } as CpuFrame

/**
 * The alpha depends on the column only, so all rows are alike until a test changes them.
 */
const picture = (width: number, height: number, alphaAt: (x: number) => number = () => 255): Pixels => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) =>
    i % 4 < 3 ? 0 : alphaAt((i >> 2) % width),
  ),
})

/** Draws an effect at its defaults, but for some parameters. */
function draw(id: string, image: Pixels, params: EffectParams, changes: Partial<CpuFrame> = {}): Pixels {
  const definition = getEffectDefinition(id)!
  const moment = { ...frame, ...changes }
  const effect = generateEffects[definition.renderFn as keyof typeof generateEffects]
  // The scale goes to the parameters as well as to the effect, so both speak of the same picture
  // size. The cast is needed because the lookup may yield an effect with any kind of parameters.
  return effect(image, effectParamsAt(definition, { params }, 0, moment.scale) as never, moment)
}

const redsOf = ({ data }: Pixels) => Array.from({ length: data.length / 4 }, (_, p) => data[p * 4]!)

/**
 * Both lists must be of one length; a shorter second one gives NaN, which fails either comparison.
 */
const meanDifference = (a: number[], b: number[]) =>
  a.reduce((sum, value, k) => sum + Math.abs(value - b[k]!), 0) / a.length

// Begun frames do not count: 5.5 s at 25 are 137.5 frames, written as 137, and half a second is
// frame 12. The time 29 / 25 must not lose a frame to rounding. At 29.97 the frames follow a
// semicolon, and 1.999 s are 59.9 frames: one second of 30 and 29 more.
it.each([
  [3725.5, 25, 'SMPTE', '01:02:05:12'],
  [5.5, 25, 'SMPTE', '00:00:05:12'],
  [5.5, 25, 'frames', '137'],
  [29 / 25, 25, 'frames', '29'],
  [5.5, 25, 'seconds', '5.500s'],
  [-5.5, 25, 'SMPTE', '00:00:05:12'],
  [1.999, 29.97, 'SMPTE', '00:00:01;29'],
])('writes %f s at %f frames a second as %s: %s', (seconds, rate, format, text) => {
  expect(formatBurnInTimecode(seconds, rate, format)).toBe(text)
})

describe('fractal noise', () => {
  it('flows with its evolution instead of jumping', () => {
    const at = (evolution: number) => redsOf(draw('fractalNoise', picture(120, 80), { evolution }))
    const start = at(1)
    // A hundredth of a step may hardly show, while a whole step has to; the second check fails
    // noise that stands still.
    expect(meanDifference(start, at(1.01))).toBeLessThan(3)
    expect(meanDifference(start, at(2))).toBeGreaterThan(15)
  })

  it.each(['basic', 'dynamic', 'rocky'])('%s looks alike on a small copy', (fractalType) => {
    const film = redsOf(draw('fractalNoise', picture(160, 80), { fractalType }))
    const copy = redsOf(draw('fractalNoise', picture(80, 40), { fractalType }, { scale: 0.5 }))
    // Takes every second pixel of every second row: pixel 81 of the copy, at column 1 of row 1, is
    // compared with 2 * 160 + 2 = 322 of the film.
    const thinned = copy.map((_, p) => film[Math.floor(p / 80) * 2 * 160 + (p % 80) * 2]!)
    expect(meanDifference(copy, thinned)).toBeLessThan(4)
    // Two flat greys would be alike as well, so the copy must also have contrast.
    expect(Math.max(...copy) - Math.min(...copy)).toBeGreaterThan(40)
  })
})

/** Where the straight lines end that an effect draws. */
function linesOf(id: string, params: EffectParams, changes: Partial<CpuFrame> = {}): Point[] {
  const ends: Point[] = []
  // Only `lineTo` is recorded. The ends of curves are not, as `quadraticCurveTo` does nothing
  // here.
  const context = {
    lineTo: (x: number, y: number) => ends.push({ x, y }),
    getImageData: () => picture(1, 1),
    canvas: { width: 192, height: 108 },
  }
  for (const name of ['putImageData', 'beginPath', 'stroke', 'moveTo', 'quadraticCurveTo'])
    Object.assign(context, { [name]() {} })
  // The stubs must be in place before the effect runs, and are taken away after it so that later
  // tests meet the real globals.
  vi.stubGlobal('ImageData', class {})
  vi.stubGlobal(
    'OffscreenCanvas',
    class {
      getContext = () => context
    },
  )
  draw(id, picture(192, 108), params, changes)
  vi.unstubAllGlobals()
  return ends
}

it('swings visibly while somebody speaks', () => {
  // As of a recording at the usual loudness.
  const frequencyData = Uint8Array.from({ length: 128 }, (_, k) => 5 / (1 + k / 12))
  const heights = linesOf('audioWaveform', {}, { frequencyData }).map(({ y }) => y)
  // The data peaks at 5 of 255, and still the line must swing by more than 2.7 of 108 pixels.
  expect(Math.max(...heights) - Math.min(...heights)).toBeGreaterThan(108 / 40)
})

it('writes a stroke to its end', () => {
  const pathPoints = [10, 50, 150].map((x) => ({ x, y: x === 50 ? 90 : 20 }))
  // The last point counts only if a straight line leads to it, since curves leave no record.
  expect(linesOf('write-on', { pathPoints }).at(-1)).toEqual({ x: 150, y: 20 })
})

it('sends out radio waves as long as the clip lasts', () => {
  // After a minute there must still be rings young enough to be seen.
  const reds = redsOf(draw('radioWaves', picture(200, 100), {}, { time: 60 }))
  expect(Math.max(...reds)).toBeGreaterThan(100)
})

describe('outline', () => {
  // The fourth of seven rows, far enough from top and bottom that a stroke of 2 along those edges
  // does not reach it.
  const row = (image: Pixels) => redsOf(image).slice(3 * 12, 4 * 12)

  it('frames a picture that is all opaque', () => {
    // With no clear pixel anywhere, the picture's own border has to count as the outline.
    const drawn = draw('stroke', picture(12, 7), { width: 2 })
    expect(row(drawn)).toEqual([255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255])
  })

  it('lies around a cut-out and leaves it as it is', () => {
    // Columns 5 to 7 are opaque, so a stroke of 2 belongs on 3, 4, 8 and 9.
    const post = picture(12, 7, (x) => (x > 4 && x < 8 ? 255 : 0))
    const drawn = draw('stroke', post, { width: 2, position: 'outside' })
    expect(row(drawn)).toEqual([0, 0, 0, 255, 255, 0, 0, 0, 255, 255, 0, 0])
    expect([2, 3, 9, 10].map((x) => drawn.data[(3 * 12 + x) * 4 + 3])).toEqual([0, 255, 255, 0])
  })

  it.each([
    ['outside', [0, 0, 0, 255, 255, 9, 9, 9, 255, 255, 0, 0]],
    ['inside', [0, 0, 0, 0, 0, 255, 9, 255, 0, 0, 0, 0]],
  ])('lies %s the letters of a title, not around their shadow', (position, reds) => {
    const title = picture(12, 7, (x) => (x > 4 && x < 8 ? 255 : 0))
    // Letters get a red of 9 to tell them from the stroke; all around them lies a shadow with an
    // alpha of 120, which must not count as letter.
    for (let i = 0; i < title.data.length; i += 4)
      if (title.data[i + 3]) title.data[i] = 9
      else title.data[i + 3] = 120
    const drawn = draw('stroke', title, { width: position === 'inside' ? 1 : 2, position })
    expect(row(drawn)).toEqual(reds)
    // Column 1 is beyond the stroke, so its shadow must be as it was.
    expect(drawn.data[(3 * 12 + 1) * 4 + 3]).toBe(120)
  })

  it('does not fill thin spots inside of a cut-out', () => {
    const person = picture(12, 7, (x) => (x > 2 && x < 10 ? 255 : 0))
    // Two pixels within the person are a little thin. The stroke may tint them slightly, but not
    // treat them as a hole.
    person.data[(3 * 12 + 5) * 4 + 3] = person.data[(3 * 12 + 6) * 4 + 3] = 215
    const reds = row(draw('stroke', person, { width: 2, position: 'outside' }))
    expect(reds.slice(0, 3)).toEqual([0, 255, 255])
    expect(Math.max(...reds.slice(3, 10))).toBeLessThan(50)
  })
})

it.each<[string, number[], number[], number[]?]>([
  ['a straight line where it was drawn', [300, 480, 640, 480], [150, 240, 320, 240]],
  ['a bent one with its own ends', [0, 0, 50, 100, 100, 0], [0, 0, 50, 0]],
  [
    'one on its place in a picture that lies smaller by now',
    [300, 480, 640, 480],
    [75, 120, 160, 120],
    [1920, 1080],
  ],
  [
    'one around the middle of a frame that was upright',
    [540, 960, 540, 1000],
    [240, 135, 240, 145],
    [1080, 1920],
  ],
  ['none that was drawn between the points that are set', [], [1, 2, 3, 4]],
])('writes %s', (_, drawn, ends, pathSize) => {
  const pathPoints = Array.from({ length: drawn.length / 2 }, (_, i) => ({
    x: drawn[2 * i]!,
    y: drawn[2 * i + 1]!,
  }))
  const set = { startPoint: { x: 1, y: 2 }, endPoint: { x: 3, y: 4 } }
  // Without a `pathSize` the scale of 0.5 turns 300 into 150. With 1920 by 1080 the picture is a
  // quarter as wide, so 300 becomes 75. In the upright case the middle stays the middle, and 40
  // further down becomes 10. The set points are used as they are when nothing was drawn.
  const line = writtenLine({ pathPoints, pathSize, ...set }, { width: 480, height: 270 }, { scale: 0.5 })
  expect([line[0], line.at(-1)].flatMap((point) => [point!.x, point!.y])).toEqual(ends)
})

it('writes a tick with its corner', () => {
  const pathPoints = [100, 200, 500].map((x) => ({ x, y: x === 200 ? 300 : 100 }))
  const set = { pathPoints, startPoint: { x: 0, y: 0 }, endPoint: { x: 0, y: 0 } }
  const line = writtenLine(set, { width: 960, height: 540 }, { scale: 1 })
  // Smoothing may round the corner off, but the line has to pass within about 4 pixels of it.
  expect(Math.min(...line.map(({ x, y }) => Math.hypot(x - 200, y - 300)))).toBeLessThan(4.1)
})

it.each([
  ['a title', [], [290, 235, 390, 235]],
  ['a composition that is twice as large by now', [480, 270], [240, 285, 440, 285]],
])('a stroke goes with %s', (_, pathSize, ends) => {
  // The points count from the middle and are placed before they are scaled: (-100, 100) becomes
  // (100, 200), halved (50, 100), and from the middle (240, 135) that is (290, 235). In the second
  // case the film is 960 wide against 480, so the points are doubled first and the stroke starts
  // at (240, 285).
  const placeOnClip = ({ x, y }: Point) => ({ x: x + 200, y: y + 100 })
  const pathPoints = [-100, 100].map((x) => ({ x, y: 100 }))
  const set = { pathPoints, pathSize, pathOnClip: true, startPoint: { x: 0, y: 0 }, endPoint: { x: 0, y: 0 } }
  const line = writtenLine(set, { width: 480, height: 270 }, { scale: 0.5, placeOnClip })
  expect(line.flatMap(({ x, y }) => [x, y])).toEqual(ends)
})
