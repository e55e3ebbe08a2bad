/*
 * Encodes a made-up recording of forty seconds into nine mixes of container and codec, imports
 * each one and checks the length that is noted against what the file in the project really plays.
 * A last test does the same for two streams whose bytes were simply joined. All tests share one
 * project folder, which has to exist with its `assets` folder before the first import and is
 * removed after the last.
 */
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { missingFrom } from '@/host/media'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { importAsset } from './assetRegistry'

const media = prepareTestMedia()
let project = ''
beforeAll(async () => {
  project = await mkdtemp(join(media.folder, 'Film-'))
  await mkdir(join(project, 'assets'))
})
afterAll(() => rm(project, { recursive: true, force: true }))

const SECONDS = 40
/** Hardly anything for half of the time, then a room full of people, and silence before the last second. */
const heard = `if(lt(t,20),0.001*sin(2000*t),if(between(t,38,39),0,0.4*(random(0)-0.5)))`
const SOUND = ['-f', 'lavfi', '-i', `aevalsrc='${heard}':d=${SECONDS}:s=44100`]
const PICTURE = ['-f', 'lavfi', '-i', `testsrc2=s=720x576:r=25:d=${SECONDS}`]
const x264 = ['-c:v', 'libx264', '-preset', 'ultrafast']
/**
 * A quality instead of a fixed bit rate lets the encoder spend few bytes on the quiet half and
 * many on the noise, so file size divided by an early bit rate gives a wrong length.
 */
const changing = (codec: string, quality: string) => ['-ac', '2', '-c:a', codec, '-q:a', quality]
/** As browsers and what is cut off write it: without going back to its head. */
const ENDLESS = ['-f', 'matroska', '-live', '1']

test.each<[string, string[], 'audio' | 'video']>([
  ['index.mp3', [...SOUND, ...changing('libmp3lame', '4')], 'audio'],
  ['no-index.mp3', [...SOUND, ...changing('libmp3lame', '4'), '-write_xing', '0'], 'audio'],
  ['stream.aac', [...SOUND, ...changing('aac', '1')], 'audio'],
  ['voice.webm', [...SOUND, '-c:a', 'libopus', ...ENDLESS], 'audio'],
  ['voice.mp4', [...SOUND, '-c:a', 'aac'], 'audio'],
  ['screen.mkv', [...PICTURE, ...SOUND, ...x264, '-c:a', 'aac', ...ENDLESS], 'video'],
  ['tape.dv', [...PICTURE, ...SOUND, '-pix_fmt', 'yuv420p', '-ar', '48000', '-ac', '2'], 'video'],
  ['old.avi', [...PICTURE, ...SOUND, '-c:v', 'mpeg4', ...changing('libmp3lame', '4')], 'video'],
  ['disc.mpg', [...PICTURE, ...SOUND, '-c:v', 'mpeg2video', '-c:a', 'mp2'], 'video'],
])('%s is as long as it plays, and its last second is heard in its place', async (name, options, type) => {
  const source = await media.make(name, ...options)
  const answer = await importAsset(project, source)
  if (!answer.success) throw new Error(answer.error)
  const { duration, local_path: path, type: found } = answer.metadata
  // Compared as a pair, so that a failure shows both. A missing duration fails as well, as its
  // distance from 40 is then not below 0.2.
  expect([found, Math.abs(duration! - SECONDS) < 0.2]).toEqual([type, true])
  const loudness = async (from: number) => {
    const place = ['-ss', `${from}`, '-i', join(project, path!), '-t', '0.6']
    const bytes = await media.pipe(...place, '-vn', '-ac', '1', '-f', 's16le')
    // The buffer may be a view into a larger one, hence its offset. A sample takes two bytes: 0.6
    // s at 44100 Hz are 52920 bytes and 26460 samples.
    const samples = new Int16Array(bytes.buffer, bytes.byteOffset, bytes.length / 2)
    return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)
  }
  // The piece from 38.2 to 38.8 lies within the silence from 38 to 39, and the next within the
  // noise, whose mean loudness is near 3800 of 32767. A seek that lands a few tenths off mixes the
  // two.
  expect(await loudness(38.2)).toBeLessThan(100)
  expect(await loudness(39.2)).toBeGreaterThan(1000)
})

test('recordings that were joined are as long as both, and whole', async () => {
  const parts = await Promise.all(
    [6, 4].map((seconds) =>
      media.make(`${seconds}.ts`, '-f', 'lavfi', '-i', `testsrc2=s=320x180:r=25:d=${seconds}`, ...x264),
    ),
  )
  const source = media.path('joined.ts')
  // Transport streams may be joined byte by byte, but the time stamps of the second part start
  // over, so the last stamp alone does not tell the length of 6 + 4 seconds.
  await writeFile(source, Buffer.concat(await Promise.all(parts.map((path) => readFile(path)))))
  const answer = await importAsset(project, source)
  if (!answer.success) throw new Error(answer.error)
  expect(answer.metadata.duration).toBeCloseTo(10, 1)
  const copy = join(project, answer.metadata.local_path!)
  expect(await missingFrom(copy)).toBeNull()
  expect(Number(await media.ask(copy, '-show_entries', 'format=duration'))).toBeCloseTo(10, 1)
})
