import { afterEach, describe, expect, it, vi } from 'vitest'
import { builtInEffectPresets, EFFECT_CATALOG } from '@/common/effects'
import type { EffectInstance } from '@/common/project'
import { runsOf } from './clipEffects'
import { collectEffects, cpuEffectRenderers } from './registry'
import { applyEffectStack } from './stack'
import type { Pixels } from './types'

const pixel = (...rgba: number[]): Pixels => ({ width: 1, height: 1, data: Uint8ClampedArray.from(rgba) })

const effect = (effectId: string, changes: Partial<EffectInstance> = {}): EffectInstance => ({
  instanceId: effectId,
  effectId,
  name: effectId,
  enabled: true,
  params: {},
  keyframes: {},
  order: 0,
  ...changes,
})

const tinted = (mapBlack: string, changes: Partial<EffectInstance> = {}) =>
  effect('tintMap', { params: { mapBlack, mapWhite: mapBlack }, ...changes })

const run = (image: Pixels, instances: EffectInstance[], time = 0, options = {}) =>
  [...applyEffectStack(image, instances, time, options).data].slice(0, 3)

afterEach(() => vi.restoreAllMocks())

it.each(EFFECT_CATALOG.flatMap(({ id }) => builtInEffectPresets(id)))(
  'the preset $name is seen',
  ({ effectId, params }) => {
    const [width, height] = [160, 90]
    const codes = Uint8ClampedArray.from({ length: width * height * 4 }, (_, i) =>
      i % 4 === 3 ? 255 : 60 + 50 * (Math.floor(i / 160 + (i % 4)) % 3),
    )
    const { data } = applyEffectStack({ width, height, data: codes.slice() }, [effect(effectId, { params })])
    expect(Math.max(...data.map((code, i) => Math.abs(code - codes[i]!)))).toBeGreaterThan(12)
  },
)

describe('effect stack', () => {
  it('runs enabled effects by order, equals as they stand', () => {
    const last = [
      tinted('#0000ff', { order: 2 }),
      tinted('#ff0000', { order: 3, enabled: false }),
      tinted('#00ff00', { order: 1 }),
      tinted('#00ffff', { order: 2 }),
    ]
    expect(run(pixel(9, 9, 9, 255), last)).toEqual([0, 255, 255])
  })

  it('works in linear light even when nothing was drawn', () => {
    expect(run(pixel(5, 128, 255, 255), [effect('unknown')], 0, { linearLight: true })).toEqual([0, 128, 255])
    const image = pixel(5, 128, 255, 255)
    expect(applyEffectStack(image, [], 0, { linearLight: true })).toBe(image)
  })

  it('keys values in clip time; an empty list leaves the plain value', () => {
    const keyed = tinted('#000000', {
      params: { mapBlack: '#646464', mapWhite: '#646464', amount: 100 },
      keyframes: {
        mapBlack: [],
        amount: [
          { time: 0, value: 0 },
          { time: 2, value: 100, easing: 'linear' },
        ],
      },
    })
    expect(run(pixel(0, 0, 0, 255), [keyed], 1)).toEqual([50, 50, 50])
  })

  it('lets an effect run on from before a cut, with its values keyed in clip time', () => {
    const light = { time: 1, value: 100, easing: 'linear' as const }
    const keyframes = { intensity: [{ time: 0, value: 0 }, light] }
    const burn = (headStart: number, time: number, changes = {}) =>
      run(pixel(9, 9, 9, 255), [effect('filmBurn', { headStart, ...changes })], time)
    expect(burn(4, 2)).toEqual(burn(0, 6))
    expect(burn(4, 2)).not.toEqual(burn(0, 2))
    expect(burn(4, 0, { keyframes })).toEqual([9, 9, 9])
  })

  it.each(['echo', 'force-motion-blur', 'time-displacement'])(
    'shows nothing of the shot before a cut by %s where a calmed flicker looks back further',
    (effectId) => {
      const [grey, before] = [pixel(60, 60, 60, 255), pixel(200, 20, 20, 255)]
      const stack = [effect('deflicker', { headStart: 0.25 }), effect(effectId, { order: 1 })]
      const shown = (time: number) => run(grey, stack, time, { earlierFrame: () => before })
      expect(new Set(shown(0)).size).toBe(1)
      expect(new Set(shown(1)).size).toBe(2)
    },
  )

  it('goes on after an effect that fails', () => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    vi.spyOn(cpuEffectRenderers, 'applySepia').mockImplementation(() => {
      throw new Error('broken')
    })
    expect(run(pixel(9, 9, 9, 255), [effect('sepia'), tinted('#010203')])).toEqual([1, 2, 3])
    expect(log).toHaveBeenCalledWith('Error applying effect sepia:', expect.any(Error))
  })

  it('scales distances in pixels with the picture', () => {
    const row = { width: 4, height: 1, data: new Uint8ClampedArray(16).map((_, i) => (i % 4 ? 0 : i * 10)) }
    const shifted = effect('channelShift', { params: { redShiftX: 2 } })
    expect(applyEffectStack(row, [shifted], 0, { scale: 0.5 }).data[0]).toBe(40)
  })
})

it('changes sides within a stack only where an effect needs it', () => {
  const stack = ['fade', 'sepia', 'tint', 'nowhere', 'invert'].map((id, order) => effect(id, { order }))
  expect(runsOf(stack).map(({ side, instances }) => [side, instances.length])).toEqual([
    ['gpu', 2],
    ['cpu', 1],
    ['nobody', 1],
    ['gpu', 1],
  ])
})

it('spares slow shaders, also for masked effects, each by itself', () => {
  const stack = ['fade', 'levels', 'blur', 'grain'].map((id, order) => effect(id, { order }))
  const masked = [4, 5].map((order) => effect('fade', { order, maskIds: ['left'] }))
  expect(
    runsOf([...stack, ...masked], () => true).map(({ side, instances }) => [side, instances.length]),
  ).toEqual([
    ['table', 2],
    ['canvas', 1],
    ['gpu', 1],
    ['table', 1],
    ['table', 1],
  ])
})

it('refuses two effects of one name', () => {
  const family = { applyGlow: (image: Pixels) => image }
  expect(() => collectEffects([family, family])).toThrow('"applyGlow" is registered twice')
})

it.each([
  ['pieces of a picture fly', 'shatter', { extrusion: 0 }, { scale: 0.5, finer: 2 }, { scale: 1 }],
  [
    'what was pushed by hand stays where it is',
    'liquifyMesh',
    {
      mesh: JSON.stringify({
        gridW: 2,
        gridH: 2,
        cells: Array.from({ length: 18 }, () => 2),
        size: { width: 16, height: 16 },
        isInPixels: true,
      }),
    },
    { scale: 1, finer: 2 },
    { scale: 1 },
  ],
])('in 4K %s as in HD', (_, effectId, params, fine, hd) => {
  const image = { width: 16, height: 16, data: new Uint8ClampedArray(1024).map((_, i) => (i * 7) % 256) }
  const drawn = (frame: object) => {
    const instance = { instanceId: 'a', effectId, name: '', enabled: true, params, keyframes: {} }
    const copy = { ...image, data: image.data.slice() }
    return applyEffectStack(copy, [instance], 0.05, frame).data
  }
  expect(drawn(fine)).toEqual(drawn(hd))
  expect(drawn(hd)).not.toEqual(image.data)
})
