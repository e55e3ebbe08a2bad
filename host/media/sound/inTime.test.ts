import { rm } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { ffmpegHandler } from '..'

const media = prepareTestMedia()
const FPS = 25
const x264 = ['-c:v', 'libx264', '-preset', 'veryfast']

// Coders begin a moment before what they are given: some files count that moment, and their pictures come later by it.
test.each([
  ['film.mp4', x264],
  ['recording.mkv', [...x264, '-c:a', 'aac']],
  ['flash.flv', [...x264, '-ar', '44100']],
  ['camera.ts', x264],
  ['camera.mts', [...x264, '-c:a', 'ac3']],
  ['windows.wmv', ['-c:v', 'wmv2', '-q:v', '2']],
  ['disc.mpg', ['-c:v', 'mpeg2video', '-q:v', '2', '-bf', '2']],
  [
    'browser.webm',
    ['-c:v', 'libvpx', '-threads', '1', '-deadline', 'realtime', '-cpu-used', '8', '-c:a', 'libopus'],
  ],
])('a bang in %s is heard with its flash', async (name, options) => {
  const film = await media.make(
    name,
    ...['-f', 'lavfi', '-i', `color=black:s=64x64:r=${FPS}:d=3,format=yuv420p`],
    ...['-f', 'lavfi', '-i', "aevalsrc='if(gte(t,2),0.5*sin(6283*t),0)':s=48000:d=3"],
    ...['-vf', "geq=lum='if(gte(N,50),235,16)':cb=128:cr=128", ...options],
  )
  const onsetIn = async (answer: { success: boolean; path?: string; error?: string }) => {
    if (!answer.path) throw new Error(answer.error)
    const { onset } = await listen(media, answer.path)
    await rm(answer.path)
    return onset(0)
  }
  const [startS, endS] = [1, 3]
  const heard = [await onsetIn(await ffmpegHandler.extractVideoClip(film, { startS, endS, keepAudio: true }))]
  for (const sourceIn of [0, startS]) {
    const span = { filePath: film, sourceIn, duration: endS - sourceIn }
    const sound = await ffmpegHandler.extractTimelineAudio([span], { sampleRate: 48_000 })
    heard.push((await onsetIn(sound)) + sourceIn - startS)
  }
  const late = heard.map((at) => Math.round(1000 * (at - 1)))
  expect(Math.max(...late.map(Math.abs)), `${late} ms`).toBeLessThan(10)
})
