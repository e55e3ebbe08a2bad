import { execFileSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { type RunningApp, startApp } from './app'

let app: RunningApp

/** A film whose grey level tells the number of its frame. */
function numberedFilm(fps: string, seconds = 11): string {
  const folder = join(app.projectsRoot, 'film')
  mkdirSync(folder, { recursive: true })
  const path = join(folder, `${fps.replace('/', '-')}.mp4`)
  const picture = `color=black:s=320x180:r=${fps}:d=${seconds},geq=lum='20+2*mod(N,100)':cb=128:cr=128`
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    '-f',
    'lavfi',
    '-i',
    picture,
    '-c:v',
    'libx264',
    '-pix_fmt',
    'yuv420p',
    path,
  ])
  return path
}

const numberOf = (grey: number) => Math.round(((grey * 219) / 255 + 16 - 20) / 2)

beforeAll(async () => {
  app = await startApp({ devPage: 'preview' })
  await app.page.waitForFunction('globalThis.preview')
})
afterAll(() => app.stop())

describe('an export steps through exact frames', () => {
  test.each([
    ['30', 30],
    ['24', 24],
    ['30000/1001', 29.97],
    ['60', 60],
  ])('of a film with %s frames a second', async (rate, fps) => {
    const path = numberedFilm(rate)
    const greys = await app.page.evaluate(
      async (path, fps) => {
        const { preview } = globalThis as any
        const clip = { id: 'a', type: 'video', mediaId: 'm', start: 0, duration: 10.5 }
        preview.show(
          {
            fps,
            tracks: [{ id: 't1', name: 'Main Track', type: 'video', clips: [clip] }],
            media: [{ id: 'm', name: 'm', type: 'video', path, fps, duration: 11 }],
          },
          true,
        )
        const exact = fps % 1 ? 30000 / 1001 : fps
        const greys: number[] = []
        for (let frame = 0; frame < 300; frame++) {
          preview.seek(frame / exact)
          await preview.api.settle({ untilShown: false })
          const canvas = document.querySelector('canvas')!
          greys.push(canvas.getContext('2d')!.getImageData(160, 90, 1, 1).data[0]!)
        }
        return greys
      },
      path,
      fps,
    )
    expect(greys.map(numberOf)).toEqual(greys.map((_, frame) => frame % 100))
  })
})
