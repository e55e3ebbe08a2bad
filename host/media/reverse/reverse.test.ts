/*
 * Renders short films and sounds whose brightness or loudness changes over time, has reverseClip
 * turn them round, and measures the decoded copies. The grey of a frame tells which source frame
 * it came from, so order, count and cut points can be checked without comparing pictures. Further
 * cases cover sources whose fields, colours, transparency or track lengths need care before they
 * are reversed. Two tests stop jobs through cancelJob, one while it renders and one while another
 * job holds the queue.
 */
import { spawnSync } from 'node:child_process'
import { readdir } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { greyOf, prepareTestMedia } from '@/tests/fixtures/media'
import { readFieldCounts } from '../footage/fields'
import { runFfmpeg } from '../run/programs'
import { cancelJob, reverseClip } from '.'

/**
 * One folder serves all tests as the project, so their copies gather in the same cache/reversed.
 */
const media = prepareTestMedia()
const BRIGHTER = "geq=lum='16+40*T':cb=128:cr=128"
/** Silent in its first second, loud in its second. */
const LATE_SOUND = "aevalsrc='if(gt(t,1),0.5*sin(880*t),0)':s=44100:d=4"

test('picture and sound play backwards, every frame once', async () => {
  const source = await media.make(
    'ramp.mov',
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=4', '-f', 'lavfi', '-i', LATE_SOUND],
    ...['-vf', BRIGHTER, '-pix_fmt', 'yuv420p'],
  )
  const progress: number[] = []
  const copy = await reverseClip('a', source, { inSec: 0, outSec: 2 }, media.folder, (p) => progress.push(p))
  expect(copy).toMatchObject({ success: true, cached: false, duration: 2 })
  expect(copy.relativePath).toMatch(/^cache\/reversed\/[0-9a-f]{12}_reversed\.mp4$/)
  // Rendering reports 99 at most; the 100 comes from reverseClip once the finished file is in
  // place, and only for a copy that wasn't cached.
  expect(progress.at(-1)).toBe(100)

  const forward = (await greyOf(media, source)).slice(0, 50)
  const backward = await greyOf(media, copy.outputPath)
  expect(backward).toHaveLength(50)
  // The stretch holds source frames 0 to 49, so the copy's frame 0 is compared with frame 49 and
  // its last with frame 0.
  for (const [i, grey] of backward.entries()) expect(Math.abs(grey - forward[49 - i]!)).toBeLessThan(4)
  expect(
    await media.ask(copy.outputPath, '-select_streams', 'v', '-show_entries', 'stream=r_frame_rate'),
  ).toBe('25/1')

  const sound = await media.decode(copy.outputPath, '-ac', '1', '-ar', '8000', '-f', 's16le')
  // Offsets are in bytes: 8000 mono samples of two bytes make 16,000 a second, and the step of 2
  // keeps reads on whole samples. The ranges asked for stay a tenth of a second away from the
  // change in the middle, where coding blurs the edge.
  const loudest = (from: number, to: number) => {
    let peak = 0
    for (let at = from * 16_000; at < to * 16_000; at += 2) peak = Math.max(peak, sound.readInt16LE(at))
    return peak
  }
  expect(loudest(0.1, 0.9)).toBeGreaterThan(10_000)
  expect(loudest(1.1, 1.9)).toBeLessThan(500)

  // The job's name is not part of the cache key, so another job with the same source, stretch and
  // switches finds the first copy. A copy that was found carries no duration.
  expect(await reverseClip('b', source, { inSec: 0, outSec: 2 }, media.folder)).toEqual({
    success: true,
    cached: true,
    outputPath: copy.outputPath,
    relativePath: copy.relativePath,
  })
  // hasVideo is part of the key, and without a picture the extension is fixed, whatever the source
  // is.
  const soundAlone = await reverseClip('c', source, { outSec: 2, hasVideo: false }, media.folder)
  expect(soundAlone.outputPath).toMatch(/\.m4a$/)
}, 300_000)

test('a stretch of an MP3 is heard to its end', async () => {
  const source = await media.make('speech.mp3', '-f', 'lavfi', '-i', 'sine=d=4,volume=4', '-b:a', '48k')
  const copy = await reverseClip('mp3', source, { inSec: 2, outSec: 3, hasVideo: false }, media.folder)
  const sound = await media.decode(copy.outputPath, '-ac', '1', '-ar', '8000', '-f', 's16le')
  // The copy ends with what the source plays at 2 s. Samples 7550 to 7949 of 8000 are the stretch
  // from about 0.94 to 0.99 s, which would be silent if the sound were picked up late after the
  // seek.
  const last = Array.from({ length: 400 }, (_, i) => Math.abs(sound.readInt16LE(2 * (7550 + i))))
  expect(Math.max(...last)).toBeGreaterThan(10_000)
})

test.each(['film.mp4', 'recording.mkv', 'camera.mts'])(
  'a stretch of American television in %s has the frames between its cuts and no others',
  async (name) => {
    const source = await media.make(
      name,
      ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=30000/1001:d=2', '-f', 'lavfi', '-i', 'sine=d=2'],
      ...['-vf', "geq=lum='16+6*N':cb=128:cr=128", '-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-crf', '10'],
    )
    const at = (frame: number) => (frame * 1001) / 30_000
    // Written in milliseconds, this one's time is rounded up.
    const copy = await reverseClip(name, source, { inSec: at(20), outSec: at(27) }, media.folder)
    const [forward, backward] = [await greyOf(media, source), await greyOf(media, copy.outputPath)]
    expect(backward).toHaveLength(7)
    // Frames 20 to 26 lie between the cuts; the one starting at the out point is left out. Each is
    // 6 steps of luma brighter than the one before, so a shift by a single frame exceeds the
    // tolerance.
    for (const [i, grey] of backward.entries()) expect(Math.abs(grey - forward[26 - i]!)).toBeLessThan(3)
  },
)

test('a silent film of an odd size in a container that takes no H.264', async () => {
  const source = await media.make(
    'silent.webm',
    '-f',
    'lavfi',
    '-i',
    'testsrc=s=161x91:r=30:d=2',
    '-c:v',
    'libvpx',
    '-threads',
    '1',
  )
  const copy = await reverseClip('d', source, { inSec: 0.5, outSec: 1.5 }, media.folder)
  // Cropping to even sides turns 161x91 into 160x90, and one second at 30 frames a second gives
  // 30. Sound is asked for by default, but a source without any still renders.
  expect(
    await media.ask(copy.outputPath, '-count_frames', '-show_entries', 'stream=width,height,nb_read_frames'),
  ).toBe('160,90,30')
})

test('HDR footage has the colours of a screen backwards too', async () => {
  const light = ['-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67', '-colorspace', 'bt2020nc']
  const source = await media.make(
    'paper.mp4',
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=1,format=yuv420p10le,geq=lum=721:cb=512:cr=512'],
    ...['-c:v', 'libx265', '-x265-params', 'log-level=error', ...light, '-color_range', 'tv'],
  )
  const copy = await reverseClip('h', source, { outSec: 1 }, media.folder)
  expect(await media.ask(copy.outputPath, '-show_entries', 'stream=color_transfer')).toBe('bt709')
  // The label alone could be right over unconverted pixels, so the grey is measured as well.
  const [grey] = await greyOf(media, copy.outputPath)
  expect(Math.abs(grey! - 228)).toBeLessThan(4)
})

test('a picture that ends before its sound stays beside it backwards, too', async () => {
  const source = await media.make(
    'recorder.mkv',
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=1', '-f', 'lavfi', '-i', 'sine=d=3'],
    ...['-vf', "geq=lum='16+4*N':cb=128:cr=128", '-pix_fmt', 'yuv420p', '-c:v', 'libx264', '-crf', '10'],
  )
  const copy = await reverseClip('early', source, { outSec: 3 }, media.folder)
  // Seeks to a time, averages one frame down to a single pixel and returns its only byte.
  const greyAt = async (time: number) => {
    const picture = await media.pipe(
      ...['-ss', `${time}`, '-i', copy.outputPath, '-frames:v', '1'],
      ...['-vf', 'scale=1:1:flags=area,format=gray', '-f', 'rawvideo'],
    )
    return picture[0]!
  }
  // One second of picture lacks 50 frames of 0.04 s to reach 3 s, so the last one is written 51
  // times and stands until 2.04 s. The remaining 24 then run from bright to dark: 2.9 s shows one
  // of the darkest, and 2.5 s one near the middle of the ramp, about half as bright.
  const [standing, first] = [await greyAt(1), await greyAt(2.9)]
  expect(standing).toBeGreaterThan(first + 60)
  expect(Number(await media.ask(copy.outputPath, '-show_entries', 'format=duration'))).toBeCloseTo(3, 0)
  expect(Math.abs((await greyAt(2.5)) - standing / 2)).toBeLessThan(15)
})

test('half pictures are whole backwards too', async () => {
  const source = await media.make(
    'halves.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=s=320x180:r=50:d=2,tinterlace=interleave_top,fieldorder=tff'],
    ...['-flags', '+ilme+ildct', '-pix_fmt', 'yuv420p'],
  )
  const copy = await reverseClip('halves', source, { outSec: 2 }, media.folder)
  // Reversing frames leaves the two fields inside each in forward order, so they have to be merged
  // before. The idet filter counts what still looks interlaced.
  const { stderr } = await runFfmpeg(['-i', copy.outputPath, '-vf', 'idet', '-f', 'null', '-'])
  const { tff, bff, progressive } = readFieldCounts(stderr)!
  expect(progressive).toBeGreaterThan(10 * (tff + bff))
})

test('a recorded screen in the colours of computers has them backwards too', async () => {
  const source = await media.make(
    'screen.mov',
    ...['-f', 'lavfi', '-i', 'color=0xc02020:s=1280x720:r=25:d=1', '-c:v', 'qtrle', '-pix_fmt', 'rgb24'],
  )
  const copy = await reverseClip('screen', source, { outSec: 1 }, media.folder)
  const filters = 'scale=in_color_matrix=bt709,format=rgb24,scale=1:1'
  const [red, green] = await media.decode(copy.outputPath, '-vf', filters, '-f', 'rawvideo')
  // The source colour 0xc02020 is red 192 and green 32. Decoding with the BT.709 matrix gives
  // these back only if the copy was encoded with the same one.
  expect(Math.abs(red! - 192) + Math.abs(green! - 32)).toBeLessThan(8)
})

test('a cancelled clip leaves nothing behind', async () => {
  const source = await media.make(
    'long.mp4',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=s=1280x720:r=30:d=30',
    '-preset',
    'ultrafast',
  )
  // Copies of earlier tests are in here, so the listing is compared with itself and not with an
  // empty folder.
  const before = await readdir(media.path('cache/reversed'))
  // Cancels from the first progress report, when FFmpeg is already running and the work folder
  // exists.
  const render = reverseClip('e', source, { outSec: 30 }, media.folder, () => cancelJob('e'))
  await expect(render).rejects.toThrow()
  expect(await readdir(media.path('cache/reversed'))).toEqual(before)
  // A job that has ended gives up its name, so there is nothing left to cancel.
  expect(cancelJob('e')).toBe(false)
}, 300_000)

test('a clip that waits for its turn is cancelled at once', async () => {
  const source = await media.make(
    'long-turn.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=30', '-preset', 'ultrafast'],
  )
  let ended = false
  const slow = reverseClip('slow', source, { outSec: 30 }, media.folder).finally(() => (ended = true))
  // Handles the rejection early; it would otherwise count as unhandled if it came before the
  // expectation below.
  slow.catch(() => {})
  // The other out point gives this job a key of its own, so it needs its own render.
  const waiting = reverseClip('waiting', source, { outSec: 29 }, media.folder)
  waiting.catch(() => {})
  // A job can be cancelled only once reverseClip has read the file's size and time, so the first
  // tries may return false.
  await expect.poll(() => cancelJob('waiting')).toBe(true)
  await expect(waiting).rejects.toThrow()
  expect(ended).toBe(false)
  expect(cancelJob('slow')).toBe(true)
  await expect(slow).rejects.toThrow()
}, 300_000)

test.each([
  ['clear.mov', ['-c:v', 'qtrle', '-pix_fmt', 'argb']],
  ['clear.webm', ['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0']],
])('what shows through %s shows through it backwards too', async (name, encoder) => {
  // Clear on the left; on the right it gets brighter.
  const look = "format=rgba,geq=r=20*N:g=20*N:b=20*N:a='if(lt(X,80),0,255)'"
  const source = await media.make(
    name,
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=10:d=1', '-f', 'lavfi', '-i', 'sine=d=1'],
    ...['-vf', look, ...encoder],
  )
  const copy = await reverseClip(name, source, { outSec: 1 }, media.folder)
  // FFmpeg's own VP9 decoder drops transparency, so libvpx is named to read it.
  const { stdout } = spawnSync('ffmpeg', [
    ...['-v', 'error', '-c:v', 'libvpx-vp9', '-i', copy.outputPath],
    ...['-vf', 'scale=2:1:flags=area', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'],
  ])
  // Each frame shrinks to two RGBA pixels, eight bytes: byte 3 is the alpha of the clear left
  // half, byte 7 that of the right, and byte 4 the right half's red.
  const pixels = Array.from({ length: stdout.length / 8 }, (_, i) => [...stdout.subarray(8 * i, 8 * i + 8)])
  expect(pixels).toHaveLength(10)
  for (const [i, pixel] of pixels.entries()) {
    expect([pixel[3], pixel[7]]).toEqual([0, 255])
    // Source frame N has the value 20*N, so the copy begins at 180 and falls to 0. A frame out of
    // place would be off by 20, more than the tolerance.
    expect(Math.abs(pixel[4]! - 20 * (9 - i))).toBeLessThan(12)
  }
  expect(await media.ask(copy.outputPath, '-select_streams', 'a', '-show_entries', 'stream=codec_type')).toBe(
    'audio',
  )
})
