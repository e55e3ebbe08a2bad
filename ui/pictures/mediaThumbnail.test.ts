/*
 * Asks for thumbnails of two media with one id but different paths while the stubbed host names
 * the same picture file for both, and expects two different results.
 */
import { expect, test, vi } from 'vitest'
import { mediaThumbnail } from './mediaThumbnail'

test('the card of footage that is read in another way shows that, though its small picture lies where it did', async () => {
  const getThumbnail = async () => ({ success: true, path: '/p/cache/frame_0001.jpg' })
  vi.stubGlobal('desktopApi', { cacheAPI: { getThumbnail } })
  const pictures = ['/p/a.mp4', '/p/a_read.mp4'].map((path) =>
    mediaThumbnail({ id: 'a', name: 'a', type: 'video', path, url: path, size: 5 }, '/p'),
  )
  expect(new Set(await Promise.all(pictures)).size).toBe(2)
})
