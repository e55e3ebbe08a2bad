import { expect, test } from 'vitest'
import { computeEffectiveScale } from './effectiveScale'

const clip = (id: string, scale: number, parentClipId?: string) => ({ id, props: { scale }, parentClipId })

test('a clip is drawn as large as it and all that lead it are, also in a circle, or cut by somebody else', () => {
  const clips = [clip('a', 200, 'b'), clip('b', 50, 'a')]
  expect(computeEffectiveScale(clips[0]!, clips, 2)).toBe(4)
  expect(computeEffectiveScale(clip('c', 100, 'b'), [clip('b', 300)])).toBe(3)
  expect(computeEffectiveScale(clip('c', 100, 'b'), [clip('b_a', 300)])).toBe(3)
  expect(computeEffectiveScale({ id: 'd', props: { scaleX: -300, scaleY: 100 } })).toBe(3)
})
