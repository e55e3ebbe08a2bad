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
const [source, memory] = ['numbered.mp4', 'memory'].map((name) => join(folder, name)) as [string, string]
const COLOURS = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709']

let app: RunningApp

beforeAll(async () => {
  app = await startApp({ devPage: 'preview', projectsRoot: folder, env: { ZRQ_MEMORY_FACTS: memory } })
  const grey = `color=black:s=32x18:r=${fps}:d=${seconds},geq=lum='20+4*N':cb=128:cr=128`
  const format = ['-preset', 'ultrafast', '-pix_fmt', 'yuv420p', ...COLOURS]
  ffmpeg('-f', 'lavfi', '-i', `${grey},scale=${width}x${height}`, ...format, source)
})
afterAll(() => app?.stop())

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

test.each([
  ['H.264 as it was recorded', 'h264', {}, 4],
  ['H.264 with a larger picture', 'h264', { props: { scale: 150 } }, 8],
  ['H.265', 'h265', {}, 4],
])(
  'a 4K film in %s is whole on a small notebook that ends its encoders',
  async (name, codecWord, clip, gigabytes) => {
    // The open editor and the system take the half.
    writeFileSync(memory, `MemAvailable: ${(gigabytes / 2) * 1024 ** 2} kB`)
    const payload = payloadOf({
      width,
      height,
      fps,
      seconds,
      tracks: [[{ type: 'video', mediaId: 'm', duration: seconds, ...clip }]],
      media: [
        {
          id: 'm',
          name: 'm',
          type: 'video',
          fps,
          duration: seconds,
          width,
          height,
          url: toLocalMediaUrl(source),
        },
      ],
    })
    const request = requestOf(payload, join(folder, `${name}.mp4`), { encoder: { codecWord } })
    let hasEnded = false
    const film = makeFilm(app, request).finally(() => (hasEnded = true))
    let [killed, most] = [0, 0]
    for (; !hasEnded; await sleep(10)) {
      const running = encoders()
      most = Math.max(most, running.length)
      if (running.length > 0 && killed < 3) {
        process.kill(running[0]!, 'SIGKILL')
        killed++
      }
    }
    expect(await film).toMatchObject({ success: true })
    expect(killed).toBe(3)
    expect(most).toBeLessThanOrEqual(codecWord === 'h265' ? 1 : gigabytes)
    expect(numbersIn(request.outputPath)).toEqual(Array.from({ length: fps * seconds }, (_, frame) => frame))
  },
)
