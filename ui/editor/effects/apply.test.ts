import { expect, test } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { applyEffectToClips } from '.'

test.each([
  ['a name in the lower third', 'text', 'bulge', { center: { x: 0.24, y: 0.85 } }],
  ['a name in the lower third', 'text', 'cc-radial-blur', { centerX: 24, centerY: 85 }],
  ['a name in the lower third', 'text', 'lensFlare', { centerX: 25, centerY: 25 }],
  ['a small picture there', 'image', 'bulge', { center: { x: 0.5, y: 0.5 } }],
])('over %s (%s) %s begins where that is seen', (_, type, effect, params) => {
  const clips = [{ id: 't', type, start: 0, duration: 4, props: { posX: -500, posY: 380 } }]
  const state = { tracks: [{ clips }], canvasWidth: 1920, canvasHeight: 1080 }
  const applied: EditorAction[] = []
  const editor = { getState: () => state, apply: (actions: EditorAction[]) => void applied.push(...actions) }
  applyEffectToClips(editor as never, ['t'], effect)
  expect(applied).toMatchObject([{ payload: { clipId: 't', effectInstance: { params } } }])
})
