/*
 * Checks that `loadMedia` asks the host again after a failure that may pass, and not after a final
 * one. A message without an HTTP status and the statuses 503 and 429 lead to a second call; 404
 * ends with the first.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadMedia } from './loadMedia'

const film = { success: true, data: new Uint8Array([1]), contentType: 'video/mp4' }

test.each([
  ['no data for 30 s (cdn, 30 s)', 2, true],
  ['Download failed: HTTP 503', 2, true],
  ['Download failed: HTTP 429', 2, true],
  ['Download failed: HTTP 404', 1, false],
])(
  'a film that was paid for is loaded again after "%s" only where that can help',
  async (error, times, ok) => {
    // Only the first call fails, so a second one has to succeed.
    const url = vi.fn().mockResolvedValueOnce({ success: false, error }).mockResolvedValue(film)
    vi.stubGlobal('desktopApi', { download: { url } })
    onTestFinished(() => void vi.unstubAllGlobals())
    expect((await loadMedia('https://cdn.example/film.mp4')).ok).toBe(ok)
    expect(url).toHaveBeenCalledTimes(times)
  },
)
