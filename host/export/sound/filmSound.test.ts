import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { SOUND_FILES } from '../encoding/codecs'
import { prepareFilmSound } from './filmSound'

const media = [{ id: 'm', type: 'audio', duration: 9, url: 'local-media://%2Fgone.wav' }]
/**
 * Ends at second 2, while the film below runs from 5 to 6, so it is never heard there.
 */
const over = { id: 'a', type: 'audio', mediaId: 'm', start: 0, duration: 2 }

// Only the mix that fails counts as lost sound. An answer of null means that there was nothing to
// hear, even when the timeline has a clip.
test.each([
  ['a mix that breaks off', () => Promise.reject(new Error('No space left on device')), true, []],
  ['nothing to hear', () => Promise.resolve(null), false, []],
  ['a range behind all sounds', () => Promise.resolve(null), false, [over]],
])('%s leaves a silent film; people are told of lost sound: %s', async (_, evaluate, isMissing, clips) => {
  const folder = mkdtempSync(join(tmpdir(), 'film-sound-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const tracks = [{ id: 't', type: 'audio', clips }]
  const payload = { tracks, media, editorState: {}, startSec: 5, endSec: 6 }
  const mixIn = prepareFilmSound(payload as never, {
    shell: { route() {} } as never,
    folder,
    codec: SOUND_FILES['.wav']!,
    log() {},
    signal: new AbortController().signal,
  })
  // The promise for a lost window never settles, so only evaluate can end the wait.
  const window = { window: { evaluate }, lost: new Promise(() => {}), state: { gone: null } }
  expect(await mixIn(window as never, 1)).toEqual({ path: null, isMissing, skipped: [] })
})

test('a mix that measures for many minutes before it writes is no stall, and its progress is told', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'film-sound-'))
  // Faked before the sound is prepared, so that 270 seconds of waiting pass at once.
  vi.useFakeTimers()
  onTestFinished(() => {
    vi.useRealTimers()
    rmSync(folder, { recursive: true, force: true })
  })
  type Answer = (request: object, response: object, url: URL) => Promise<void>
  // Filled when the route is registered, which has to happen before evaluate runs.
  let answer: Answer
  const evaluate = async (question: string) => {
    // The address to post to is read from the script that the page would run.
    const [, address] = /renderAudio\("([^"]+)"/.exec(question)!
    for (const done of [0.2, 0.4, 0.6]) {
      await vi.advanceTimersByTimeAsync(90_000)
      // The body yields nothing: these posts tell progress and bring no sound.
      const request = { method: 'POST', async *[Symbol.asyncIterator]() {} }
      await answer(
        request,
        { writeHead: () => ({ end() {} }) },
        new URL(`http://page${address}?done=${done}`),
      )
    }
    return null
  }
  const told: number[] = []
  const mixIn = prepareFilmSound(
    { tracks: [], media: [], editorState: {}, startSec: 0, endSec: 1 } as never,
    {
      shell: { route: (_: string, route: Answer) => void (answer = route) } as never,
      folder,
      codec: SOUND_FILES['.wav']!,
      log() {},
      onProgress: (done) => told.push(done),
      signal: new AbortController().signal,
    },
  )
  const window = { window: { evaluate }, lost: new Promise(() => {}), state: { gone: null } }
  expect(await mixIn(window as never, 1)).toMatchObject({ isMissing: false })
  expect(told).toEqual([0.2, 0.4, 0.6])
})
