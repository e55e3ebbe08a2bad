import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { ffmpegHandler } from '..'

const media = prepareTestMedia()

test('a strip has the picture of each of its moments', async () => {
  const grey = "geq=lum='20+2*N':cb=128:cr=128"
  const black = ['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=4']
  const film = await media.make('strip.mp4', ...black, '-vf', grey, '-pix_fmt', 'yuv420p')
  const options = { fromS: 1, toS: 3.5, everyS: 0.7, width: 2, height: 3, isGrey: true }
  const strip = await ffmpegHandler.frameStrip(film, options)
  if (!strip.success) throw new Error(strip.error)
  expect(strip.times).toEqual([1, 1.7, 2.4, 3.1])
  expect(strip.data).toHaveLength(4 * 6)
  // Grey levels are spread from 16–235 to 0–255.
  const level = (time: number) => ((20 + 2 * Math.floor(time * 25 + 1e-6) - 16) * 255) / 219
  for (const [at, time] of strip.times.entries())
    expect(Math.abs(strip.data[at * 6]! - level(time))).toBeLessThan(2)
  expect(await ffmpegHandler.frameStrip(film, { ...options, fromS: 90, toS: 92 })).toMatchObject({
    success: false,
  })
})
