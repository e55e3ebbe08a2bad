/*
 * Checks that stretching, reversing, remapping and freezing a layer keep what it shows. Most cases
 * start from keyed(), a precomposition layer with two rotation keys, and compare key times or the
 * source frame before and after a change. Several go there and back again, so that losses in
 * either direction come to light.
 */
import { describe, expect, test } from 'vitest'
import { frameToTicks } from '@/common/time'
import { makeKey } from '../keys/key'
import { propertyValueAt } from '../keys/value'
import { findProperty, updatePropertyAt } from '../model/tree'
import type { GraphicLayer, GraphicValue } from '../model/types'
import { COMP, SECOND } from '../testing'
import { makeGraphicLayer } from './create'
import { freezeFrameRemap, timeRemapFromTiming, withTimeRemap } from './remap'
import { setLayerStretch } from './stretch'
import { findTimeRemap, lastFrameTick, layerSourceFrame } from './time'

const fps = COMP.fps
/**
 * Two seconds long, which makes 60 frames, numbered 0 to 59.
 */
const source = {
  ...COMP,
  duration: 2 * SECOND,
  pixelAspect: 1,
  workArea: [0, 0] as const,
  layers: [],
  markers: [],
}

/**
 * A layer of four seconds that turns from 0 to 90 between seconds 1 and 3; the uneven ease shows
 * whether sides are swapped.
 */
const keyed = (): GraphicLayer => {
  const layer = { ...makeGraphicLayer('precomp', { comp: COMP }), outPoint: 4 * SECOND }
  const ease = { speed: 10, influence: 50 }
  const keys = [
    { ...makeKey(SECOND, 0), easeOut: ease, outInterp: 'bezier' as const },
    makeKey(3 * SECOND, 90),
  ]
  return updatePropertyAt(layer, 'transform/rotation', (leaf) => ({ ...leaf, keys }))
}
/**
 * Relies on the transform being the first child of the root.
 */
const rotation = ({ root }: GraphicLayer) =>
  (root.children[0] as typeof root).children.find(({ matchName }) => matchName === 'rotation') as unknown as {
    keys: { t: number; v: number; easeIn: { speed: number }; easeOut: { speed: number } }[]
  }

describe('stretching a layer', () => {
  test('to twice its length moves its keys apart and halves their speed', () => {
    // Stretched around tick 0, times double: 1 and 3 become 2 and 6. The same turn takes twice as
    // long, so speed 10 becomes 5.
    const long = setLayerStretch(keyed(), 200, 0, fps)
    expect([long.inPoint, long.outPoint, long.stretch]).toEqual([0, 8 * SECOND, 200])
    expect(rotation(long).keys.map(({ t }) => t / SECOND)).toEqual([2, 6])
    expect(rotation(long).keys[0]!.easeOut.speed).toBe(5)
  })

  test('backwards turns keys and their sides around, and back again gives the same layer', () => {
    const layer = keyed()
    // Mirrored around second 2, a time t becomes 4 - t, so the keys at 1 and 3 change places and
    // the ease out of the first becomes an ease in.
    const back = setLayerStretch(layer, -100, 2 * SECOND, fps)
    expect(rotation(back).keys.map(({ t, v }) => [t / SECOND, v])).toEqual([
      [1, 90],
      [3, 0],
    ])
    expect(rotation(back).keys[1]!.easeIn.speed).toBe(10)
    expect(setLayerStretch(back, 100, 2 * SECOND, fps)).toEqual(layer)
  })

  const hold = { outInterp: 'hold' }
  // The six values are what the reversed layer shows in the middle of each half second.
  test.each<[string, [second: number, value: GraphicValue, interp?: object][], GraphicValue[]]>([
    [
      'words',
      [
        [0, '3'],
        [1, '2'],
        [2, '1'],
      ],
      ['1', '1', '2', '2', '3', '3'],
    ],
    [
      'jumps',
      [
        [0, 0, hold],
        [1, 100, hold],
      ],
      [100, 100, 100, 100, 0, 0],
    ],
    [
      'a jump after a move',
      [
        [0, 0],
        [1, 90, hold],
        [2, 30],
      ],
      [30, 30, 90, 90, 67.5, 22.5],
    ],
    [
      'a jump before a move',
      [
        [0, 60, hold],
        [1, 0],
        [3, 80],
      ],
      [70, 50, 30, 10, 60, 60],
    ],
  ])('backwards plays %s backwards, and forwards again', (_, keys, expected) => {
    // Words need a property that holds text; numbers go to the opacity.
    const path = typeof keys[0]![1] === 'string' ? 'text/content' : 'transform/opacity'
    const layer = updatePropertyAt(
      { ...makeGraphicLayer('text', { comp: COMP }), outPoint: 3 * SECOND },
      path,
      (leaf) => ({ ...leaf, keys: keys.map(([t, v, more]) => ({ ...makeKey(t * SECOND, v), ...more })) }),
    )
    // Reads at 0.25, 0.75 and so on up to 2.75 seconds, clear of the jumps at whole seconds.
    const shown = (from: GraphicLayer) =>
      expected.map((_, half) => propertyValueAt(findProperty(from, path)!, ((half + 0.5) * SECOND) / 2))
    const back = setLayerStretch(layer, -100, 1.5 * SECOND, fps)
    // A precision of -0.6 allows 10^0.6 / 2, about 2 either way. The room is needed because
    // reversedKeys lets a move arrive one frame before a jump: going from 80 to 0, it is at about
    // 8.8 instead of 10 at second 1.75.
    const close = (values: GraphicValue[]) =>
      values.map((value) => (typeof value === 'number' ? expect.closeTo(value, -0.6) : value))
    expect(shown(back)).toEqual(close(expected))
    expect(shown(setLayerStretch(back, 100, 1.5 * SECOND, fps))).toEqual(close(expected.toReversed()))
  })

  test('by a third and back loses no tick', () => {
    const layer = keyed()
    // A third has no exact number, so rounded times would show up here as lost ticks.
    const there = setLayerStretch(layer, 100 / 3, 0)
    expect(setLayerStretch(there, 100, 0)).toMatchObject({ outPoint: layer.outPoint, startTime: 0 })
  })
})

describe('what a precomposition shows', () => {
  test('its last frame begins one frame before its end', () => {
    expect(lastFrameTick(source)).toBe(frameToTicks(59, fps))
  })

  test('backwards it begins with the last frame and ends with the first', () => {
    // The source time is 2 seconds minus the layer's time. At frame 0 that is the very end, where
    // no frame begins, so frame 59 shows; past the start, frame 0 stays.
    const back = { ...keyed(), startTime: 2 * SECOND, stretch: -100 }
    const frames = [0, 1, 59, 70].map((frame) =>
      layerSourceFrame(back, frameToTicks(frame, fps), source, fps),
    )
    expect(frames).toEqual([59, 58, 0, 0].map((frame) => frameToTicks(frame, fps)))
  })

  test('a new time remap shows what the timing showed, also backwards', () => {
    for (const stretch of [100, -100]) {
      // Backwards the layer has to start at second 2, so that its two seconds run through the
      // source down to 0.
      const layer = { ...keyed(), startTime: stretch < 0 ? 2 * SECOND : 0, outPoint: 2 * SECOND, stretch }
      const remapped = withTimeRemap(layer, timeRemapFromTiming(layer, ['p', 'a', 'b']))
      for (const frame of [0, 1, 30, 58]) {
        const t = frameToTicks(frame, fps)
        expect(layerSourceFrame(remapped, t, source, fps)).toBe(layerSourceFrame(layer, t, source, fps))
      }
    }
  })

  test('a frozen frame stays, and freezing it again changes nothing', () => {
    // The one held key lies at second 1, yet its value holds before it too, as the check at tick 0
    // shows.
    const frozen = withTimeRemap(keyed(), freezeFrameRemap(keyed(), SECOND, source, ['p', 'k'], fps))
    expect(layerSourceFrame(frozen, 0, source, fps)).toBe(SECOND)
    // Null stands for nothing to do here, whereas withTimeRemap takes null as the order to remove
    // the remap.
    expect(freezeFrameRemap(frozen, SECOND, source, ['p', 'k'], fps)).toBeNull()
    expect(findTimeRemap(withTimeRemap(frozen, null))).toBeNull()
  })
})
