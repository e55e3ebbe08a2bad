/*
 * Checks how a single request is judged: which ones are refused and with which code, which size
 * the film gets, and whether the surroundings of the application change its frames. Most requests
 * start from a good timeline with one thing altered, so the answer can be traced to that change.
 * The shared application renders them, except where environment variables matter, since those are
 * set at the start.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { TimelineClip } from '@/common/project'
import { startApp } from './app'
import { numbersIn, sizeOf } from './measure'
import { withNumberedFilm } from './numberedFilm'

const { folder, timelineOf, requestOf, render, leftovers } = withNumberedFilm()

const title: Partial<TimelineClip> = {
  type: 'text',
  mediaId: undefined,
  duration: 4,
  props: { text: 'Zerquill', fontSize: 60, color: '#ffffff' },
}

test('a film that would miss a clip is not made, and the clip is named', async () => {
  const payload = timelineOf([[{ duration: 2, title: 'Interview' }]])
  // The clip keeps its medium, but the address now leads to a file that was never made. The error
  // has to carry the clip's title, not just the path.
  payload.media[0]!.url = toLocalMediaUrl(join(folder(), 'gone.mp4'))
  const request = requestOf(payload)
  expect(await render(request)).toMatchObject({
    success: false,
    code: 'ENCODE_FAILED',
    error: expect.stringContaining('Interview'),
  })
  await expect.poll(() => leftovers()).toEqual([])
  expect(existsSync(request.outputPath)).toBe(false)
})

// Each side goes down to the next even number: 643x361 becomes 642x360, while 180x320 stays. With
// `scaleTo`, the film takes that size instead of the canvas's.
test.each([
  ['an odd canvas', { width: 643, height: 361 }, {}, '642x360'],
  ['a small canvas', { width: 180, height: 320 }, {}, '180x320'],
  [
    'another size than the canvas',
    { width: 640, height: 360 },
    { scaleTo: { width: 1280, height: 720 } },
    '1280x720',
  ],
])('%s', async (_name, size, changes, expected) => {
  const request = requestOf(timelineOf([[{ duration: 1 }]], size), changes)
  expect(await render(request)).toMatchObject({ success: true })
  expect(sizeOf(request.outputPath)).toBe(expected)
})

// An empty job id gets the same code as a bad path, while a codec that doesn't fit the container
// gets ENCODE_FAILED.
test.each([
  ['a relative path', { outputPath: 'film.mp4' }, 'BAD_PATH'],
  ['another kind of file', { outputPath: '/tmp/film.avi' }, 'BAD_PATH'],
  ['no job', { jobId: '' }, 'BAD_PATH'],
  ['ProRes in an MP4 file', { encoder: { codecWord: 'prores' } }, 'ENCODE_FAILED'],
])('%s is refused', async (_name, changes, code) => {
  const request = requestOf(timelineOf([[{ duration: 1 }]]), changes)
  expect(await render(request)).toMatchObject({ success: false, code })
})

test.each([
  ['without virtual screens', { ZRQ_RENDER_SCREENS: '0' }],
  // The browser would look for its screen there.
  ['beside a screen of Wayland', { WAYLAND_DISPLAY: 'wayland-of-a-test', XDG_SESSION_TYPE: 'wayland' }],
])('%s a film has the same frames', async (_, env) => {
  const other = await startApp({ env })
  // A failed expectation must not leave this second application running.
  try {
    const request = requestOf(timelineOf([[title], [{ duration: 4 }]]), { shards: 3 })
    // `render` isn't used here; the request goes to the page of the application that has the
    // changed environment.
    const result = await other.page.evaluate((request) => desktopApi!.exportAPI.wysiwyg(request), request)
    expect(result).toMatchObject({ success: true })
    expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: 120 }, (_, frame) => frame % 50))
    expect(sizeOf(request.outputPath)).toBe('640x360')
  } finally {
    await other.stop()
  }
})
