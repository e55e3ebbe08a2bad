/*
 * Runs the wipes and the effects that look back on small even pictures, where the right result can
 * be worked out by hand. Wipes are judged by how much alpha they leave. For the others a frame's
 * brightness is its number, so the code that comes out tells which frames went in. The last test
 * goes through the whole effect stack instead of calling one effect.
 */
import { describe, expect, it } from 'vitest'
import type { EffectInstance, TimelineClip } from '@/common/project'
import { applyEffectStack } from '../../stack'
import type { CpuFrame, Pixels } from '../../types'
import { wipeEffects } from '.'

const grey = (code: number, width = 24, height = 16): Pixels => ({
  width,
  height,
  data: Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) => ((i & 3) === 3 ? 255 : code)),
})

type Name = keyof typeof wipeEffects
const draw = (name: Name, params: object, image = grey(90), frame: Partial<CpuFrame> = {}) =>
  wipeEffects[name](image, params as never, frame as CpuFrame)
/**
 * Adds up the alphas as a count of whole pixels, so half-clear ones count by their share.
 */
const shown = ({ data }: Pixels) => data.filter((_, i) => (i & 3) === 3).reduce((sum, a) => sum + a, 0) / 255

const SIZE = 24 * 16
const CENTER = { center: { x: 0.5, y: 0.5 } }

describe('wipes', () => {
  const ANGLES = [0, 45, 90, 135, 180, 225, 270, 315]
  it.each<[Name, object, start: number, end: number]>([
    ...ANGLES.map(
      (angle) => ['applyLinearWipe', { angle, feather: 8 }, SIZE, 0] as [Name, object, number, number],
    ),
    ['applyRadialWipe', { startAngle: 30, feather: 20, ...CENTER }, SIZE, 0],
    ['applyBlockDissolve', { blockWidth: 4, blockHeight: 4 }, SIZE, 0],
    ['applyVenetianBlinds', { direction: 'vertical', width: 6, feather: 2 }, SIZE, 0],
    ['applyGradientWipe', { softness: 20, gradientType: 'linear', angle: 200, invert: false }, SIZE, 0],
    ['applyGradientWipe', { softness: 20, gradientType: 'spiral', angle: 0, invert: true }, 0, SIZE],
    ['applyCardWipe', { columns: 3, rows: 2, order: 'left' }, SIZE, 0],
  ])('%s %o goes all the way, in one direction', (name, params, start, end) => {
    // The radial wipe reads `completion`, the others `transition`, so both are given.
    const steps = [0, 5, 25, 50, 75, 95, 100].map((transition) =>
      shown(draw(name, { ...params, transition, completion: transition })),
    )
    expect([steps[0], steps.at(-1)]).toEqual([start, end])
    // Sorting must change nothing: a wipe that went back at some step would fail here.
    expect(steps).toEqual(steps.toSorted((a, b) => (start < end ? a - b : b - a)))
    expect(steps[3]).toBeGreaterThan(SIZE * 0.2)
    expect(steps[3]).toBeLessThan(SIZE * 0.8)
  })

  it.each(['circle', 'diamond', 'star'])('opens an iris as a %s', (shape) => {
    const open = (radius: number) => shown(draw('applyIrisWipe', { radius, centerX: 50, centerY: 50, shape }))
    // 200, since at 100 only the circle reaches the corners. They lie 14.4 pixels away, and a
    // star's notches reach just 0.6 of its radius, so it needs about 24 of the 28.8 it has here.
    expect([open(0), open(200)]).toEqual([0, SIZE])
    expect(open(30)).toBeLessThan(open(60))
  })

  it('opens an iris all over a title that has moved away from it', () => {
    const clip = { type: 'text' } as TimelineClip
    const frame = { clip, inFrame: { x: 0, y: 0.75, width: 0.25, height: 0.25 } }
    const { data } = draw('applyIrisWipe', { radius: 100, centerX: 50, centerY: 50 }, grey(90), frame)
    // Row 12, column 1 is 11.7 pixels from the centre. Half the title's own size would open only
    // 3.6 pixels; measured to its far side it is 14.4.
    expect(data[(12 * 24 + 1) * 4 + 3]).toBe(255)
  })
})

describe('effects that look back', () => {
  /** A clip whose picture is as bright as its frame's number. */
  const at = (now: number) => ({
    time: now / 25,
    fps: 25,
    earlierFrame: (ago: number) => (ago <= now ? grey(now - ago) : null),
  })
  const code = (image: Pixels) => image.data[0]

  it('hold a picture until the next step of a slower rate', () => {
    const held = Array.from({ length: 12 }, (_, now) =>
      code(draw('applyPosterizeTime', { fps: 10 }, grey(now), at(now))),
    )
    // Steps begin every 2.5 frames, rounded up to 0, 3, 5, 8 and 10. Frame 4 is still in the step
    // that began at 3.
    expect(held).toEqual([0, 0, 0, 3, 3, 5, 5, 5, 8, 8, 10, 10])
    const between = { ...at(2), time: 2.5 / 25 }
    expect(code(draw('applyPosterizeTime', { fps: 10 }, grey(2), between))).toBe(0)
  })

  // The blur averages 100 down to 96. The displacement looks 100 / 255 of 10 frames back, 3.92, so
  // between 97 and 96. Adding gives 99.5, which a clamped array rounds to the even 100. With a
  // decay of 50 the second echo weighs half, 255 - 157 / 2 = 176.5, and no longer darkens
  // anything.
  it.each<[string, Name, object, number]>([
    ['mix the last pictures', 'applyForceMotionBlur', { frames: 5 }, 98],
    ['show bright places earlier', 'applyTimeDisplacement', { mapLayer: '', frames: 10 }, 96],
    ['add echoes', 'applyEcho', { numEchoes: 1, startIntensity: 100, decay: 50, operator: 'add' }, 100],
    [
      'take the darkest',
      'applyEcho',
      { numEchoes: 3, startIntensity: 100, decay: 100, operator: 'minimum' },
      97,
    ],
    [
      'let dark echoes fade',
      'applyEcho',
      { numEchoes: 3, startIntensity: 100, decay: 50, operator: 'minimum' },
      99,
    ],
  ])('%s', (_, name, params, expected) => {
    expect(code(draw(name, params, grey(100), at(100)))).toBe(expected)
  })

  it.each(['add', 'maximum', 'minimum', 'screen'])(
    '%s: a logo leaves a trail where nothing is now',
    (operator) => {
      const gone = { ...grey(0), data: new Uint8ClampedArray(24 * 16 * 4) }
      const params = { numEchoes: 1, startIntensity: 60, decay: 50, operator }
      // Where the picture is clear the operator has no weight: the echo keeps its own colour, and
      // its share of 0.6 becomes an alpha of 153.
      expect([...draw('applyEcho', params, gone, at(101)).data.slice(0, 4)]).toEqual([100, 100, 100, 153])
    },
  )

  it('do so before the clip’s other effects, wherever they stand', () => {
    const effect = (effectId: string, order: number): EffectInstance => ({
      instanceId: effectId,
      effectId,
      name: effectId,
      enabled: true,
      keyframes: {},
      params: {},
      order,
    })
    const stack = [effect('invert', 0), effect('posterize-time', 1)]
    const { time, ...frame } = at(4)
    // Frame 4 holds picture 3, which is then inverted. The other way round, the held picture would
    // replace the inverted one and give 3.
    expect(code(applyEffectStack(grey(4), stack, time, frame))).toBe(255 - 3)
  })
})
