/*
 * Runs both ways of exporting frames through ffmpegHandler with the real encoder and asks the
 * finished files what they hold. Raw frames go through a stream, which is begun, pushed to and
 * then ended or aborted; PNG files go into a folder and are encoded as a sequence. Besides lengths
 * and colours, failures are checked: a killed encoder, a frame of the wrong size, an empty export
 * and a missing folder.
 */
import { execFile } from 'node:child_process'
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises'
import { promisify } from 'node:util'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { ffmpegHandler } from '..'

const media = prepareTestMedia()
const SIZE = { width: 64, height: 36 }

const frame = (r: number, g: number, b: number, { width, height } = SIZE) => {
  // Four bytes a pixel, 9216 for the usual size; the fill of 255 leaves alpha opaque, as only red,
  // green and blue are set after it.
  const pixels = Buffer.alloc(width * height * 4, 255)
  for (let i = 0; i < pixels.length; i += 4) pixels.set([r, g, b], i)
  return pixels
}

/**
 * Leaves the stream open: the caller has to end or abort it by the streamId that comes back.
 */
async function stream(name: string, frames: number, config = {}) {
  const outputPath = media.path(name)
  const begun = ffmpegHandler.beginFrameStream({ outputPath, ...SIZE, preset: 'ultrafast', ...config })
  if (!begun.success) throw new Error(begun.error)
  for (let i = 0; i < frames; i++)
    expect(await ffmpegHandler.pushFrame(begun.streamId, frame(255, 64, 16))).toEqual({ success: true })
  return { ...begun, outputPath }
}

const captions = async () => {
  await writeFile(media.path('captions.srt'), '1\n00:00:01,000 --> 00:00:02,000\nHallo\n')
  return media.path('captions.srt')
}

/**
 * crop=2:2 takes the centre by itself; the first three bytes are the red, green and blue of one
 * pixel.
 */
const middle = async (path: string) =>
  [
    ...(await media.decode(path, '-frames:v', '1', '-vf', 'crop=2:2', '-pix_fmt', 'rgb24', '-f', 'rawvideo')),
  ].slice(0, 3)

test.each([10, 13])(
  '300 frames with %i s of sound and a short caption are ten seconds of film',
  async (seconds) => {
    // 300 frames have to last 10 s, so the sound of 13 s must be cut, and the caption that ends at
    // 2 s must not shorten the film.
    const audioPath = await media.make('mix.wav', '-f', 'lavfi', '-i', `sine=d=${seconds}`)
    const { streamId, outputPath } = await stream('film.mp4', 300, {
      audioPath,
      subtitlePath: await captions(),
    })
    expect(await ffmpegHandler.endFrameStream(streamId)).toMatchObject({ success: true, framesWritten: 300 })
    const ask = (select: string, entries: string) =>
      media.ask(outputPath, '-count_frames', '-select_streams', select, '-show_entries', `stream=${entries}`)
    expect(await ask('v', 'nb_read_frames')).toBe('300')
    expect(Number(await ask('v', 'duration'))).toBeCloseTo(10, 2)
    expect(Number(await ask('a', 'duration'))).toBeCloseTo(10, 1)
    expect(await ask('s', 'codec_name')).toBe('mov_text')
  },
)

test('the film has the colours that were drawn, whichever way the frames went', async () => {
  // crf 1 loses very little, so a difference of 4 or more points to a wrong colour conversion.
  const { streamId, outputPath } = await stream('red.mp4', 5, { crf: 1 })
  await ffmpegHandler.endFrameStream(streamId)
  const folder = await ffmpegHandler.createFramesDir()
  const png = await media.make(
    'f.png',
    '-f',
    'lavfi',
    '-i',
    'color=0xFF4010:s=64x36,format=rgba',
    '-frames:v',
    '1',
  )
  for (let i = 0; i < 5; i++) await ffmpegHandler.writeFrame(folder, i, await readFile(png))
  const sequence = { framesDir: folder, outputPath: media.path('sequence.mp4'), crf: 1 }
  expect(await ffmpegHandler.encodeFrameSequence(sequence)).toMatchObject({ success: true })
  await ffmpegHandler.cleanupFramesDir(folder)
  for (const path of [outputPath, sequence.outputPath])
    for (const [i, part] of (await middle(path)).entries())
      expect(Math.abs(part - [255, 64, 16][i]!)).toBeLessThan(4)
})

test('when the encoder dies the next frame fails with the reason', async () => {
  const { streamId } = await stream('killed.mp4', 100)
  // Finds the encoder among the children of this process by the output name in its command line.
  // There must be one match, as Number makes NaN of two lines.
  const { stdout } = await promisify(execFile)('pgrep', ['-P', `${process.pid}`, '-f', 'killed'])
  process.kill(Number(stdout))
  let answer = await ffmpegHandler.pushFrame(streamId, frame(0, 0, 0))
  // The death may be noticed only some frames later, so frames are pushed until one fails.
  for (let i = 0; answer.success && i < 1000; i++)
    answer = await ffmpegHandler.pushFrame(streamId, frame(0, 0, 0))
  expect(answer).toMatchObject({ success: false, error: expect.stringMatching(/ffmpeg|closed/) })
  expect(await ffmpegHandler.endFrameStream(streamId)).toEqual(answer)
  // Ending has forgotten the stream, even though it answered with a failure.
  expect(await ffmpegHandler.endFrameStream(streamId)).toMatchObject({
    error: `Unknown frame stream ${streamId}`,
  })
})

test('a given-up or empty export leaves the film that was there', async () => {
  await writeFile(media.path('old.mp4'), 'old film')
  const given = await stream('old.mp4', 3)
  expect(await ffmpegHandler.pushFrame(given.streamId, Buffer.alloc(10))).toMatchObject({ success: false })
  ffmpegHandler.abortFrameStream(given.streamId)
  const empty = await stream('old.mp4', 0)
  expect(await ffmpegHandler.endFrameStream(empty.streamId)).toMatchObject({ success: false })
  expect(await readFile(media.path('old.mp4'), 'utf8')).toBe('old film')
  // Aborting is not awaited, so the partial file may still be there for a while.
  await expect.poll(() => readdir(media.folder), { timeout: 60_000 }).not.toContain('old.partial.mp4')
})

// 1080x1920 has no old DNxHD rate and falls to DNXHR HQ, 65x37 is cropped to even sides, and
// dolbyVision changes the codec to HEVC while hlg keeps H.264.
test.each([
  ['portrait.mov', '1080x1920', { codec: 'dnxhd' }, 'dnxhd,DNXHR HQ,yuv422p'],
  ['tv.mov', '1280x720', { codec: 'dnxhd' }, 'dnxhd,DNXHD,yuv422p'],
  ['edit.mov', '64x36', { codec: 'prores_ks' }, 'prores,HQ,yuv422p10le'],
  ['odd.mp4', '65x37', {}, 'h264,Constrained Baseline,yuv420p,tv,bt709,bt709,bt709'],
  [
    'bright.mp4',
    '64x36',
    { hdrMode: 'dolbyVision' },
    'hevc,Main 10,yuv420p10le,tv,bt2020nc,smpte2084,bt2020',
  ],
  ['broadcast.mp4', '64x36', { hdrMode: 'hlg' }, 'h264,High 10,yuv420p10le,tv,bt2020nc,arib-std-b67,bt2020'],
])('a sequence becomes %s of %s', async (name, size, config, expected) => {
  const framesDir = media.path(name.replace('.', '-'))
  await mkdir(framesDir)
  // The encoder looks for pictures from number 0 on, while FFmpeg would number those it writes
  // from 1.
  await media.make(
    `${name.replace('.', '-')}/frame_%06d.png`,
    '-f',
    'lavfi',
    '-i',
    `testsrc=s=${size}`,
    '-start_number',
    '0',
    '-frames:v',
    '3',
  )
  const outputPath = media.path(name)
  expect(
    await ffmpegHandler.encodeFrameSequence({ framesDir, outputPath, preset: 'ultrafast', ...config }),
  ).toMatchObject({
    success: true,
  })
  const entries = 'stream=codec_name,profile,pix_fmt,color_range,color_space,color_transfer,color_primaries'
  expect(await media.ask(outputPath, '-show_entries', entries)).toContain(expected)
})

test('no frames are a failure', async () => {
  const config = { framesDir: media.folder, outputPath: media.path('none.mp4') }
  expect(await ffmpegHandler.encodeFrameSequence(config)).toMatchObject({ success: false })
  expect(await ffmpegHandler.encodeFrameSequence({ ...config, framesDir: '/gone' })).toEqual({
    success: false,
    error: 'Frames directory not found: /gone',
  })
})
