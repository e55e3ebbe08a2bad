/*
 * Checks the distortion effects by asking where pixels come from. A small picture carries its own
 * coordinates in its colours, one effect is run on a fresh copy of it, and the coordinates are
 * read back from the result. Settings that should change nothing are compared byte for byte,
 * others by the source of single pixels. Some tests go through the effect stack instead, which
 * finds the drawing by the effect's id and hands it the stored params.
 */
import { describe, expect, it } from 'vitest'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import { seededRandom } from '../../random'
import { applyEffectStack } from '../../stack'
import type { CpuFrame, Pixels } from '../../types'
import { distortEffects } from '.'

const frame = { scale: 1, time: 0, clipDuration: 4, random: seededRandom(3) } as CpuFrame

/**
 * Small enough that ten times a column or row, at most 150 and 90, still fits into a byte.
 */
const WIDTH = 16
const HEIGHT = 10

/** Each pixel tells where it lies: red its column, green its row. */
const picture = (): Pixels => ({
  width: WIDTH,
  height: HEIGHT,
  data: Uint8ClampedArray.from({ length: WIDTH * HEIGHT * 4 }, (_, i) => {
    const pixel = i >> 2
    return [(pixel % WIDTH) * 10, Math.floor(pixel / WIDTH) * 10, 0, 255][i & 3]!
  }),
})

type Name = keyof typeof distortEffects
/**
 * Builds a new picture for every call, so an effect that writes into its input can't disturb the
 * next case. The changes win over the shared frame.
 */
const draw = (name: Name, params: object, changes: Partial<CpuFrame> = {}) =>
  distortEffects[name](picture(), params as never, { ...frame, ...changes })

/** Where the colour of a pixel comes from, or nothing where the picture is clear. */
function sourceOf({ data }: Pixels, x: number, y: number) {
  // Blended pixels give fractions: red 5, half-way between columns 0 and 1, reads as 0.5.
  const i = (y * WIDTH + x) * 4
  return data[i + 3] === 0 ? null : [data[i]! / 10, data[i + 1]! / 10]
}

const CENTER = { x: 0.5, y: 0.5 }
/**
 * Sixteen points with two numbers each: even places hold the push sideways, odd ones the push
 * down.
 */
const mesh = (dx: number, dy: number) => ({
  gridW: 4,
  gridH: 4,
  cells: Array.from({ length: 32 }, (_, i) => (i % 2 ? dy : dx)),
})
const WHOLE = {
  topLeftX: 0,
  topLeftY: 0,
  topRightX: 100,
  topRightY: 0,
  bottomLeftX: 0,
  bottomLeftY: 100,
  bottomRightX: 100,
  bottomRightY: 100,
}
const correction = { rotation: 0, scaleX: 1, scaleY: 1, translateY: 0 }

describe('distortions', () => {
  // The last entry of a case changes the frame. The cards are drawn at time 1, where their sines
  // and cosines aren't zero, so only the zero scales hold them still. Five columns over 16 pixels
  // make cards 3.2 wide, so neighbours must also fill the pixels they share without a seam.
  it.each<[string, Name, object, Partial<CpuFrame>?]>([
    ['a wave without height', 'applyWave', { amplitudeX: 0, amplitudeY: 0, frequency: 5, phase: 0 }],
    ['an untouched mesh', 'applyLiquify', { mesh: mesh(0, 0) }],
    ['corners in their places', 'applyCornerPin', WHOLE],
    ['the whole picture stretched over itself', 'applyBezierWarp', WHOLE],
    [
      'one tile',
      'applyMotionTile',
      { tileWidth: 100, tileHeight: 100, offsetX: 0, offsetY: 0, mirror: true },
    ],
    ['a panorama seen straight on', 'applyVRRotateSphere', { pan: 0, tilt: 0 }],
    ['pieces before they fly', 'applyShatter', effectParamsAt(getEffectDefinition('shatter')!, {}, 0)],
    [
      'cards that lie still',
      'applyCardDance',
      { rows: 3, columns: 5, rotationScale: 0, positionScale: 0 },
      { time: 1 },
    ],
    ['nothing to steady', 'applyWarpStabilizer', { borders: 'stabilize-crop' }],
  ])('leave every pixel in place: %s', (_, name, params, changes) => {
    expect(draw(name, params, changes).data).toEqual(picture().data)
  })

  // Each case names a pixel of the result and the place it must show, or null for a clear one. A
  // push of 2 to the right therefore makes column 8 show column 6. With the left edge pinned at 8,
  // the middle of pixel 8 lies 1/16 along the remaining width, which is 1 in the source, or column
  // 0.5 counted from pixel middles.
  it.each<[string, Name, object, [x: number, y: number], number[] | null]>([
    ['a twist turns its middle', 'applyTwist', { angle: 180, radius: 1000, center: CENTER }, [9, 5], [7, 5]],
    ['a twist ends at its rim', 'applyTwist', { angle: 180, radius: 4, center: CENTER }, [13, 5], [13, 5]],
    ['a mesh pushes by its pixels', 'applyLiquify', { mesh: mesh(2, 1) }, [8, 5], [6, 4]],
    [
      'a mesh pushes as far in a picture that is half as wide by now',
      'applyLiquify',
      { mesh: { ...mesh(4, 2), size: { width: 2 * WIDTH, height: 2 * HEIGHT } } },
      [8, 5],
      [6, 4],
    ],
    ['beyond a pinned corner', 'applyCornerPin', { ...WHOLE, topLeftX: 50, bottomLeftX: 50 }, [6, 5], null],
    ['a pinned corner', 'applyCornerPin', { ...WHOLE, topLeftX: 50, bottomLeftX: 50 }, [8, 5], [0.5, 5]],
    ['half a turn in a panorama', 'applyVRRotateSphere', { pan: 180, tilt: 0 }, [2, 4], [10, 4]],
    [
      'a wave that begins inwards is no steeper than one that begins outwards',
      'applyCCRipplePulse',
      { centerX: 50, centerY: 50, amplitude: -50, wavelength: 8, phase: 0, decay: 0 },
      [10, 5],
      [8.9, 5],
    ],
    [
      'a shaken picture moves back',
      'applyWarpStabilizer',
      { borders: 'stabilize', _stabilizationCorrections: [{ ...correction, time: 0, translateX: 3 }] },
      [8, 5],
      [5, 5],
    ],
    [
      'half-way between two corrections',
      'applyWarpStabilizer',
      {
        borders: 'stabilize',
        _stabilizationKeyframes: { posX: [-1, 1].map((time) => ({ time, value: time * 4 + 4 })) },
      },
      [8, 5],
      [4, 5],
    ],
  ])('move pixels: %s', (_, name, params, [x, y], source) => {
    // The frame's time is 0, so the keyframes 0 at -1 and 8 at 1 give a shift of 4 in the last
    // case.
    expect(sourceOf(draw(name, params), x, y)).toEqual(source)
  })

  it('push a title where it lies, as large and turned as it is', () => {
    // Number 20 is the sideways push of point 10, in column 2 and row 2 of the grid, which lies on
    // the middle of the picture.
    const cells = mesh(0, 0).cells.with(20, 1)
    const size = { width: WIDTH, height: HEIGHT }
    const pushed = { ...mesh(0, 0), cells, size, onClip: true, isInPixels: true }
    // A quarter turn at double size, moved by -3 and 1. The title's middle lands on pixel (5, 6),
    // and its push of 1 to the right becomes 2 downwards, so that pixel shows (5, 4).
    const placeOnClip = ({ x, y }: { x: number; y: number }) => ({ x: -2 * y - 3, y: 2 * x + 1 })
    const draws = (changes: object) =>
      draw('applyLiquifyMesh' as Name, { mesh: JSON.stringify(pushed) }, changes as Partial<CpuFrame>)
    expect(sourceOf(draws({}), 8, 5)).toEqual([7, 5])
    expect(sourceOf(draws({ placeOnClip }), 5, 6)).toEqual([5, 4])
    // Turned back onto the grid this pixel lies between rows 0 and 1, out of reach of the pushed
    // point in row 2.
    expect(sourceOf(draws({ placeOnClip }), 12, 5)).toEqual([12, 5])
  })

  it.each([
    ['horizontal', 'text'],
    ['vertical', 'sticker'],
  ])('bend a %s %s where it stands', (direction, type) => {
    const clip = { type } as CpuFrame['clip']
    // Also on its way there, and while it grows.
    const placeOnClip = ({ x, y }: { x: number; y: number }) => ({ x: 2 * x + 4, y: 2 * y + 2 })
    // All of them get the same bag of params below, and each takes the names it knows.
    for (const name of [
      'applyArc',
      'applyArch',
      'applyInflate',
      'applySqueeze',
      'applyReshape',
      'applyLiquify',
    ] as const) {
      const bent = draw(
        name,
        {
          bend: -100,
          amount: -100,
          progress: 50,
          elasticity: 0,
          correspondencePoints: 4,
          direction,
          axis: direction,
        },
        { clip, placeOnClip },
      )
      // The middle (8, 5) has moved by 4 and 2, and a bend around it must leave it alone. The next
      // line makes sure that the bend does something elsewhere.
      expect(sourceOf(bent, 12, 7)).toEqual([12, 7])
      expect(sourceOf(bent, 4, 2)).not.toEqual([4, 2])
    }
  })

  it.each(['arc', 'arch', 'flag', 'rise', 'squeeze', 'inflate'])(
    '%s bends a name beside a wipe over it as without one',
    (effectId) => {
      const clip = { type: 'text' } as CpuFrame['clip']
      const placeOnClip = ({ x, y }: { x: number; y: number }) => ({ x: x - 4, y: y + 2 })
      const effect = { instanceId: 'bent', effectId, name: '', enabled: true, keyframes: {}, order: 0 }
      const bent = (inFrame?: CpuFrame['inFrame']) =>
        applyEffectStack(picture(), [{ ...effect, params: { bend: 50, amount: 50 } }], 0, {
          clip,
          placeOnClip,
          inFrame,
        }).data
      // The box of the wipe covers only a quarter of the frame; the bend must not take its measure
      // from it.
      expect(bent({ x: 0, y: 0.5, width: 0.5, height: 0.5 })).toEqual(bent())
      // Without this, effects that do nothing would pass the comparison above.
      expect(bent()).not.toEqual(picture().data)
    },
  )

  it('mirror every second tile', () => {
    const tiles = { tileWidth: 50, tileHeight: 100, offsetX: 0, offsetY: 0, mirror: true }
    const { data } = draw('applyMotionTile', tiles)
    const row = Array.from({ length: WIDTH }, (_, x) => data[x * 4])
    // Tiles are 8 pixels wide here, so the row reads the same from both ends. It is copied first
    // because reverse works in place and would otherwise compare the row with itself.
    expect(row).toEqual([...row].reverse())
  })

  it('do not move by the clear places of a map', () => {
    // Black with alpha 0: read as colour alone, it would push by the full amount.
    const map = { width: WIDTH, height: HEIGHT, data: new Uint8ClampedArray(WIDTH * HEIGHT * 4) }
    const params = { hAmount: 8, vAmount: 8, mapLayer: 'other', wrap: 'repeat' }
    const changes = { getLayerFrame: () => map }
    expect(draw('applyDisplacementMap', params, changes).data).toEqual(picture().data)
    // The effect gets this same object again, now white and opaque. (255 - 128) / 128 * 8 is 7.94,
    // and the blended colour 79 reads as 7.9.
    map.data.fill(255)
    expect(sourceOf(draw('applyDisplacementMap', params, changes), 0, 0)).toEqual([7.9, 7.9])
  })

  it('leave letters whole behind glass', () => {
    const [width, height] = [80, 40]
    // Ink fills columns 31 to 49, 19 in all.
    const isInk = (x: number) => Math.abs(x - 40) < 10
    const data = new Uint8ClampedArray(width * height * 4).map((_, i) => (isInk((i >> 2) % width) ? 255 : 0))
    const params = { bumpHeight: 100, softness: 6, displacement: 50 }
    const seen = distortEffects.applyCCGlass({ width, height, data }, params as never, frame)
    const row = Array.from({ length: width }, (_, x) =>
      seen.data[(20 * width + x) * 4 + 3]! > 127 ? '#' : ' ',
    )
    // Trimming takes only the clear margins, so a gap inside the letter would leave a space and
    // fail the pattern.
    expect(row.join('').trim()).toMatch(/^#{10,22}$/)
  })

  it('lets the cards of a title dance whose letters lie beside their middles', () => {
    const title = picture()
    // Ink stands in columns 0, 4, 8 and 12, while the four cards have their middles in columns 2,
    // 6, 10 and 14. Judged by the middle alone they would count as dark and not move.
    for (let i = 0; i < title.data.length; i += 4) title.data.set([255, 255, 255, (i / 4) % 4 ? 0 : 255], i)
    const cards = { rows: 2, columns: 4, rotationScale: 0, positionScale: 2 }
    const moved = distortEffects.applyCardDance(title, cards as never, { ...frame, time: 0.5 })
    expect(moved.data).not.toEqual(title.data)
  })

  it('get what the stabiliser’s analysis stored with the effect', () => {
    const params = {
      _stabilizationCorrections: [{ ...correction, time: 0, translateX: 3 }],
      borders: 'stabilize',
    }
    const instance = {
      effectId: 'warpStabilizer',
      instanceId: 'a',
      name: '',
      enabled: true,
      keyframes: {},
      params,
    }
    expect(getEffectDefinition('warpStabilizer')).toBeDefined()
    // The params with a leading underscore must survive the way through the stack: a shift of 3
    // makes column 8 show column 5.
    expect(sourceOf(applyEffectStack(picture(), [instance]), 8, 5)).toEqual([5, 5])
  })
})
