import { rm } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { ffmpegHandler } from '..'
import { generateWaveform } from '../cache/waveforms'
import { AudioConformer } from './conformer'

const media = prepareTestMedia()
const FPS = 25
type Waveform = { rms: number[]; duration: number }
const x264 = ['-c:v', 'libx264', '-preset', 'veryfast']

// Coders begin a moment before what they are given: some files count that moment, and their pictures come later by it.
test.each<[string, string[], late?: number]>([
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
  // A radio microphone that was switched on later.
  ['late.mp4', x264, 1.5],
  ['late.ts', x264, 1.5],
  ['late.mpg', ['-c:v', 'mpeg2video', '-q:v', '2', '-bf', '2'], 1.5],
])('a bang in %s is heard, drawn and played with its flash', async (name, options, late = 0) => {
  const film = await media.make(
    name,
    ...['-f', 'lavfi', '-i', `color=black:s=64x64:r=${FPS}:d=3,format=yuv420p`],
    ...(late ? ['-itsoffset', `${late}`] : []),
    ...['-f', 'lavfi', '-i', `aevalsrc='if(gte(t,${2 - late}),0.5*sin(6283*t),0)':s=48000:d=${3 - late}`],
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
  const copy = await new AudioConformer().conform(name, film, media.folder)
  heard.push((await onsetIn({ ...copy, path: copy.success ? copy.conformedPath : undefined })) - startS)
  const { rms, duration } = (await generateWaveform(media.folder, name, film)) as Waveform
  heard.push((duration * rms.findIndex((level) => level > 0.1)) / rms.length - startS)
  const misses = heard.map((at) => Math.round(1000 * (at - 1)))
  expect(Math.max(...misses.map(Math.abs)), `${misses} ms`).toBeLessThan(10)
})
