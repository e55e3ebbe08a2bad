import { spawnSync } from 'node:child_process'
import { constants, mkdtempSync, rmSync } from 'node:fs'
import { open } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { registerExtractionHandlers } from './extraction'
import { registerMeasurementHandlers } from './measurements'

const folder = mkdtempSync(join(tmpdir(), 'zq-gone-'))
beforeAll(async () => {
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  await ffmpegHandler.initialize()
  registerExtractionHandlers()
  registerMeasurementHandlers()
})
afterAll(() => rmSync(folder, { recursive: true }))

/** Somebody reads the pipe: only then can it be opened for writing without waiting. */
async function untilRead(pipe: string) {
  for (;;) {
    const writer = await open(pipe, constants.O_WRONLY | constants.O_NONBLOCK).catch(() => null)
    if (writer) return writer
    await new Promise((again) => setTimeout(again, 20))
  }
}

const PIECE = { startS: 0, endS: 5 }
test.each<[string, (film: string) => unknown[]]>([
  ['ffmpeg:extractVideoClip', (film) => [film, PIECE]],
  ['ffmpeg:extractAudioClip', (film) => [film, PIECE]],
  ['ffmpeg:extractFrame', (film) => [film, { atS: 1 }]],
  ['ffmpeg:extractTimelineAudio', (film) => [[{ filePath: film, duration: 5 }], {}]],
  ['ffmpeg:joinVideoChunks', (film) => [[film], {}]],
  ['ffmpeg:measureLoudness', (film) => [film, {}]],
  ['ffmpeg:shotStarts', (film) => [film, {}]],
  ['ffmpeg:measureMotion', (film) => [film, {}]],
])('%s ends with the page that asked for it', async (message, args) => {
  // A film whose pictures never come.
  const pipe = join(folder, `${message.slice(7)}.mp4`)
  spawnSync('mkfifo', [pipe])
  const page = new AbortController()
  const answer = runHandler({ gone: page.signal } as Sender, message, args(pipe))
  const writer = await untilRead(pipe)
  page.abort()
  expect(await answer).toMatchObject({ success: false })
  await writer.close()
})
