/*
 * Checks which file name stands beside a clip's title, and which badge a speed curve gives a clip.
 */
import { expect, test } from 'vitest'
import { clip } from '@/common/editing/testing'
import { clipBadges } from './badges'
import type { ClipFacts } from './clipFacts'
import { fileBeside } from './names'

// The third title ends in "…" and the file starts with the rest of it, so the file would say
// nothing new.
test.each([
  ['Kamera.mp4', 'Kamera.mp4', null],
  ['Begrüßung', 'Kamera.mp4', 'Kamera.mp4'],
  // As the clips of a made film are called.
  ['Toni, too well dressed for …', 'Toni, too well dressed for this room', null],
  ['Begrüßung', undefined, null],
])('beside “%s” stands of its file %s: %s', (title, file, expected) => {
  expect(fileBeside(title, file)).toBe(expected)
})

test.each([
  [1, undefined],
  [2, 'f(x)'],
])('a clip whose curve stays at %d is marked with %s', (v, text) => {
  // Both points have the same value, so the speed is constant although the mode is a curve; at 1
  // no badge is expected.
  const points = [0, 1].map((t) => ({ t, v }))
  const speed = { mode: 'curve' as const, rate: 1, curve: { points, easing: 'linear' as const } }
  const facts = { linkedVideos: new Set(), linkedAudios: new Set() } as unknown as ClipFacts
  const badges = clipBadges({ clip: clip('a', 0, 4, { speed }), media: undefined, facts, wrongCode: '' })
  expect(badges?.right[0]?.text).toBe(text)
})
