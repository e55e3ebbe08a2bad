/*
 * Checks how a clip's masks are drawn, fitted to a picture, edited point by point and kept apart
 * from the masks that limit an effect. Most tests hand small clips straight to the helpers. Those
 * about effects and the pen run real actions through an editor history made from a tiny project
 * and look at the state it ends in. Nothing is rendered: layers, outlines, ids and recorded calls
 * are compared.
 */
import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { createEditorHistory } from '@/common/editing/history/history'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { EffectInstance } from '@/common/project'
import type { ToolHand } from '@/ui/editor/commands'
import { inAllOutlines } from '@/ui/editor/preview'
import { defaultEllipseMaskVertices, maskPointsAt } from '@/ui/render/geometry'
import { cuttingMasks, DEFAULT_CLIP_MASK, drawMasks } from '@/ui/render/masks'
import { drawnPictureOf } from '../picture/useSourceSize'
import { chosenShape } from './chosenShape'
import { drawMask } from './drawMask'

const mask = (id: string) => ({ id, name: id, vertices: defaultEllipseMaskVertices() })
const effect = (instanceId: string, effectId: string, maskIds: string[] = []): EffectInstance => ({
  instanceId,
  effectId,
  name: effectId,
  enabled: true,
  params: {},
  keyframes: {},
  maskIds,
})
test('a mask that lets less and less through lets nothing through at the end', () => {
  // The layer has to stay in the list with its opacity of 0. Arrays must have equal length in
  // toMatchObject, so a mask that is dropped once it is invisible would fail here.
  const faded = clip('A', 0, 4, { bezierMasks: [{ ...mask('cut'), opacity: 0 }] })
  expect(drawMasks(cuttingMasks(faded), { width: 16, height: 9 }, 0)!.layers).toMatchObject([{ opacity: 0 }])
})

const wide = { width: 1920, height: 1080 }
// The scale is the picture's shorter side over the frame's: 1080 / 1080 = 1 and 607.5 / 1080 =
// 0.5625. In the last row the mask is already enabled, so chosenShape keeps its transform, though
// the picture is the upright one.
test.each([
  ['all of a wide picture', wide, {}, 1],
  ['an upright one', { width: 607.5, height: 1080 }, {}, 0.5625],
  ['what somebody has made larger', { width: 607.5, height: 1080 }, { enabled: true }, 1],
])('a chosen shape fits into %s', (_, picture, before, scale) => {
  const mask = { ...DEFAULT_CLIP_MASK, ...before }
  expect(chosenShape(mask, 'circle', picture, wide)).toMatchObject({ enabled: true, transform: { scale } })
})

test('a mask that is chosen for a shape is as large as that', () => {
  const bar = clip('A', 0, 4, { type: 'shape', props: { shape: { width: 540, height: 60 } } })
  // A scale of 0.5 is 540 / 1080, so the picture's shorter side has to count as the bar's width
  // here and not as its height of 60.
  const picture = drawnPictureOf(project([track('v', [bar])]), bar)
  expect(chosenShape(DEFAULT_CLIP_MASK, 'circle', picture, wide)?.transform.scale).toBe(0.5)
})

test.each([
  ['that stands still', undefined],
  ['that follows something', [0, 0.04, 2]],
])('a mask %s changes all along when a point gets softer or is removed', (_, times) => {
  const drawn = mask('cut')
  const keyframes = times && { vertices: times.map((time) => ({ time, vertices: drawn.vertices })) }
  // Reads the outline at seconds 0, 1 and 3 of a clip of 4, which is on the first keyframe,
  // between two of them and after the last. A change that reached only one outline would show as
  // an odd number among the three.
  const seen = (change: Parameters<typeof inAllOutlines>[2]) =>
    [0, 1, 3].map((time) =>
      maskPointsAt({ ...drawn, ...inAllOutlines({ ...drawn, keyframes }, 4, change) }, time),
    )
  // All keyframes share one array of vertices, so both changes make a new array; editing in place
  // would carry over into the next check.
  const soft = seen((all) => all.with(1, { ...all[1]!, feather: 30 }))
  expect(soft.map((outline) => outline[1]!.feather)).toEqual([30, 30, 30])
  expect(seen((all) => all.toSpliced(1, 1)).map(({ length }) => length)).toEqual([3, 3, 3])
})

const target = { clipId: 'A', instanceId: 'limited' }

test.each<[string, EditorAction[]]>([
  ['is taken away', [{ type: 'REMOVE_EFFECT_INSTANCE', payload: target }]],
  [
    'acts on the whole picture again',
    [{ type: 'UPDATE_EFFECT_INSTANCE', payload: { ...target, updates: { maskIds: [] } } }],
  ],
  [
    'gives way to others',
    [{ type: 'APPLY_EFFECT_STACK', payload: { clipId: 'A', effectInstances: [effect('new', 'sepia')] } }],
  ],
  [
    'gives way to pasted colours',
    [
      { type: 'COPY_COLOR_GRADE', payload: { clipId: 'B' } },
      { type: 'SELECT_CLIP', payload: 'A' },
      { type: 'PASTE_COLOR_GRADE' },
    ],
  ],
])('the picture stays whole when an effect that a mask limited %s', (_, actions) => {
  // An effect names the mask 'limit', so it bounds only that effect, while 'cut' is named by none
  // and cuts the picture. Once the effect lets go of it, 'limit' must not start to cut.
  const masked = clip('A', 0, 4, {
    bezierMasks: [mask('limit'), mask('cut')],
    effectInstances: [effect('limited', 'colorBalance', ['limit'])],
  })
  const history = createEditorHistory(project([track('v2', [masked, clip('B', 4, 4)])]))
  for (const action of actions) history.apply([action])
  const after = clipOf(history.getState(), 'A')
  // The check is strict: a clip without any list of effects would give undefined here, which is
  // not false.
  expect(after.effectInstances?.some(({ maskIds }) => maskIds?.length)).toBe(false)
  expect(cuttingMasks(after).map(({ id }) => id)).toEqual(['cut'])
})

// B runs from 4 to 8. Second 5 is inside it, so no seek is expected; second 1 is not, so one call
// with B's start is.
test.each([
  ['stays on a clip that is seen', 5, []],
  ['goes to one that is not, since nobody could draw on it', 1, [[4]]],
])('for a mask by hand the playhead %s', (_, time, sought) => {
  const history = createEditorHistory(project([track('v1', [clip('A', 0, 4), clip('B', 4, 4)])]))
  const seek = vi.fn()
  const playhead = { getTime: () => time, pause: vi.fn(), seek } as unknown as ToolHand['playhead']
  const dispatch = (action: EditorAction) => void history.apply([action])
  drawMask({ dispatch, getState: history.getState, playhead }, clipOf(history.getState(), 'B'))
  expect(seek.mock.calls).toEqual(sought)
  expect(history.getState()).toMatchObject({ toolMode: 'pen', selectedClipId: 'B' })
})
