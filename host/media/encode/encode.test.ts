/*
 * Checks the option lists for several encoders as plain text, then joins real generated chunks and
 * measures the sound and colours of the result. The clips come from FFmpeg's own test sources, so
 * no media files are needed.
 */
import { rm } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { ffmpegHandler } from '..'
import { readTraits } from '../footage'

const media = prepareTestMedia()

const film = (name: string, seconds: number, sound: string[] = [], size = '160x90') =>
  media.make(
    name,
    ...['-f', 'lavfi', '-i', `testsrc=s=${size}:r=30:d=${seconds}`],
    ...[...sound, '-pix_fmt', 'yuv420p'],
  )
/** 440 Hz, equally loud on each channel. */
const tone = (seconds: number, rate: number, channels: number) => [
  ...['-f', 'lavfi', '-i'],
  `aevalsrc='${Array(channels).fill('0.3*sin(440*2*PI*t)').join('|')}':s=${rate}:d=${seconds}`,
]
// `fast` has no NVENC entry and falls back to p4; 23 * 2.5 = 57.5 rounds to 58; `libx265` has no
// underscore, hence no family, and takes `-preset` and `-crf`.
test.each([
  ['h264_nvenc', 'fast', 23, '-rc vbr -cq 23 -preset p4 -pix_fmt yuv420p'],
  ['hevc_videotoolbox', 'medium', 23, '-q:v 58 -pix_fmt yuv420p -tag:v hvc1'],
  ['h264_qsv', 'slow', 20, '-global_quality 20 -preset veryslow -pix_fmt yuv420p'],
  ['libx265', 'slow', 28, '-preset slow -crf 28 -pix_fmt yuv420p -tag:v hvc1'],
])('%s at %s', (codec, preset, crf, options) => {
  expect(ffmpegHandler.buildCodecOutputOptions(codec, preset, crf).join(' ')).toBe(options)
})

test('joined chunks keep the sound of their stretch, and the colours of a smaller source', async () => {
  const chunk = await film('chunk.mp4', 1, [], '1280x720')
  const source = await film('source.mp4', 4, tone(4, 44_100, 1))
  // The empty path is skipped, so two chunks of one second match the stretch from 1 to 3.
  const answer = await ffmpegHandler.joinVideoChunks([chunk, '', chunk], {
    audioPath: source,
    startS: 1,
    endS: 3,
  })
  if (!answer.success) throw new Error(answer.error)
  expect((await listen(media, answer.path)).seconds).toBeCloseTo(2, 1)
  expect((await readTraits(answer.path)).colours.matrix).toBe('smpte170m')
  await rm(answer.path)
  expect(await ffmpegHandler.joinVideoChunks([''])).toEqual({ success: false, error: 'no chunks' })
})
