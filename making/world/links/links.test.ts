import { afterEach, expect, test, vi } from 'vitest'
import { loadStretch } from '.'

afterEach(() => vi.unstubAllGlobals())

test.each([
  ['de', { language: 'de' }],
  [undefined, {}],
])('a stretch of a video that was loaded with the sound %s', async (language, sound) => {
  const download = vi.fn(async () => ({ success: true, path: '/store/piece.mp4' }))
  const urlForPath = async () => ({ success: true, url: 'https://site/a', language })
  vi.stubGlobal('desktopApi', { link: { download, urlForPath, cancel: async () => {} } })
  const section = { startS: 1, endS: 3 }
  await loadStretch('https://site/a', section, undefined, '/store/a.mp4')
  expect(download).toHaveBeenCalledWith('https://site/a', { section, ...sound, jobId: expect.any(String) })
})
