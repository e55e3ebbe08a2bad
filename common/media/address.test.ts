/*
 * Checks that paths survive the way into a local media address and back, except that Windows paths
 * return with forward slashes.
 */
import { expect, test } from 'vitest'
import { filePathOf, toLocalMediaUrl } from './address'

test('paths become local media addresses and back', () => {
  const address = 'local-media://C%3A%2FClips%2Fa%20b.mp4'
  expect(toLocalMediaUrl('C:\\Clips\\a b.mp4')).toBe(address)
  expect(filePathOf(address)).toBe('C:/Clips/a b.mp4')
  expect(toLocalMediaUrl('https://x.de/a.mp4')).toBe('https://x.de/a.mp4')
  expect(toLocalMediaUrl('')).toBeNull()
  // On other systems it is a letter of a name.
  expect(filePathOf(toLocalMediaUrl('/home/a/Teil 1\\2/b.mp4'))).toBe('/home/a/Teil 1\\2/b.mp4')
  // The last escape is cut short, so decoding fails and the text after the prefix comes back
  // undecoded.
  expect(filePathOf('local-media://%E0%A4%A')).toBe('%E0%A4%A')
})
