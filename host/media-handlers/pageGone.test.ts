import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { runHandler, type Sender } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { registerConversionHandlers } from './conversions'
import { registerExtractionHandlers } from './extraction'
import { registerMeasurementHandlers } from './measurements'

const folder = mkdtempSync(join(tmpdir(), 'zq-gone-'))
const film = join(folder, 'endless.mp4')
const started = join(folder, 'started')

/** FFmpeg with a film whose pictures never come, by its name or by a list; what else is asked of it works. */
const HANGING = `#!/bin/sh
case "$*" in
  *endless.mp4* | *.txt*) echo $$ > "${started}"; exec sleep 600 ;;
  *) PATH="\${PATH#*:}"; exec ffmpeg "$@" ;;
esac`

beforeAll(async () => {
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=size=64x64:duration=5']
  const sound = ['-f', 'lavfi', '-i', 'sine=duration=5']
  expect(spawnSync('ffmpeg', [...picture, ...sound, film]).status).toBe(0)
  mkdirSync(join(folder, 'bin'))
  writeFileSync(join(folder, 'bin/ffmpeg'), HANGING, { mode: 0o755 })
  vi.stubEnv('PATH', [join(folder, 'bin'), process.env.PATH].join(delimiter))
  for (const level of ['log', 'error'] as const) vi.spyOn(console, level).mockImplementation(() => {})
  await ffmpegHandler.initialize()
  registerConversionHandlers()
  registerExtractionHandlers()
  registerMeasurementHandlers()
})
afterAll(() => rmSync(folder, { recursive: true }))

const isRunning = (pid: number) => {
  try {
    return process.kill(pid, 0)
  } catch {
    return false
  }
}

async function endsBy(end: (page: AbortController) => unknown, message: string, args: unknown[]) {
  rmSync(started, { force: true })
  const page = new AbortController()
  const answer = runHandler({ gone: page.signal } as Sender, message, args)
  await vi.waitUntil(() => existsSync(started) && readFileSync(started, 'utf8').endsWith('\n'), 20_000)
  await end(page)
  expect(await answer).toMatchObject({ success: false })
  expect(isRunning(Number(readFileSync(started, 'utf8')))).toBe(false)
}

const PIECE = { startS: 0, endS: 5 }
const COPY = join(folder, 'copy.mp4')
test.each<[string, (film: string) => unknown[]]>([
  ['ffmpeg:extractVideoClip', (film) => [film, PIECE]],
  ['ffmpeg:extractAudioClip', (film) => [film, PIECE]],
  ['ffmpeg:extractFrame', (film) => [film, { atS: 1 }]],
  ['ffmpeg:extractTimelineAudio', (film) => [[{ filePath: film, duration: 5 }], {}]],
  ['ffmpeg:joinVideoChunks', (film) => [[film], {}]],
  ['ffmpeg:measureLoudness', (film) => [film, {}]],
  ['ffmpeg:shotStarts', (film) => [film, {}]],
  ['ffmpeg:measureMotion', (film) => [film, {}]],
  ['ffmpeg:conformVFR', (film) => [film, COPY, 25]],
])('%s ends with the page that asked for it', (message, args) =>
  endsBy((page) => page.abort(), message, args(film)),
)

test.each([
  ['ffmpeg:conformVFR', 25],
  ['ffmpeg:interpretFootage', { conformFrameRate: 12 }],
])('%s ends when its user gives it up', (message, how) =>
  endsBy(() => runHandler({} as Sender, 'ffmpeg:cancelConversion', [film]), message, [film, COPY, how]),
)
