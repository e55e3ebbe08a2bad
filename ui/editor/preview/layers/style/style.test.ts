/*
 * Pins down what clipLayerStyle returns for clips held at one moment, mostly as exact strings, so
 * even the order of the transform functions counts. The tests build a clip, put it into a cut-down
 * scene and hand over both; placeOf and expressionContext are checked with the same kind of clip.
 * Progress of a transition does not follow from the clip's time here: tests set
 * transitionInProgress on the subject themselves. Only where placeOf is compared with the style do
 * matrices stand in for text, since two orders of steps can mean the same picture.
 */
import { describe, expect, test } from 'vitest'
import { propsAt } from '@/common/keyframes'
import { matrixOfText } from '@/common/layout'
import type { ActiveClip } from '@/common/timeline'
import type { Scene } from '../scene'
import { clipLayerStyle, expressionContext, placeOf } from '.'

/**
 * The props are worked out for second 1 whatever `extra` says, so another timelineClipTime changes
 * the time that is read from the clip, but not its props.
 */
const clip = (extra: Partial<ActiveClip> = {}) => {
  const known = { id: 'c', type: 'video', duration: 4, timelineClipTime: 1, trackGauge: 100, ...extra }
  return { ...known, props: propsAt(known, 1) } as ActiveClip
}
/**
 * This scene has no width or height. Tests whose result depends on the frame build a scene of
 * their own.
 */
const styleOf = (subject: ActiveClip, clips: ActiveClip[] = []) =>
  clipLayerStyle(subject, { clips: [subject, ...clips], fps: 30 } as unknown as Scene)
/**
 * Keyframes over two seconds, so a clip at second 1 is halfway: line(0, 100) gives 50, and
 * line(100, 40) gives 70.
 */
const line = (from: number, to: number) => [
  { time: 0, value: from },
  { time: 2, value: to },
]

describe('the layer of a clip', () => {
  test('stands where its properties put it, as visible as its track lets it be', () => {
    const props = { posX: 10, posY: -5, scale: 50, rotation: 30, opacity: 80, flipH: true }
    // Opacity is 80% of the track's 50%, hence 0.4. The flip only turns the sign of the horizontal
    // scale.
    expect(styleOf(clip({ props, trackGauge: 50 }))).toEqual({
      opacity: 0.4,
      transform: 'translate(10px, -5px) rotate(30deg) scale(-0.5, 0.5)',
    })
  })

  // The slide is written after the scale and is therefore scaled with it: at 25% it takes 7680
  // pixels to move the picture by the 1920 of the frame. A title gets pixels because a percentage
  // would mean the width of its words.
  test.each<[string, Partial<ActiveClip>, string]>([
    ['a title, whose layer is as wide as its words,', { type: 'text' }, 'translateX(-1920px)'],
    ['a small picture', { props: { scale: 25 } }, 'scale(0.25, 0.25) translateX(-7680px)'],
  ])('%s slides in from beyond the frame', (_, extra, expected) => {
    const sliding = clip({
      ...extra,
      transitionIn: { type: 'slide-right', duration: 1 },
      timelineClipTime: 0,
    })
    const scene = { clips: [sliding], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    const { transform } = clipLayerStyle({ ...sliding, transitionInProgress: 0 } as ActiveClip, scene)
    expect(transform).toContain(expected)
  })

  test('a photo that fills the frame goes on filling it while its colours tremble', () => {
    const photo = clip({ transitionIn: { type: 'rgb-split', duration: 1 }, timelineClipTime: 0.1 })
    const scene = { clips: [photo], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    const { transform } = clipLayerStyle({ ...photo, transitionInProgress: 0.1 } as ActiveClip, scene)
    // Collects the sideways part of each translate and translateX. They have to cancel each other
    // out, or the photo would leave a strip of the frame bare at one side.
    const ways = [...transform.matchAll(/translate(?:X|)\(([-\d.]+)px/g)].map(([, way]) => Number(way))
    expect(ways.reduce((sum, way) => sum + way, 0)).toBeCloseTo(0, 1)
  })

  test('the soft sides of a photo that is smeared by itself lie outside of the frame', () => {
    const photo = clip({ transitionIn: { type: 'motion-blur', duration: 1 }, timelineClipTime: 0 })
    const scene = { clips: [photo], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    const { transform } = clipLayerStyle({ ...photo, transitionInProgress: 0 } as ActiveClip, scene)
    // Sixty pixels to each side, of which twice as many are seen.
    expect(Number(/scale\(([\d.]+)/.exec(transform)![1])).toBeGreaterThanOrEqual(1920 / (1920 - 240))
  })

  // Null stands for a look that position, scale, rotation and opacity cannot express. In the first
  // case the rotation is -30 although the property says 30: these numbers turn before they mirror,
  // the style mirrors before it turns, and a mirrored turn runs the other way.
  test.each<[string, Partial<ActiveClip>, object | null]>([
    [
      'placed',
      { props: { posX: 10, posY: -5, scale: 50, rotation: 30, opacity: 80, flipH: true }, trackGauge: 50 },
      { x: 10, y: -5, scaleX: -0.5, scaleY: 0.5, rotation: -30, opacity: 0.4 },
    ],
    [
      'on its way',
      { props: { scale: 30 }, keyframes: { posX: line(0, 100), opacity: line(100, 40) } },
      { x: 50, y: 0, scaleX: 0.3, scaleY: 0.3, rotation: 0, opacity: 0.7 },
    ],
    ['turned in space', { props: { rotationX: 20 }, enable3D: true }, null],
    ['cropped', { props: { cropLeft: 10 } }, null],
    [
      'a shape, which stretches',
      { type: 'shape', props: { scaleX: 50 } },
      { x: 0, y: 0, scaleX: 0.5, scaleY: 1, rotation: 0, opacity: 1 },
    ],
    ['a shape, which leans', { type: 'shape', props: { skew: 20 } }, null],
  ])('of a clip that is %s, the numbers say what the style does', (_, extra, place) => {
    const subject = clip(extra)
    const scene = { clips: [subject], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    const found = placeOf(subject, scene)
    expect(found).toEqual(place)
    if (!found) return
    const { x, y, scaleX, scaleY, rotation, opacity } = found
    const { transform, ...style } = clipLayerStyle(subject, scene)
    // Nothing but the opacity may be left beside the transform, since a filter or a clip path
    // would be lost in the numbers.
    expect(style).toEqual({ opacity })
    const flat = `translate(${x}px, ${y}px) scale(${scaleX}, ${scaleY}) rotate(${rotation}deg)`
    // Compared as matrices, and only closely, because the two texts order their steps differently
    // and sines and cosines are rounded.
    expect(matrixOfText(transform, scene)!.map((value) => expect.closeTo(value))).toEqual(
      matrixOfText(flat, scene),
    )
  })

  // A shape may draw beyond its box, so its uncropped sides are moved far out; a video ends at its
  // box and gets 0% there.
  test.each([
    ['shape', 'inset(-100000% -100000% -100000% 30%)'],
    ['video', 'inset(0% 0% 0% 30%)'],
  ])('of a %s is cut off only where it is cropped', (type, clipPath) => {
    const subject = clip({ type: type as ActiveClip['type'], props: { cropLeft: 30 } })
    const scene = { clips: [subject], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    expect(clipLayerStyle(subject, scene).clipPath).toBe(clipPath)
    // A wipe needs the clip path for itself, so the crop moves into a mask: 70% wide and set
    // against the right edge, it still hides the left 30%. At half its way the wipe hides the
    // right half.
    const wiped = { ...subject, transitionIn: { type: 'wipe-left', duration: 1 }, transitionInProgress: 0.5 }
    expect(clipLayerStyle(wiped, scene)).toMatchObject({
      clipPath: 'inset(0 50% 0 0)',
      mask: 'linear-gradient(#000 0 0) 100% 0% / 70% 100% no-repeat',
    })
  })

  test('follows its keyframes', () => {
    // Keyed values win over set ones: posX is 50 here, not 999.
    const keyframes = { posX: line(0, 100), opacity: line(100, 0) }
    expect(styleOf(clip({ props: { posX: 999 }, keyframes }))).toEqual({
      opacity: 0.5,
      transform: 'translate(50px, 0px) rotate(0deg) scale(1, 1)',
    })
  })

  // The angle comes from the direction of movement: equal steps right and down give 45 degrees,
  // and straight down gives 90, as y grows downwards.
  test('turns along its path', () => {
    const keyframes = { posX: line(0, 100), posY: line(0, 100) }
    expect(styleOf(clip({ props: { autoOrient: true }, keyframes })).transform).toContain('rotate(45deg)')
    const falling = { posY: line(0, 100) }
    expect(styleOf(clip({ props: { autoOrient: true }, keyframes: falling })).transform).toContain(
      'rotate(90deg)',
    )
  })

  test('is held steady while that is switched on', () => {
    // The stabilizing keyframes stay on the clip in both cases; halfway from 0 to 8 they add 4
    // pixels, but only while enabled.
    const moved = (enabled: boolean) =>
      styleOf(
        clip({
          props: { quality: { stabilize: { enabled } }, stabilizationKeyframes: { posX: line(0, 8) } },
        }),
      ).transform
    expect(moved(true)).toContain('translate(4px, 0px)')
    expect(moved(false)).toContain('translate(0px, 0px)')
  })

  test('is led by its parents, the outermost first, as long as they are in the picture', () => {
    // The three form a circle, as `a` follows the child again. The walk up has to end there
    // instead of going round.
    const a = clip({ id: 'a', props: { posX: 1 }, parentClipId: 'c' })
    const b = clip({ id: 'b', props: { posX: 2 }, parentClipId: 'a' })
    const child = clip({ props: { posX: 3 }, parentClipId: 'b' })
    // Takes the digit before "px", so the positions in this test must have one digit.
    const moves = (style: { transform: string }) =>
      style.transform.match(/translate\(\dpx/g)?.map((t) => t.at(-3))
    expect(moves(styleOf(child, [a, b]))).toEqual(['1', '2', '3'])
    // Without `b` the chain breaks at its first link, so `a` no longer leads the child although it
    // is in the picture.
    expect(moves(styleOf(child, [a]))).toEqual(['3'])
  })

  // The subject starts at 4 and is at its second 1, so the scene stands at 5. A clip from 0 to 2
  // is over and is read at its last keyframe, 40; one that starts at 9 is read at its first, 0.
  // The set value of 7 gives way to the keyframes in both cases.
  test.each([
    ['at its end', 0, 40],
    ['at its start', 9, 0],
  ])('reads a clip that is not in the picture as it was %s, with its effects', (_, start, value) => {
    const control = { effectId: 'sliderControl', params: { value: 7 }, keyframes: { value: line(0, 40) } }
    const other = { id: 'o', start, duration: 2, effectInstances: [control] }
    const expressions = { posX: { type: 'custom', params: { __customCode: 'thisComp.layer("o")' } } }
    const subject = { ...clip({ props: { expressions } }), start: 4 }
    // The other clip is on a track but not among the visible clips, so it can only be found
    // through the tracks.
    const scene = { clips: [subject], tracks: [{ clips: [other] }], fps: 30 } as unknown as Scene
    const [, read] = expressionContext(subject, scene).comp!.layers!
    expect(read?.effectInstances?.[0]?.params).toEqual({ value })
  })

  test('bares no edge of the frame while something shakes it, but comes in from outside', () => {
    const frame = { clips: [], fps: 30, width: 1920, height: 1080 } as unknown as Scene
    const transformOf = (extra: Partial<ActiveClip>) => clipLayerStyle(clip(extra), frame).transform
    const whip = { speed: { rate: 4, transition: { effectId: 'whip', intensity: 50 } } }
    // The enlargement adds about 45 pixels at the left and right and 25 at the top and bottom,
    // room for the shift and the turn that follow it.
    expect(transformOf(whip)).toMatch(
      /^translate\(-1\.896px, 0px\) scale\(1\.04686, 1\.04686\) translate\(15px/,
    )
    // At half size the picture does not reach the edges anyway, so nothing is enlarged.
    expect(transformOf({ ...whip, props: { scale: 50 } })).toMatch(/^translate\(15px/)
    const animation = { in: { presetId: 'slide-in-left', durationMs: 4000 } }
    // Coming in from outside bares the frame on purpose, so the transform must be the same with
    // and without fitContain.
    expect(transformOf({ animation })).toBe(transformOf({ animation, props: { fitContain: true } }))
  })

  test('stresses a change of speed, and the same frame twice alike', () => {
    // It once ran along that curve, which is kept.
    const curve = { points: [0, 1].map((t) => ({ t, v: 4 })), easing: 'linear' as const }
    // In standard mode the rate decides and the curve is ignored, though it says 4 throughout.
    const speed = (effectId: string, rate: number) =>
      clip({ speed: { mode: 'standard', rate, curve, transition: { effectId, intensity: 50 } } })
    expect(styleOf(speed('whip', 4))).toMatchObject({
      transform: 'translate(15px, 0px) rotate(1.5deg) scale(1, 1)',
      filter: 'blur(3px)',
    })
    // At normal speed there is nothing to stress, so the effect adds no blur.
    expect(styleOf(speed('whip', 1)).filter).toBeUndefined()
    // Two clips built separately must glitch alike: the disorder has to follow from the clip and
    // its time, not from chance.
    expect(styleOf(speed('glitch', 4))).toEqual(styleOf(speed('glitch', 4)))
  })
})
