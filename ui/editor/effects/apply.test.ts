/*
 * Checks where and how strongly an effect begins on a clip, and when the stabilizer opens. The
 * effect tests hand `applyEffectToClips` a bare state and look at the actions that it passes to
 * `apply`, so no real editor is needed. The stabilizer test counts how often its dialog is asked
 * for.
 */
import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { project, track } from '@/common/editing/testing'
import { clip } from '@/common/project/testing'
import { applyEffectToClips, openStabilizer } from '.'

const HD = { width: 1920, height: 1080 }

// Each case names the picture, the type of clip, the effect and the parameters expected; the size
// of the canvas is HD unless given. A film of 1920 × 1080 that covers 1080 × 1920 shows only about
// 34 to 66 percent of its width, so a `centerX` of 42 lies a quarter of the way across what is
// seen.
test.each<[string, string, string, object, typeof HD?]>([
  ['a name in the lower third', 'text', 'bulge', { center: { x: 0.5, y: 0.5 }, isMiddleOnClip: true }],
  ['a name in the lower third', 'text', 'cc-radial-blur', { centerX: 50, centerY: 50, isMiddleOnClip: true }],
  ['a name in the lower third', 'text', 'lensFlare', { centerX: 50, centerY: 50, isMiddleOnClip: true }],
  ['a name in the lower third', 'text', 'particle-systems', { producerX: 0.5, producerY: 0.5 }],
  ['a small picture there', 'image', 'bulge', { center: { x: 0.5, y: 0.5 } }],
  ['a wide film that fills an upright one', 'video', 'lensFlare', { centerX: 42, centerY: 25 }],
  ['a wide film that fills an upright one', 'video', 'write-on', { startPoint: { x: 1223, y: 711 } }],
  ['a photo in 4K', 'image', 'fast-box-blur', { radius: 20, iterations: 3 }, { width: 3840, height: 2160 }],
])('over %s (%s) %s begins where that is seen, as large as in HD', (_, type, effect, params, size = HD) => {
  // The type alone decides the scene: videos fill an upright canvas, everything else stands off
  // the middle of a wide one.
  const isUpright = type === 'video'
  const props = isUpright ? { fitMode: 'cover' } : { posX: -500, posY: 380 }
  const clips = [{ id: 't', type, mediaId: 'm', start: 0, duration: 4, props }]
  const [canvasWidth, canvasHeight] = isUpright ? [1080, 1920] : [size.width, size.height]
  const media = [{ id: 'm', width: 1920, height: 1080 }]
  const state = { tracks: [{ clips }], media, canvasWidth, canvasHeight }
  const applied: EditorAction[] = []
  // Only the two members that the function takes are there, hence the cast below.
  const editor = { getState: () => state, apply: (actions: EditorAction[]) => void applied.push(...actions) }
  applyEffectToClips(editor as never, ['t'], effect)
  // Compares just the parameters listed, but the array must hold exactly one action.
  expect(applied).toMatchObject([{ payload: { clipId: 't', effectInstance: { params } } }])
})

test('a preset is as strong in 4K as in HD', () => {
  const clips = [{ id: 'c', type: 'image', start: 0, duration: 4 }]
  const state = { tracks: [{ clips }], media: [], canvasWidth: 3840, canvasHeight: 2160 }
  const apply = vi.fn<(actions: EditorAction[]) => void>()
  applyEffectToClips({ getState: () => state, apply } as never, ['c'], 'blur', { radius: 25 })
  // The canvas is 3840 wide, twice HD, so a radius of 25 has to arrive as 50.
  expect(apply.mock.calls[0]![0]).toMatchObject([{ payload: { effectInstance: { params: { radius: 50 } } } }])
})

test.each([
  ['opens for a clip', false, 1],
  ['leaves a locked clip alone, which it would measure in vain', true, 0],
])('the stabilizer %s', (_, locked, times) => {
  const state = project([track('v', [clip('c', 0, 4, { locked })])])
  const setShowStabilization = vi.fn()
  openStabilizer({ getState: () => state, dispatch: vi.fn(), setShowStabilization }, 'c')
  expect(setShowStabilization).toHaveBeenCalledTimes(times)
})
