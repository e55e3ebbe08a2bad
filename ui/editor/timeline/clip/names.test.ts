import { expect, test } from 'vitest'
import { fileBeside } from './names'

test.each([
  ['Kamera.mp4', 'Kamera.mp4', null],
  ['Begrüßung', 'Kamera.mp4', 'Kamera.mp4'],
  // As the clips of a made film are called.
  ['Toni, too well dressed for …', 'Toni, too well dressed for this room', null],
  ['Begrüßung', undefined, null],
])('beside “%s” stands of its file %s: %s', (title, file, expected) => {
  expect(fileBeside(title, file)).toBe(expected)
})
