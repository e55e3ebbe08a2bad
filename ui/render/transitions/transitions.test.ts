/*
 * Checks transitions as numbers and texts, without a browser: styles for given progress, parameter
 * fallbacks, the timing of light, and the ids and markup of filters. The helpers incoming and
 * outgoing build clips with one running side, and the tests pass them to the functions that the
 * renderer uses. Most expected values sit at progress 0, 0.5 or 1, which easing leaves unchanged.
 */
import { renderToStaticMarkup } from 'react-dom/server'
import { describe, expect, test } from 'vitest'
import {
  flickerOnAt,
  lightOverlayLayers,
  lightOverlaySpec,
  normalizeTransitionParams,
  TransitionOverlay,
  transitionFilterId,
  transitionFilterSpec,
  transitionStyle,
} from '.'

/**
 * The clip has no progress of its own for the side, so transitionProgress applies. Progress 0 is
 * the cut itself, with nothing of the clip there yet.
 */
const incoming = (type: string, transitionProgress: number, params?: Record<string, unknown>) => ({
  id: 'c',
  transitionIn: { type, params, duration: 0.3 },
  transitionProgress,
})
/**
 * Here progress 1 is the cut, and the clip is gone.
 */
const outgoing = (type: string, transitionProgress: number, params?: Record<string, unknown>) => ({
  id: 'c',
  transitionOut: { type, params, duration: 0.3 },
  transitionProgress,
})

describe('a clip inside a transition', () => {
  test.each([
    ['fades', incoming('fade', 0.5), { opacity: 0.5 }],
    ['fades for a kind that nobody knows', incoming('nobody', 1), { opacity: 1 }],
    ['slides in from the right', incoming('slide-left', 0), { transform: 'translateX(100%)' }],
    ['is wiped open', incoming('wipe-left', 0.5), { clipPath: 'inset(0 50% 0 0)' }],
    ['fades out where nothing follows it', outgoing('crossfade', 0.5), { opacity: 0.5 }],
    ['is hidden where a clock starts', incoming('clock', 0), { clipPath: 'polygon(50% 50%, 50% -50%)' }],
    ['is free where a clock ends', incoming('clock', 1), {}],
    ['turns white', outgoing('dip-white', 1), { filter: 'contrast(0) brightness(2)' }],
    [
      'flies on without blur at intensity 0',
      outgoing('whip-pan', 1, { intensity: 0 }),
      { transform: 'translateX(-12%)' },
    ],
    [
      'is pulled in by a punch',
      incoming('zoom-punch', 0),
      { transform: 'scale(1.3)', filter: 'blur(2.5px)' },
    ],
    ['is left alone outside of it', { id: 'c' }, {}],
  ])('%s', (_, clip, style) => {
    expect(transitionStyle(clip)).toEqual(style)
  })

  test.each([
    ['shows ever more of a clip that comes', incoming, 1],
    ['takes ever more of a clip that goes', outgoing, -1],
  ])('the hand of a clock %s', (_, clip, way) => {
    /** Twice the area of a polygon, in percent of the frame. */
    const shown = [0.01, 0.2, 0.4, 0.5, 0.6, 0.8, 0.99].map((progress) => {
      // Coordinates may be negative, since the rim lies outside the frame.
      const corners = [
        ...transitionStyle(clip('clock', progress)).clipPath!.matchAll(/(-?[\d.]+)% (-?[\d.]+)%/g),
      ]
      const at = corners.map(([, x, y]) => [Number(x), Number(y)] as const)
      // The shoelace formula: with y pointing down, corners that run clockwise add up to a
      // positive sum. The modulo joins the last corner to the first.
      return at.reduce((sum, [x, y], i) => {
        const [nextX, nextY] = at[(i + 1) % at.length]!
        return sum + x * nextY - nextX * y
      }, 0)
    })
    // The factor turns the sorting round for a clip that goes, whose area has to shrink.
    expect(shown).toEqual(shown.toSorted((a, b) => way * (a - b)))
    // A negative sum would mean that the corners run the other way round.
    expect(Math.min(...shown)).toBeGreaterThanOrEqual(0)
  })

  test('both clips of a whip travel the same way', () => {
    // Reads the number after the bracket: 'translateX(-12%)' gives -12.
    const travel = (style: { transform?: string }) => Number.parseFloat(style.transform!.split('(')[1]!)
    // The default direction is left: the old clip is already left of its place, and the new one is
    // still right of its own.
    expect(travel(transitionStyle(outgoing('whip-pan', 0.9)))).toBeLessThan(0)
    expect(travel(transitionStyle(incoming('whip-pan', 0.1)))).toBeGreaterThan(0)
  })

  test('a short clip shows both sides and never jumps', () => {
    const fade = { type: 'fade', duration: 0.8 }
    // A clip of one second with fades of 0.8 at both ends, so both run between 0.2 and 0.8.
    // Showing one side alone would drop at 0.8 from nearly 1 to 0.0625, which is the outgoing fade
    // at a presence of 0.25.
    const opacityAt = (time: number) =>
      transitionStyle({
        transitionIn: time < 0.8 ? fade : null,
        transitionOut: time > 0.2 ? fade : null,
        transitionInProgress: time / 0.8,
        transitionOutProgress: (time - 0.2) / 0.8,
      }).opacity ?? 1
    for (let time = 0; time < 0.99; time += 0.01)
      expect(Math.abs(opacityAt(time + 0.01) - opacityAt(time))).toBeLessThan(0.05)
  })
})

test('parameters fall back one by one', () => {
  const params = (given: Record<string, unknown>, type = 'light-leak') =>
    normalizeTransitionParams({ type, params: given })
  // With no usable colour left, the list of the kind itself comes back.
  expect(params({ colors: ['nonsense'] }).colors).toEqual(['#FF7A00', '#FFD200', '#FFFFFF'])
  expect(params({ colors: ['abc', ' #010203 '] }).colors).toEqual(['#ABC', '#010203'])
  expect(params({ direction: 'UP' }).direction).toBe('up')
  expect(params({ direction: 'sideways', intensity: -2 })).toMatchObject({ direction: 'left', intensity: 0 })
  expect(params({ flicker: { color: '#f00' } }).flicker).toEqual({ color: '#F00', count: 2 })
  // This kind flickers by default, so an explicit 0 has to win over its row.
  expect(params({ flicker: { count: 0 } }, 'flash-flicker').flicker).toBeNull()
})

describe('light over a cut', () => {
  test('flickers every second frame, only behind the cut', () => {
    // Nine frames at 30 a second fill the 0.3 seconds; the half frame added samples each in its
    // middle.
    const on = Array.from({ length: 9 }, (_, frame) => flickerOnAt((frame + 0.5) / 9, 0.3, 2))
    expect(on.flatMap((isOn, frame) => (isOn ? [frame] : []))).toEqual([3, 5])
    // Wherever the cut lies, although times are rounded.
    for (let cut = 0; cut < 90; cut++) {
      // Subtracting two rounded quotients leaves times a hair beside the exact frame, which must
      // not shift a blink.
      const elapsed = Array.from({ length: 9 }, (_, frame) => (cut + frame) / 30 - cut / 30)
      expect(elapsed.filter((time) => flickerOnAt(time / 0.3, 0.3, 2))).toEqual([elapsed[3], elapsed[5]])
    }
    // Nor does a slower film lose a blink.
    for (const fps of [23.976, 24, 25, 30, 50]) {
      // A fractional length is cut down, so 23.976 frames a second give 7 frames.
      const lit = Array.from({ length: 0.3 * fps }, (_, frame) => flickerOnAt(frame / fps / 0.3, 0.3, 2, fps))
      // Counts the frames where light goes on, as one blink may last several frames; before the
      // first frame there is undefined, which counts as dark.
      expect(lit.filter((isOn, frame) => isOn && !lit[frame - 1])).toHaveLength(2)
    }
    expect(lightOverlaySpec(outgoing('flash-flicker', 0.4))?.flicker).toBeNull()
    expect(lightOverlaySpec(incoming('flash-flicker', 0.4))?.flicker).toMatchObject({ color: '#E0162B' })
  })

  test('a leak is there from its start, its wash only near the cut', () => {
    // An outgoing side at 0 is as far from the cut as a transition gets, an incoming one at 0 is
    // right on it.
    expect(lightOverlaySpec(outgoing('light-leak', 0))).toMatchObject({ bandOpacity: 0.55, wash: 0 })
    expect(lightOverlayLayers(incoming('light-leak', 0))!.map(({ key }) => key)).toEqual(['leak', 'wash'])
    expect(lightOverlayLayers(incoming('fade', 0))).toBeNull()
  })
})

test('the pixel filter has a name of its own for each use of a clip', () => {
  // Slash and space become underscores, so that the id can stand inside url(#id).
  expect(transitionFilterId({ id: 'a/b c' })).toBe('zq-tr-a_b_c')
  expect(transitionFilterId({})).toBe('zq-tr-clip')
  // The cut is where the blur is strongest, and 'up' puts all of it on the vertical axis.
  expect(transitionFilterSpec(outgoing('motion-blur', 1, { direction: 'up' }))).toEqual({
    id: 'zq-tr-c',
    kind: 'blur',
    stdDeviation: [0, 60],
  })
  expect(transitionFilterSpec(incoming('rgb-split', 0, { intensity: 0 }))).toBeNull()
})

test('colours that move apart bare no edge of the picture', () => {
  // The component uses no hooks, so it can be called as a plain function. Progress 0 is the cut,
  // where the colours are furthest apart.
  const markup = renderToStaticMarkup(TransitionOverlay({ clip: incoming('rgb-split', 0) }))
  const moved = [...markup.matchAll(/<feOffset in="(.*?)".*?result="(.*?)"/g)]
  expect(moved).toHaveLength(2)
  // Merge nodes are painted in order: the unmoved colour has to come first to lie beneath its
  // moved copy and fill the strip that it bares.
  for (const [, still, shifted] of moved)
    expect(markup).toMatch(new RegExp(`<feMergeNode in="${still}".*?<feMergeNode in="${shifted}"`))
})
