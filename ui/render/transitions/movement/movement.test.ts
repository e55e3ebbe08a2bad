/*
 * Checks the paintings of transitions as plain data, and the styles made from them, without
 * rendering a page. Single moments are compared with exact values, while the whole catalogue is
 * held to one rule about its two ends. Further tests cover how a blur follows its settings, how
 * lengths grow with the frame, and where a dip is applied.
 */
import { describe, expect, test } from 'vitest'
import { TRANSITION_CATALOGUE } from '@/common/transitions'
import { boxStyle, coversOf, moveStyle, paintCut } from '.'

const frame = { width: 1920, height: 1080 }
const at = (type: string, progress: number, params?: Record<string, unknown>) =>
  paintCut({ transition: { type, params, duration: 0.5 }, progress }, frame, 'f')

describe('both clips inside a transition', () => {
  // Each row gives a name, a kind, a progress and the whole painting. Progress outside 0 to 1 is
  // clamped, hence -0.5 and 1.7. In the push the leaving clip lags by the 2 pixels it reaches
  // under the other: 25% less 2 / 1920 is 24.8958%.
  test.each([
    ['are mixed', 'fade', 0.25, { from: { opacity: 0.75 }, to: { opacity: 0.25 } }],
    [
      'are mixed for a kind that nobody knows',
      'nobody',
      0.5,
      { from: { opacity: 0.5 }, to: { opacity: 0.5 } },
    ],
    ['begin with all of the first', 'fade', -0.5, { from: { opacity: 1 }, to: { opacity: 0 } }],
    ['end with all of the second', 'fade', 1.7, { from: { opacity: 0 }, to: { opacity: 1 } }],
    ['are black in between', 'dip-black', 0.5, { from: null, to: {}, dip: { color: 'black', amount: 1 } }],
    [
      'are half black a quarter in',
      'dip-black',
      0.25,
      { from: {}, to: null, dip: { color: 'black', amount: 0.5 } },
    ],
    [
      'push each other away',
      'push-left',
      0.25,
      {
        from: { transform: 'translateX(-24.8958%)', clipPath: 'inset(0)' },
        to: { transform: 'translateX(75%)' },
      },
    ],
    [
      'slide over each other',
      'slide-left',
      0.25,
      { from: { clipPath: 'inset(0 calc(25% - 2px) 0 0)' }, to: { transform: 'translateX(75%)' } },
    ],
    [
      'share a frame',
      'wipe-left',
      0.25,
      {
        from: { clipPath: 'inset(0 0 0 calc(25% - 2px))' },
        to: { clipPath: 'inset(0 75% 0 0)' },
      },
    ],
    [
      'come from near to where they belong',
      'zoom-out',
      0.5,
      { from: { opacity: 0.5 }, to: { opacity: 0.5, transform: 'scale(1.25)' } },
    ],
    ['are still whole where a glitch begins', 'glitch-1', 0.05, { from: {}, to: null }],
    ['are lit up', 'flash', 0.5, { from: null, to: {}, dip: { color: 'white', amount: 0.8 } }],
  ])('%s', (_, type, progress, painting) => {
    expect(at(type, progress)).toEqual(painting)
  })

  test('one of them is always whole at the begin and at the end', () => {
    for (const { type, params } of TRANSITION_CATALOGUE) {
      const [begin, end] = [at(type, 0, params), at(type, 1, params)]
      // A move without an opacity counts as fully opaque, while null means hidden and fails. The
      // type is compared along with the rest so that a failure names its kind.
      expect([type, begin.from?.opacity ?? 1, begin.from === null]).toEqual([type, 1, false])
      expect([type, end.to?.opacity ?? 1, end.to === null]).toEqual([type, 1, false])
    }
  })

  test('a whip smears along its direction, as strongly as it is set', () => {
    const blurOf = (params: Record<string, unknown>) => {
      const { filter } = at('whip-pan', 0.5, params)
      return filter?.kind === 'blur' ? filter.stdDeviation : null
    }
    // Halfway through, the sine is 1 and the limit set by the outer edges is far off, so the
    // length is 60 times the intensity. At intensity 0 the painter leaves out the filter, which
    // blurOf reports as null.
    expect(blurOf({})).toEqual([60, 0])
    expect(blurOf({ direction: 'up', intensity: 0.5 })).toEqual([0, 30])
    expect(blurOf({ intensity: 0 })).toBeNull()
  })

  test.each(['whip-pan', 'rgb-split', 'glitch-1', 'blur-in'])('%s looks in 4K as it does in HD', (type) => {
    const lengths = [1, 2].map((size) => {
      const { to, filter } = paintCut(
        { transition: { type, duration: 0.5 }, progress: 0.4 },
        { width: 1920 * size, height: 1080 * size },
        'f',
      )
      if (filter?.kind === 'blur') return filter.stdDeviation[0] / size
      if (filter?.kind === 'rgb') return filter.dx / size
      if (filter?.kind === 'bands') return filter.reach / size
      // 'blur-in' has no filter spec; its radius stands in the CSS of the coming clip.
      return Number(/blur\((.*)px/.exec(String(to?.filter))![1]) / size
    })
    expect(lengths[1]).toBeCloseTo(lengths[0]!, 2)
  })
})

// The white filter is matched in part because its contrast is 1 - 0.8, which floating point does
// not give as a round 0.2.
test.each([
  ['dip-black', 0.25, { background: 'black', opacity: 0.5 }, 'brightness(0.5)'],
  ['flash', 0.5, { background: 'white', opacity: 0.8 }, expect.stringContaining('brightness(1.8)')],
])('%s takes the background along, but not the clips of other tracks', (type, progress, cover, filter) => {
  const painting = at(type, progress)
  // On the lowest track a cover does the dip and the box has no filter; above other tracks it is
  // the other way round.
  expect([boxStyle(painting, true).filter, coversOf(painting, true)]).toEqual([undefined, [cover]])
  expect([boxStyle(painting, false).filter, coversOf(painting, false)]).toEqual([filter, []])
  expect(moveStyle(painting, 'to', null)).toEqual({ visibility: 'hidden' })
})
