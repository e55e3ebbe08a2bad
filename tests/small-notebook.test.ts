/*
 * Makes 4K films in an app that is told it has little memory, and ends encoder processes while
 * they work. A polling loop finds the encoders through /proc, notes how many run at once and sends
 * each new one the next signal of the case. The film must still succeed with all its pictures in
 * order, and the number of encoders must stay within what the memory allows.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg, testFolder } from './helpers'
import { numbersIn } from './measure'

const [width, height, fps, seconds] = [3840, 2160, 30, 1]
const folder = testFolder('small-notebook')
/**
 * The app gets the path of the memory file at its start, while each case writes the content before
 * its film: 4 GB, halved, become 2097152 kB.
 */
const [source, memory] = ['numbered.mp4', 'memory'].map((name) => join(folder, name)) as [string, string]
const COLOURS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview', projectsRoot: folder, env: { ZRQ_MEMORY_FACTS: memory } })
  // Each picture has its own shade, from luma 20 for the first to 20 + 4 * 29 = 136 for the last.
  const grey = `color=black:s=32x18:r=${fps}:d=${seconds},geq=lum='20+4*N':cb=128:cr=128`
  const format = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p', ...COLOURS]
  ffmpeg('-f', 'lavfi', '-i', `${grey},scale=${width}x${height}`, ...format, source)
})
afterAll(() => app?.stop())

/**
 * Processes may end between being listed and being read. Empty text then counts as no children, or
 * as a command line that doesn't match.
 */
const read = (path: string) => {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return '' // it has ended
  }
}

/** The encoders of a film's pieces that run now. */
const encoders = () =>
  readdirSync(`/proc/${app.host.pid}/task`)
    .flatMap((thread) => read(`/proc/${app.host.pid}/task/${thread}/children`).split(' '))
    .filter((child) => /ffmpeg.*\.seg/s.test(read(`/proc/${Number(child)}/cmdline`)))
    .map(Number)

const KILLED = Array<NodeJS.Signals>(3).fill('SIGKILL')

test.each<[string, string, object, number, NodeJS.Signals[]]>([
  ['H.264 as it was recorded', 'h264', {}, 4, KILLED],
  // Asked to end, FFmpeg says that it could not do its work.
  ['H.264 of which FFmpeg can’t make a piece', 'h264', {}, 4, ['SIGTERM', 'SIGTERM']],
  ['H.264 with a larger picture', 'h264', { props: { scale: 150 } }, 8, KILLED],
  ['H.265', 'h265', {}, 4, KILLED],
])('a 4K film in %s is whole on a small notebook', async (name, codecWord, clip, gigabytes, signals) => {
  // The open editor and the system take the half.
  writeFileSync(memory, `MemAvailable: ${(gigabytes / 2) * 1024 ** 2} kB`)
  const medium = { id: 'm', name: 'm', type: 'video', fps, duration: seconds, width, height }
  const payload = payloadOf({
    width,
    height,
    fps,
    seconds,
    tracks: [[{ type: 'video', mediaId: 'm', duration: seconds, ...clip }]],
    media: [{ ...medium, url: toLocalMediaUrl(source) }],
  })
  const request = requestOf(payload, join(folder, `${name}.mp4`), { encoder: { codecWord } })
  // Set on failure too, or the loop below would never end.
  let hasEnded = false
  const film = makeFilm(app, request).finally(() => (hasEnded = true))
  const ended = new Set<number>()
  let most = 0
  for (; !hasEnded; await sleep(10)) {
    const running = encoders()
    most = Math.max(most, running.length)
    // An encoder that was sent a signal can still be listed for a moment, so its number is kept to
    // spare it a second one.
    const next = running.find((encoder) => !ended.has(encoder))
    if (!next || ended.size === signals.length) continue
    process.kill(next, signals[ended.size])
    ended.add(next)
  }
  expect(await film).toMatchObject({ success: true })
  // Every signal of the case has met an encoder of its own.
  expect(ended.size).toBe(signals.length)
  expect(most).toBeLessThanOrEqual(codecWord === 'h265' ? 1 : gigabytes)
  // A lost piece would leave a gap in the numbers 0 to 29, and one used twice would repeat some.
  expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: fps * seconds }, (_, frame) => frame))
})
