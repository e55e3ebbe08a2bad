/*
 * Checks on real films made by FFmpeg that reading from a given moment begins with the right
 * picture. The films are drawn so that a picture's grey tells its number: picture N has the luma
 * 20+2*N. The helper opens a film once for each moment with what readFrom gives, keeps one picture
 * and turns its grey back into the number.
 */
import { readFile } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { runFfmpeg } from '../run/programs'
import { readFrom } from './readFrom'

const media = prepareTestMedia()
const FPS = 25

/** The numbers of the first pictures that are read from some moments on, all by one start of FFmpeg. */
async function picturesAt(film: string, times: readonly number[]) {
  const [inputs, outputs, files]: string[][] = [[], [], []]
  for (const [at, time] of times.entries()) {
    const { seek, picture } = await readFrom(film, time)
    const filters = [...picture, 'scale=2:2:flags=area', 'format=yuv420p'].join()
    const file = media.path(`first-${at}`)
    inputs!.push('-threads', '1', ...seek, '-i', film)
    outputs!.push('-map', `${at}:V:0`, '-vf', filters, '-frames:v', '1', '-f', 'rawvideo', file)
    files!.push(file)
  }
  await runFfmpeg(['-v', 'error', '-y', '-filter_threads', '1', ...inputs!, ...outputs!])
  const pictures = await Promise.all(files!.map((file) => readFile(file)))
  // In yuv420p the first byte is luma: grey 44 gives (44-20)/2 = picture 12. An empty file, into
  // which no picture came, gives null.
  return pictures.map(([grey]) => (grey === undefined ? null : Math.round((grey - 20) / 2)))
}

const x264 = (...more: string[]) => ['-c:v', 'libx264', '-preset', 'veryfast', '-crf', '10', ...more]
/**
 * Open groups let pictures shown before a keyframe lean on the group before it; keyint=25 puts
 * such borders near 25, 50 and 75.
 */
const open264 = x264('-x264-params', 'open-gop=1:keyint=25:bframes=3:scenecut=0')
const open265 = [
  ...['-c:v', 'libx265', '-preset', 'veryfast', '-crf', '10', '-x265-params'],
  'log-level=none:open-gop=1:keyint=25:min-keyint=25:bframes=4:scenecut=0',
]
/** Discs say the times of a few pictures only where these are tiny. */
const NOISE = ['-vf', "scale=352:288,geq=lum='20+2*N+24*(random(1)-0.5)':cb=128:cr=128"]
const mpeg2 = ['-c:v', 'mpeg2video', '-q:v', '2', '-bf', '2']

test('a picture that stands for long is found in the middle of its time', async () => {
  const film = await media.make(
    'screen.mp4',
    ...['-f', 'lavfi', '-i', `color=black:s=64x64:r=${FPS}:d=4,format=yuv420p`],
    ...['-vf', "geq=lum='20+2*N':cb=128:cr=128,select='lt(n,25)+gt(n,80)'", '-vsync', 'vfr', ...x264()],
  )
  // Picture 24, at 0.96 s, stands until picture 81 at 3.24 s, so 1.5 s and 3 s both give 24; 3.4 s
  // * 25 is picture 85.
  expect(await picturesAt(film, [0.5, 1.5, 3, 3.4])).toEqual([12, 24, 24, 85])
})

test.each([
  ['h264.mp4', x264()],
  ['h264.mkv', x264('-c:a', 'aac')],
  ['open-h264.mp4', open264],
  ['open-hevc.mp4', open265],
  ['open-hevc.mkv', open265],
  ['open-hevc.ts', open265],
  ['camera.mts', open264],
  ['long.ts', x264('-g', '1000')],
  ['disc.mpg', [...NOISE, ...mpeg2]],
  ['flash.flv', x264('-c:a', 'aac')],
  ['windows.wmv', ['-c:v', 'wmv2', '-q:v', '2']],
  ['fragments.mp4', x264('-g', '25', '-movflags', 'frag_keyframe+empty_moov')],
])('%s is read from each of its pictures on, and begins with it', async (name, options) => {
  // The options stand last, so that the -vf of NOISE replaces the plain one for the disc.
  const film = await media.make(
    name,
    ...['-f', 'lavfi', '-i', `color=black:s=64x64:r=${FPS}:d=4,format=yuv420p`],
    ...['-f', 'lavfi', '-i', 'sine=d=4'],
    ...['-vf', "geq=lum='20+2*N':cb=128:cr=128", ...options],
  )
  const places = [1, 12, 23, 24, 25, 26, 49, 50, 74, 98]
  // Half a picture early: 25 is asked for at 24.5/25 = 0.98 s, after picture 24 at 0.96 s and
  // before its own 1 s.
  const times = places.map((place) => (place - 0.5) / FPS)
  expect(await picturesAt(film, times)).toEqual(places)
})
