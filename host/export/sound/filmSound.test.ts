import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { SOUND_FILES } from '../encoding/codecs'
import { prepareFilmSound } from './filmSound'

test.each([
  ['a mix that breaks off', () => Promise.reject(new Error('No space left on device')), true],
  ['nothing to hear', () => Promise.resolve(null), false],
])('%s leaves a silent film; people are told of lost sound: %s', async (_, evaluate, isMissing) => {
  const folder = mkdtempSync(join(tmpdir(), 'film-sound-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const payload = { tracks: [], media: [], editorState: {}, startSec: 0, endSec: 1 }
  const mixIn = prepareFilmSound(payload as never, {
    shell: { route() {} } as never,
    folder,
    codec: SOUND_FILES['.wav']!,
    log() {},
    signal: new AbortController().signal,
  })
  const window = { window: { evaluate }, lost: new Promise(() => {}), state: { gone: null } }
  expect(await mixIn(window as never, 1)).toEqual({ path: null, isMissing, skipped: [] })
})
