/*
 * Checks which effects a clip ends up with and in which order: those of its medium, its own, those
 * made from its settings, and one being tried. Plain objects cast to clips and effects go through
 * the list-building functions, and mostly ids, orders and params are compared. Only the dark room
 * at the end is really rendered, since its brightness and edges can't be read from a list.
 */
import { expect, test } from 'vitest'
import { beginningOn, createEffectInstance } from '@/common/editing/effects'
import { createEditorState, type EffectInstance, type TimelineClip } from '@/common/project'
import type { ActiveClip } from '@/common/timeline'
import { applyEffectStack } from '@/ui/render/effects'
import { withSeenMiddle } from './aroundEffects'
import { clipEffectInstances, drawnEffects, effectsBefore, upToView, withoutViews } from './clipEffects'

/**
 * The cast lets a test name only the fields it is about; order 0 makes ties, which a stable sort
 * leaves as listed.
 */
const effect = (effectId: string, order = 0) => ({ effectId, order, enabled: true }) as EffectInstance
const clip = (extra: Partial<ActiveClip>) => ({ id: 'c', ...extra }) as ActiveClip
const ids = (instances: readonly EffectInstance[]) =>
  instances.map(({ effectId, order }) => [effectId, order])

test("a medium's own effects come before those of its clip", () => {
  const own = clip({ effectInstances: [effect('b', 7)] })
  // Orders 3 and 7 become 0 and 1: with effects on the medium, the joined list is numbered anew.
  expect(ids(clipEffectInstances(own, { masterClipEffects: [effect('a', 3)] }))).toEqual([
    ['a', 0],
    ['b', 1],
  ])
  // Effects kept in props count only while the clip has no list of its own; an empty list is one
  // too, so it hides them.
  const older = clip({ props: { effectInstances: [effect('old')] } })
  expect(ids(clipEffectInstances(older, null))).toEqual([['old', 0]])
  expect(clipEffectInstances({ ...older, effectInstances: [] }, null)).toEqual([])
})

test('simple colour settings and a tried effect are drawn with the rest', () => {
  const simpleColor = { adjust: { effects: { sharpen: 30 } }, hsl: { values: { rot: { hue: 10 } } } }
  const trial = { active: true, clipId: 'c', effectId: 'glow', params: null }
  const drawn = drawnEffects(clip({ props: { simpleColor } }), trial)
  // The list stands in the order of adding, not of drawing: sharpen has order 900 and selectiveHsl
  // 100, yet sharpen comes first.
  expect(drawn.map(({ effectId }) => effectId)).toEqual(['sharpen', 'selectiveHsl', 'glow'])
  expect(drawn[1]!.params).toMatchObject({ hslRot: [10, 0, 0], hslCustom: [0, 0, 0] })
  expect(drawnEffects(clip({}), { ...trial, clipId: 'other' })).toEqual([])
  // With nothing added or tried, a list whose effects are all switched off comes back empty.
  expect(drawnEffects(clip({ effectInstances: [{ ...effect('a'), enabled: false }] }), null)).toEqual([])
})

test.each([
  ['bulge', 'text', { center: { x: 0.75, y: 0.9 } }],
  ['bulge', 'image', { center: { x: 0.75, y: 0.9 } }],
  ['cc-radial-blur', 'text', { centerX: 75, centerY: 90 }],
  ['particle-systems', 'text', { producerX: 0.75, producerY: 0.9 }],
] as const)(
  '%s that was put on a clip (%s) has its middle on a title wherever that stands',
  (id, type, seen) => {
    const first: TimelineClip = { id: 'c', type, start: 0, duration: 4, props: { posX: -500, posY: 380 } }
    const added = createEffectInstance(id, beginningOn(first, id, createEditorState()))!
    // Only effects with isMiddleOnClip are moved, so this also needs beginningOn to set it. A
    // middle of 0.5, 0.5 moved by 0.25, 0.4 is seen at 0.75, 0.9, or at 75 and 90 where an effect
    // counts in percent.
    const [drawn] = withSeenMiddle([added], { x: 0.25, y: 0.4 })
    expect(drawn!.params).toMatchObject(seen)
  },
)

test('a table from a file comes before all, and a key’s mask is no part of the film', () => {
  const key = { ...effect('hslSecondary'), params: { showMask: true, hueShift: 9 } }
  const graded = clip({
    effectInstances: [effect('liftGammaGain'), key],
    props: { simpleColor: { lut: { table: 'lut-2' } } },
  })
  // The table has order -1000. The other two share order 0, so their places in the clip's list
  // decide, and the key itself is left out.
  expect(effectsBefore('hslSecondary', graded).map(({ effectId }) => effectId)).toEqual([
    'importedLut',
    'liftGammaGain',
  ])
  expect(withoutViews([key])[0]!.params).toEqual({ showMask: false, showKey: false, hueShift: 9 })
})

test('what an effect shows of its choice is not graded', () => {
  const key = { ...effect('hslSecondary'), params: { showMask: true } }
  const simpleColor = { adjust: { effects: { fade: 80 } }, lut: { table: 'lut-2' } }
  const seen = upToView(drawnEffects(clip({ effectInstances: [key], props: { simpleColor } }), null))
  // The key's order is 0, so fade at 950 falls away and the table at -1000 stays. The list is
  // filtered, not sorted, which is why the key still stands first.
  expect(seen.map(({ effectId }) => effectId)).toEqual(['hslSecondary', 'importedLut'])
})

test.each<[string, Record<string, unknown>, object | undefined]>([
  ['nothing for a retouch that is off', { fineTuning: { retouch: { face: { smoothing: 60 } } } }, undefined],
  [
    'smooth skin',
    { fineTuning: { retouch: { enabled: true, face: { smoothing: 60 } } } },
    { luminance: 60, color: 60, radius: 3 },
  ],
  [
    'smooth skin in a noisy picture by one effect',
    {
      fineTuning: { retouch: { enabled: true, face: { smoothing: 60 } } },
      quality: { denoise: { enabled: true, strength: 80, preserveDetail: 100 } },
    },
    { luminance: 80, color: 100, radius: 3 },
  ],
])('the settings of a clip draw %s', (_, props, params) => {
  // Comparing whole lists also proves the number of effects: skin smoothing and noise removal
  // together must give one, not two.
  expect(drawnEffects(clip({ props }), null).map((drawn) => drawn.params)).toEqual(params ? [params] : [])
})

/** A dark room with a door that stands a little open: brighter from the ninth column on. */
const room = () => {
  const data = new Uint8ClampedArray(16 * 16 * 4)
  // Every fourth byte is alpha and stays opaque; i >> 2 is the pixel's number and its remainder by
  // 16 the column. Byte 32 belongs to pixel 8, in column 8, and becomes 40.
  for (let i = 0; i < data.length; i++) data[i] = (i & 3) === 3 ? 255 : (i >> 2) % 16 < 8 ? 12 : 40
  return { width: 16, height: 16, data }
}

test.each([
  ['at its start', {}],
  ['at its most', { intensity: 100, sharpness: 100, clarity: 100 }],
  ['for sharpness alone', { intensity: 0, sharpness: 100, clarity: 0 }],
])('an enhanced dark room stays readable, with clearer edges: %s', (_, values) => {
  const quality = { enhance: { enabled: true, ...values } }
  const drawn = applyEffectStack(room(), drawnEffects(clip({ props: { quality } }), null), 0)
  // Red values from the ninth row: one far from the edge, then the two on either side of it.
  const [wall, dark, light] = [0, 7, 8].map((x) => drawn.data[(8 * 16 + x) * 4]!) as [number, number, number]
  expect(wall).toBeGreaterThanOrEqual(12)
  // The step was 28 before, so it has to grow by more than 4; the wall must not sink below its 12
  // meanwhile.
  expect(light - dark).toBeGreaterThan(40 - 12 + 4)
})
