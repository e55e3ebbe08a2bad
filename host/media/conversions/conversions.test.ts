/*
 * Runs real conversions on small generated clips and checks what the written files hold, not which
 * arguments were passed; only the budget arithmetic is tested without a file. A test makes its
 * source from lavfi patterns and tones, converts it, then asks for stream facts or decodes raw
 * bytes, so that one number, such as a grey level or a picture's index, proves the result. Sources
 * are built so that a wrong step shows: odd sizes, late sound, colours without labels. Rows of a
 * table write to the same names, such as as.mp4, so they rely on running one after another.
 */
import { stat } from 'node:fs/promises'
import { expect, test } from 'vitest'
import { prepareTestMedia } from '@/tests/fixtures/media'
import { readTraits } from '../footage'
import { conformVFR, interpretFootage, smoothMotion, stillVideoFromImage, transcodeForAnalysis } from '.'
import { analysisBudget } from './analysis'

const media = prepareTestMedia()
const MIB = 1024 * 1024
/**
 * The list ends with an option that still lacks its value: whoever spreads it has to put the
 * transfer next, such as smpte2084.
 */
const WIDE = ['-color_primaries', 'bt2020', '-colorspace', 'bt2020nc', '-color_trc']

/**
 * Its 16 pictures a second are none of the rates asked for below, so a copy that merely kept its
 * rate would be noticed.
 */
const clip = (name: string, size: string, seconds: number) =>
  media.make(
    name,
    ...['-f', 'lavfi', '-i', `testsrc2=size=${size}:rate=16:duration=${seconds}`],
    ...[
      '-f',
      'lavfi',
      '-i',
      `sine=duration=${seconds}`,
      '-c:v',
      'libx264',
      '-preset',
      'ultrafast',
      '-shortest',
    ],
  )
/**
 * Answers with one line such as 240,320,24/1: width, height and the rate as a fraction.
 */
const sizeOf = (path: string) =>
  media.ask(path, '-select_streams', 'v:0', '-show_entries', 'stream=width,height,r_frame_rate')

// In the first row 60 MiB are 503,316,480 bits; sound takes 64,000 × 60 = 3,840,000 of them, and
// the rest spread over 60 s gives 8324 kbit/s. That is above 6000, so the video keeps its size,
// written as 0. At 8000 s the sound alone would outgrow the file: the rest is held at zero and the
// floor of 60 applies.
test.each([
  [60, 8324, 0],
  [120, 4130, 1080],
  [600, 774, 480],
  [3600, 75, 240],
  [8000, 60, 240],
])('%d s for 60 MiB', (seconds, videoKbps, targetHeight) => {
  expect(analysisBudget(seconds, 60 * MIB)).toEqual({ videoKbps, targetHeight })
})

test('a copy for analysis fits its budget, however restless the picture', async () => {
  // The noise changes with each picture, so the encoder can predict hardly anything from the one
  // before. Only the rate limit keeps such a file small.
  const noise = ['-vf', 'noise=alls=100:allf=t', '-preset', 'ultrafast']
  const source = await media.make(
    'noise.mp4',
    '-f',
    'lavfi',
    '-i',
    'testsrc2=size=480x640:rate=16:duration=6',
    ...noise,
  )
  const path = media.path('small.mp4')
  // The budget comes from these 4 s, not from the source's 6: (960,000 − 256,000) bits / 4 s = 176
  // kbit/s, which is below the last step of 200 and so means 240 lines.
  const made = await transcodeForAnalysis(source, path, {
    durationS: 4,
    targetBytes: 120_000,
  })
  expect(made).toMatchObject({ success: true, targetHeight: 240, codec: 'libx264' })
  // Pictures at 176 and sound at 64 kbit/s make 120,000 bytes in 4 s. The other 10,000 leave room
  // for the container and for a rate that is not met exactly.
  expect((await stat(path)).size).toBeLessThan(130_000)
  // The source stands upright, so the limit of 240 applies to its width, and the height follows
  // from the proportions.
  expect(await sizeOf(path)).toBe('240,320,24/1')
})

test('an encoder that the machine does not have gives way to software', async () => {
  const source = await clip('c.mp4', '64x48', 1)
  const made = await transcodeForAnalysis(source, media.path('d.mp4'), {
    durationS: 1,
    targetBytes: MIB,
    hwEncoder: 'h264_nvenc',
  })
  // The result names the encoder that made the file, so libx264 proves the second attempt. That
  // one runs only if the first error matches NO_HARDWARE; any other message would be returned as
  // the failure.
  expect(made).toMatchObject({ success: true, codec: 'libx264' })
})

test('frame rates are made even, or finer', async () => {
  const source = await clip('g.mp4', '64x720', 1)
  expect(await conformVFR(source, media.path('h.mp4'))).toMatchObject({ success: true })
  expect(await sizeOf(media.path('h.mp4'))).toBe('64,720,30/1')
  // The default of 32 is twice the source's 16, so there is one new picture to draw between two
  // neighbours.
  expect(await smoothMotion(source, media.path('h.webm'))).toMatchObject({ success: true })
  expect(await sizeOf(media.path('h.webm'))).toBe('64,720,32/1')
  // Players would guess other colours for this kind of film.
  expect((await readTraits(media.path('h.webm'))).colours.matrix).toBe('bt709')
})

test.each<[string, number, (source: string, target: string) => Promise<unknown>]>([
  ['a steady rate', 25, (source, target) => conformVFR(source, target, 25)],
  [
    'analysis',
    24,
    (source, target) => transcodeForAnalysis(source, target, { durationS: 4, targetBytes: MIB }),
  ],
])('a copy for %s with fewer pictures shows each at its moment', async (name, rate, copy) => {
  // Picture 90, at 3 s, is the first white one; 2.999 keeps a rounded time from delaying it by
  // one.
  const cut = "color=black:s=64x48:r=30:d=4,drawbox=t=fill:c=white:enable='gte(t,2.999)'"
  const path = media.path(`${name}.mp4`)
  // The sound of the second begins a moment before its pictures.
  for (const film of ['cut.mp4', 'recording.mkv']) {
    const sound = ['-f', 'lavfi', '-i', 'sine=d=4', '-c:a', 'aac']
    const source = await media.make(film, '-f', 'lavfi', '-i', cut, ...sound)
    expect(await copy(source, path)).toMatchObject({ success: true })
    // Shrunk to a single grey pixel, a picture is one byte, so a position in these bytes is the
    // number of a picture.
    const lights = await media.decode(path, '-vf', 'scale=1:1', '-pix_fmt', 'gray', '-f', 'rawvideo')
    // The cut at 3 s has to be picture 75 at 25 a second and picture 72 at 24; one off would
    // already mean a shifted cut.
    expect(lights.findIndex((light) => light > 128)).toBe(3 * rate)
  }
})

// Both sides are odd and PCM is not among the sounds that an .mp4 holds as they are, so the crop
// to 64x48 and the change to AAC both have to happen.
test('a recorded window of odd size keeps its picture and its uncompressed sound', async () => {
  const recording = await media.make(
    'window.mkv',
    ...[
      '-f',
      'lavfi',
      '-i',
      'testsrc2=size=65x49:rate=16:duration=1',
      '-f',
      'lavfi',
      '-i',
      'sine=duration=1',
    ],
    ...['-c:v', 'libvpx', '-threads', '1', '-c:a', 'pcm_s16le'],
  )
  expect(await conformVFR(recording, media.path('window.mp4'), 25)).toMatchObject({ success: true })
  expect(await sizeOf(media.path('window.mp4'))).toBe('64,48,25/1')
  expect(await media.ask(media.path('window.mp4'), '-show_entries', 'stream=codec_name')).toBe('h264\naac')
})

test('a picture becomes four seconds of video with a silent sound', async () => {
  const picture = await media.make('p.png', '-f', 'lavfi', '-i', 'testsrc2=size=65x49', '-frames:v', '1')
  expect(await stillVideoFromImage(picture, media.path('p.mp4'))).toMatchObject({ success: true })
  // Digits after 4.0 stay open, because AAC is written in whole frames that need not end exactly
  // at 4 s.
  expect(await media.ask(media.path('p.mp4'), '-show_entries', 'stream=codec_name:format=duration')).toMatch(
    /^h264\naac\n4\.0/,
  )
})

/**
 * 0x20 is 32 in all three channels: the grey that the next table starts from.
 */
const stripe = ['-f', 'lavfi', '-i', 'color=0x202020:s=64x48:r=50:d=2', '-f', 'lavfi', '-i', 'sine=d=2']
const greyIn = async (path: string) =>
  (await media.decode(path, '-frames:v', '1', '-pix_fmt', 'gray', '-f', 'rawvideo'))[0]!

// Read as linear light, 32 / 255 = 0.125 becomes 0.389 on the sRGB curve, which is 99 of 255. The
// ACEScg matrix has rows that add up to 1, so grey stays neutral there and also ends at 99. Other
// primaries alone don't move a grey, hence 32 for the cinema's colours.
test.each([
  ['at half its speed', { conformFrameRate: 25 }, { duration: 4, fps: 25 }, 32],
  ['from linear light', { inputColorSpace: 'linear' }, { duration: 2, fps: 50 }, 99],
  ['of half pictures', { fieldOrder: 'lower-first' }, { duration: 2, fps: 50 }, 32],
  ['from a cinema’s colours', { inputColorSpace: 'dci-p3' }, { duration: 2, fps: 50 }, 32],
  ['from ACEScg', { inputColorSpace: 'acescg' }, { duration: 2, fps: 50 }, 99],
])('footage is written anew %s', async (_, how, facts, grey) => {
  const source = await media.make('meant.mov', ...stripe, '-c:v', 'prores_ks')
  const answer = await interpretFootage(source, media.path('as.mp4'), how)
  expect(answer).toMatchObject({ success: true, fps: facts.fps })
  // With 0 digits toBeCloseTo accepts a difference of less than half a second.
  if (answer.success) expect(answer.duration).toBeCloseTo(facts.duration, 0)
  expect(Math.abs((await greyIn(media.path('as.mp4'))) - grey)).toBeLessThan(8)
})

test('transparent footage stays so, unless its transparency is to be ignored', async () => {
  // In ten bits 512 is the middle: neutral for both chroma planes and half transparent for the
  // alpha.
  const half = 'format=yuva444p10le,geq=lum=700:cb=512:cr=512:a=512'
  const source = await media.make(
    'glass.mov',
    ...stripe,
    '-vf',
    half,
    '-c:v',
    'prores_ks',
    '-profile:v',
    '4444',
  )
  // A file without this tag gives an empty answer, which counts as 0.
  const alphaOf = async (path: string) =>
    (await media.ask(path, '-select_streams', 'v', '-show_entries', 'stream_tags=alpha_mode')) || '0'
  for (const [alphaMode, name, alpha] of [
    ['premultiplied', 'glass.webm', '1'],
    ['ignore', 'glass.mp4', '0'],
  ] as const) {
    expect(await interpretFootage(source, media.path(name), { alphaMode })).toMatchObject({ success: true })
    expect(await alphaOf(media.path(name))).toBe(alpha)
  }
  const seen = media.path('linear.webm')
  await interpretFootage(source, seen, { inputColorSpace: 'linear' })
  // FFmpeg's own VP9 decoder drops the alpha, so libvpx-vp9 has to be named before the input for
  // alphaextract to find any.
  const mask = ['-c:v', 'libvpx-vp9', '-i', seen, '-vf', 'alphaextract', '-frames:v', '1']
  // Half transparent is 512 in ten bits and 128 in eight. Changing the tones must not bend the
  // alpha along with the colours.
  expect(Math.abs((await greyIn(await media.make('mask.png', ...mask))) - 128)).toBeLessThan(8)
}, 300_000)

// Green and blue are both 30 in this red. Writing with one matrix and reading with another would
// drive them apart, so their distance measures the error. The bitstream filter named null passes
// the stream on and adds no labels.
test.each([
  [
    'names its colours',
    'prores_metadata=color_primaries=bt709:color_trc=bt709:colorspace=bt709',
    { alphaMode: 'premultiplied' },
    '720 bt709',
  ],
  ['says nothing of them', 'null', { inputColorSpace: 'srgb' }, '720 bt709'],
  ['is as small as television was', 'null', { inputColorSpace: 'srgb' }, '480 bt601'],
])('a red logo that %s gets no other hue', async (_, labels, how, stands) => {
  const [height, matrix] = stands.split(' ')
  const red = ['-f', 'lavfi', '-i', `color=0xc81e1e:s=64x${height}:d=0.1,format=rgba`]
  const stored = ['-vf', `scale=out_color_matrix=${matrix},format=yuva444p10le`, '-c:v', 'prores_ks']
  const source = await media.make('logo.mov', ...red, ...stored, '-bsf:v', labels)
  const target = media.path('logo.webm')
  expect(await interpretFootage(source, target, how)).toMatchObject({ success: true })
  const seen = ['-vf', 'scale=in_color_matrix=bt709,format=rgb24', '-frames:v', '1', '-f', 'rawvideo']
  // The defaults 0 and 99 lie far apart, so a decoder that returns nothing fails the test.
  const [, green = 0, blue = 99] = await media.decode(target, ...seen)
  expect(Math.abs(green - blue)).toBeLessThan(8)
})

test('small footage without its black rim is drawn in the same colours as before', async () => {
  const red = ['-f', 'lavfi', '-i', 'color=red:s=64x48:d=0.1,format=yuva444p10le', '-c:v', 'prores_ks']
  const source = await media.make('rim.mov', ...red)
  const target = media.path('rim.webm')
  expect(await interpretFootage(source, target, { alphaMode: 'premultiplied' })).toMatchObject({
    success: true,
  })
  expect((await readTraits(target)).colours).toEqual((await readTraits(source)).colours)
})

test('footage that says HDR by mistake is ordinary once it is read as Rec. 709', async () => {
  const wide = [...WIDE, 'arib-std-b67', '-c:v', 'libx264']
  const source = await media.make('said.mp4', '-f', 'lavfi', '-i', 'testsrc2=s=64x48:d=0.2', ...wide)
  // Proves the premise first: if the source weren't read as HLG, the check at the end would pass
  // without showing anything.
  expect(await readTraits(source)).toMatchObject({ hdr: 'hlg' })
  const target = media.path('ordinary.mp4')
  expect(await interpretFootage(source, target, { inputColorSpace: 'rec709' })).toMatchObject({
    success: true,
  })
  expect(await readTraits(target)).toMatchObject({ hdr: null, colours: { transfer: 'bt709' } })
})

// From 120 to 24 pictures a second, one second becomes five. The tone lasts only its second half,
// so its track reaches 5 s only if the silence before it is stretched too; the tone alone would
// give 2.5 s.
test('fast footage with sound becomes slow motion', async () => {
  const source = await media.make(
    'fast.mp4',
    ...[
      '-f',
      'lavfi',
      '-i',
      'testsrc2=size=160x90:rate=120:duration=1',
      // It sets in half way through.
      ...['-itsoffset', '0.5', '-f', 'lavfi', '-i', 'sine=duration=0.5'],
    ],
  )
  const slow = await interpretFootage(source, media.path('slow.mp4'), { conformFrameRate: 24 })
  expect(slow).toMatchObject({ success: true, fps: 24 })
  const lengths = await media.ask(media.path('slow.mp4'), '-show_entries', 'stream=duration')
  for (const length of lengths.split('\n')) expect(Math.abs(Number(length) - 5)).toBeLessThan(0.2)
})

/**
 * Ends with an open option as well: the next entry has to be the x265 parameters.
 */
const X265 = ['-c:v', 'libx265', '-pix_fmt', 'yuv420p10le', '-x265-params']
const ALPHA = ['-vf', 'format=yuva444p10le,geq=lum=700:cb=512:cr=512:a=512', '-c:v', 'prores_ks']
/**
 * Weaves two pictures into one, so 50 a second become 25 whose odd and even lines show different
 * moments.
 */
const HALVES = [
  '-vf',
  'tinterlace=interleave_top,fieldorder=tff',
  '-c:v',
  'prores_ks',
  '-flags',
  '+ildct+ilme',
]
/**
 * 5.1 with side speakers is not among the layouts offered to the Opus encoder, so the sound must
 * be rearranged without losing one of its six channels.
 */
const SIDES = ['-af', 'aformat=channel_layouts=5.1(side)', '-c:a', 'ac3']

const CONVERSIONS = {
  'with a steady rate': (source: string, target: string) => conformVFR(source, target, 29.97),
  'read at another rate': (source: string, target: string) =>
    interpretFootage(source, target, { conformFrameRate: 29.97 }),
}

/**
 * A row holds its name, the arguments for the source, the traits expected afterwards, and a piece
 * of text for each stream, divided by spaces. VP9 shows yuv420p even when transparent, since WebM
 * stores the alpha apart.
 */
const KEPT: [string, string[], object, string][] = [
  ['transparent', [...ALPHA, '-profile:v', '4444', ...SIDES], { hasAlpha: true }, 'vp9,yuv420p opus,6'],
  [
    'with the light of HDR10',
    [...X265, 'log-level=none:max-cll=777,88', ...WIDE, 'smpte2084', '-c:a', 'aac', '-ac', '1'],
    { hdr: 'pq', lightLevels: { maxCLL: 777, maxFALL: 88 } },
    'hevc,yuv420p10le aac,1',
  ],
  ['finely graded', [...HALVES, ...SIDES], { fields: null }, 'h264,yuv422p10le ,6'],
]

test.each(
  KEPT.flatMap(([kept, ...row]) =>
    (Object.keys(CONVERSIONS) as (keyof typeof CONVERSIONS)[]).map((way) => [kept, way, ...row] as const),
  ),
)('footage stays %s when it is written %s', async (_, way, how, traits, streams) => {
  const moving = ['-f', 'lavfi', '-i', 'testsrc2=s=160x90:r=50:d=0.5', '-f', 'lavfi', '-i', 'sine=d=0.5']
  const source = await media.make('whole.mov', ...moving, ...how)
  // Only the transparent row expects hasAlpha, and its VP9 with Opus goes into .webm.
  const target = media.path('hasAlpha' in traits ? 'whole.webm' : 'whole.mp4')
  expect(await CONVERSIONS[way](source, target)).toMatchObject({ success: true })
  expect(await readTraits(target)).toMatchObject(traits)
  const entries = 'stream=codec_name,pix_fmt,channels,r_frame_rate'
  const found = (await media.ask(target, '-show_entries', entries)).split('\n')
  // 29.97 has to arrive as the exact fraction, not as 2997/100.
  expect(found[0]).toContain('30000/1001')
  for (const [at, stream] of streams.split(' ').entries()) expect(found[at]).toContain(stream)
})
