/*
 * Runs the extraction handlers against small clips that FFmpeg generates, and judges the files
 * they produce by measured brightness, loudness, length and stream data. Sources have known
 * values, such as a luma that rises with the frame number or a sine of peak 0.3, so expected
 * results can be worked out by hand. Handlers report failure in their answer instead of throwing,
 * which is why `keep` turns a missing path back into an error. Pieces and mixes land outside the
 * media folder, so the tests remove them themselves.
 */
import { readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readWavLayout } from '@/common/audio'
import { greyOf, prepareTestMedia } from '@/tests/fixtures/media'
import { listen } from '@/tests/fixtures/sound'
import { ffmpegHandler } from '..'
import { readFieldCounts } from '../footage/fields'
import { runFfmpeg } from '../run/programs'
import { frameFilters } from './frame'

const media = prepareTestMedia()

/** Each frame is brighter than the one before. */
const ramp = () =>
  media.make(
    'ramp.mp4',
    '-f',
    'lavfi',
    '-i',
    'color=black:s=160x90:r=30:d=5',
    '-vf',
    "geq=lum='20+N':cb=128:cr=128",
    '-pix_fmt',
    'yuv420p',
  )
/**
 * Fails with the handler's own message, not with a later complaint about an undefined path.
 */
const keep = async (answer: { success: boolean; path?: string; error?: string }) => {
  if (!answer.path) throw new Error(answer.error)
  return answer.path
}

// At 30 frames a second the five-second ramp has 150 frames with luma 20 to 169, so second 2 is
// frame 60.
test('the last frame is the last one, and a named second is that second', async () => {
  const source = await ramp()
  const greys = await greyOf(media, source)
  const greyAt = async (options: object) => {
    const frame = await ffmpegHandler.extractFrame(source, options)
    if (!frame.success) throw new Error(frame.error)
    // `greyOf` measures files, so the base64 text has to become a JPEG on disk first.
    await writeFile(media.path('frame.jpg'), Buffer.from(frame.base64, 'base64'))
    return (await greyOf(media, media.path('frame.jpg')))[0]!
  }
  expect(Math.abs((await greyAt({})) - greys.at(-1)!)).toBeLessThan(1.5)
  expect(Math.abs((await greyAt({ position: 'first' })) - greys[0]!)).toBeLessThan(1.5)
  expect(Math.abs((await greyAt({ atS: 2 })) - greys[60]!)).toBeLessThan(1.5)
  expect(await ffmpegHandler.extractFrame('/gone.mp4')).toMatchObject({ success: false })
})

// The box is 110 - 10 = 100 wide and 70 - 20 = 50 high, and it overrides `cropBottom`. Cutting
// 0.18 keeps 0.820 of the height. `fit` overrides `width` and `height` and rounds 1079 to the even
// 1080. A width without a height scales nothing.
test.each([
  [
    { box: [10, 20, 110, 70], cropBottom: 0.2 },
    ["crop=w='min(100,iw)':h='min(50,ih)':x='min(10,iw-ow)':y='min(20,ih-oh)'"],
  ],
  [{ cropBottom: 0.18, width: 100, height: 50 }, ['crop=iw:trunc(ih*0.820/2)*2:0:0', 'scale=100:50']],
  [
    { fit: { width: 1079, height: 1920 }, width: 10, height: 10 },
    ['scale=1080:1920:force_original_aspect_ratio=increase,crop=1080:1920'],
  ],
  [{ width: 100 }, []],
])('a frame with %o', (options, filters) => {
  expect(frameFilters(options)).toEqual(filters)
})

/** What services and models get of a film's pictures. */
const TO_SEND: [string, (source: string) => Promise<string>][] = [
  ['piece', async (source) => keep(await ffmpegHandler.extractVideoClip(source, { startS: 0, endS: 2 }))],
  [
    'small copy',
    async (source) => {
      // Here the caller names the target, whereas `extractVideoClip` picks a temporary path; the
      // tests delete either one.
      const path = `${source}.small.mp4`
      const options = { targetBytes: 50_000_000, durationS: 2, isShown: true }
      expect(await ffmpegHandler.transcodeForAnalysis(source, path, options)).toMatchObject({ success: true })
      return path
    },
  ],
]

// Pixels of 64/45 make 720 stored columns 720 * 64 / 45 = 1024 shown ones. `tinterlace` weaves 50
// frames a second into 25 combed ones, which both outputs must have undone.
test.each(TO_SEND)('a %s of a tape is as wide as the tape is shown, and without combs', async (_, make) => {
  const source = await media.make(
    'tape.mp4',
    ...['-f', 'lavfi', '-i', 'testsrc2=s=720x576:r=50:d=2,tinterlace=interleave_top,fieldorder=tff'],
    ...['-vf', 'setsar=64/45', '-flags', '+ilme+ildct', '-pix_fmt', 'yuv420p'],
  )
  const path = await make(source)
  const entries = 'stream=width,height,sample_aspect_ratio'
  expect(await media.ask(path, '-show_entries', entries)).toBe('1024,576,1:1')
  const { stderr } = await runFfmpeg(['-i', path, '-vf', 'idet', '-f', 'null', '-'])
  const { tff, bff, progressive } = readFieldCounts(stderr)!
  // `idet` may misjudge single frames, so a clear majority is asked for instead of zero interlaced
  // ones.
  expect(progressive).toBeGreaterThan(10 * (tff + bff))
  await rm(path)
})

test('a stretch becomes a clip of its own', async () => {
  const options = {
    startS: 1,
    endS: 3,
    crop: { x: 3, y: 5, w: 101, h: 49 },
    fps: 16,
    fit: { width: 90, height: 160, contain: true },
  }
  // Two seconds at 16 frames a second make 32 frames, and one less is accepted. The odd crop
  // numbers go through `toEven`, and `contain` still fills the whole 90x160.
  const piece = await ffmpegHandler.extractVideoClip(await ramp(), options)
  expect(piece).toMatchObject({ success: true, durationS: 2, cropped: true })
  const path = await keep(piece)
  expect(
    await media.ask(path, '-count_frames', '-show_entries', 'stream=width,height,nb_read_frames'),
  ).toMatch(/^90,160,3[12]$/)
  await rm(path)
  // From 3 to 3 there is no length, which is refused before FFmpeg starts. Second 60 lies behind
  // the five-second ramp: FFmpeg then writes a container without a picture, which the size check
  // catches.
  for (const [startS, error] of [
    [3, 'inputPath, startS and endS required'],
    [60, 'the cut piece was empty'],
  ] as const)
    expect(
      await ffmpegHandler.extractVideoClip(await ramp(), { startS, endS: startS === 3 ? 3 : 61 }),
    ).toEqual({ success: false, error })
})

test('sounds of the timeline lie at their times, equally loud, and a silent or missing clip costs nothing', async () => {
  // A leftover dated 1970; the `rm` near the end expects ENOENT, so the extraction must have
  // cleared it away by then.
  const stale = join(tmpdir(), 'zq-timeline-audio-1-stale0.wav')
  await writeFile(stale, '')
  await utimes(stale, 0, 0)
  const mono = await media.make('mono.wav', '-f', 'lavfi', '-i', "aevalsrc='0.3*sin(3000*t)':d=9")
  // The spans start at 0, 2, 4 and 6 and sound for one second each, leaving a second of silence
  // between them.
  const spans = [0, 1, 2, 3].map((i) => ({ filePath: mono, startTime: i * 2, sourceIn: i, duration: 1 }))
  // Twice as fast it is as long as the others.
  Object.assign(spans[1]!, { duration: 2, speed: 2 })
  Object.assign(spans[2]!, { volume: 0.1 })
  const silent = { filePath: await ramp(), startTime: 0, duration: 1 }
  // `withoutMissing` lets the absent file pass; the same file without that option fails below and
  // is named in the error. The last span ends at 7, so the 8 seconds come from `seconds`.
  const path = await keep(
    await ffmpegHandler.extractTimelineAudio([...spans, silent, { ...silent, filePath: '/weg.wav' }], {
      withoutMissing: true,
      sampleRate: 48_000,
      channels: 2,
      seconds: 8,
    }),
  )
  const sound = await listen(media, path)
  expect(sound.seconds).toBeCloseTo(8, 1)
  for (const [i, { startTime }] of spans.entries()) {
    // The level of a sine is its peak divided by √2: 0.3 gives about 0.212, and the span at volume
    // 0.1 gives about 0.021.
    const level = (i === 2 ? 0.03 : 0.3) / Math.SQRT2
    expect(sound.level(startTime + 0.1, startTime + 0.9)).toBeCloseTo(level, 2)
    if (startTime < 6) expect(sound.level(startTime + 1.1, startTime + 1.9)).toBeLessThan(0.001)
  }
  await rm(path)
  expect(await ffmpegHandler.extractTimelineAudio([{ ...silent, filePath: '/weg.wav' }])).toMatchObject({
    error: expect.stringContaining('/weg.wav'),
  })
  await expect(rm(stale)).rejects.toThrow('ENOENT')
  expect(await ffmpegHandler.extractTimelineAudio([])).toMatchObject({
    error: 'No clip descriptors provided',
  })
})

// The two channels are exact opposites, so a plain average to mono would cancel to nothing.
test('who writes down what is said also hears a microphone that was wired the wrong way round', async () => {
  const opposite = "aevalsrc='0.3*sin(3000*t)|-0.3*sin(3000*t)':d=2"
  const filePath = await media.make('opposite.wav', '-f', 'lavfi', '-i', opposite)
  const path = await keep(await ffmpegHandler.extractTimelineAudio([{ filePath, startTime: 0, duration: 2 }]))
  expect((await listen(media, path)).level(0.5, 1.5)).toBeGreaterThan(0.03)
  await rm(path)
})

test('of two microphones one may be heard alone', async () => {
  const two = "aevalsrc='0.3*sin(3000*t)|0':d=2"
  const filePath = await media.make('two.wav', '-f', 'lavfi', '-i', two)
  // The tone is on side 0 alone. Picking that side must give its full level, not half of it, and
  // side 1 must stay silent, in mono as in stereo.
  for (const side of [0, 1] as const)
    for (const channels of [1, 2]) {
      const span = { filePath, startTime: 0, duration: 2, side }
      const path = await keep(await ffmpegHandler.extractTimelineAudio([span], { channels }))
      const level = (await listen(media, path)).level(0.5, 1.5)
      expect(level).toBeCloseTo(side ? 0 : 0.3 / Math.SQRT2, 2)
      await rm(path)
    }
})

// The source lasts 9 seconds and the span begins at 12. The file then holds a single frame of
// sound, not three seconds of silence, and its header can still be read.
test('behind the end of a sound there is silence, and no file that nobody can read', async () => {
  const mono = await media.make('mono.wav', '-f', 'lavfi', '-i', "aevalsrc='0.3*sin(3000*t)':d=9")
  const path = await keep(
    await ffmpegHandler.extractTimelineAudio([{ filePath: mono, sourceIn: 12, duration: 3 }]),
  )
  expect(readWavLayout(new Uint8Array(await readFile(path)).buffer).frames).toBe(1)
  await rm(path)
})

test('a film of many cuts is mixed in portions without a seam', async () => {
  const mono = await media.make('mono.wav', '-f', 'lavfi', '-i', "aevalsrc='0.3*sin(3000*t)':d=9")
  // The last cut starts at 3 + 59 * 0.5 = 32.5 and ends at 32.75, which is the length of the mix.
  // The three seconds before the first cut stay in as silence.
  const cuts = Array.from({ length: 60 }, (_, i) => ({
    filePath: mono,
    startTime: 3 + i * 0.5,
    sourceIn: i / 10,
    duration: 0.25,
  }))
  // It goes on through all portions.
  const under = { filePath: mono, startTime: 3, sourceIn: 0, duration: 9 }
  const path = await keep(await ffmpegHandler.extractTimelineAudio([...cuts, under]))
  const sound = await listen(media, path)
  expect(sound.seconds).toBeCloseTo(32.75, 2)
  expect(sound.level(0, 2.9)).toBeLessThan(0.001)
  for (const [i, { startTime }] of cuts.entries()) {
    // The long sound runs from 3 to 12, that is, under the first 18 cuts. There the gaps are
    // measured, as they hold it alone; during a cut the two sines overlap at varying phases and
    // have no fixed level. From cut 18 on the cut itself is heard and the gap is silent.
    if (i < 18) expect(sound.level(startTime + 0.26, startTime + 0.49)).toBeCloseTo(0.3 / Math.SQRT2, 2)
    else {
      expect(sound.level(startTime + 0.01, startTime + 0.24)).toBeCloseTo(0.3 / Math.SQRT2, 2)
      if (i < 59) expect(sound.level(startTime + 0.26, startTime + 0.49)).toBeLessThan(0.001)
    }
  }
  await rm(path)
})

test('half pictures become whole ones, with sound that the new file takes', async () => {
  const video = ['-f', 'lavfi', '-i', 'testsrc2=s=320x240:r=50:d=2', '-f', 'lavfi', '-i', 'sine=d=2']
  const tape = await media.make(
    'tape.mov',
    ...video,
    '-vf',
    'tinterlace=interleave_top,setfield=tff',
    '-flags',
    '+ilme+ildct',
    '-c:a',
    'pcm_s16le',
  )
  const answer = await ffmpegHandler.deinterlaceIfNeeded(tape)
  expect(answer).toMatchObject({ success: true, deinterlaced: true })
  const path = await keep(answer)
  // The tape carries PCM sound, which has to arrive as AAC in the new MP4.
  expect(await media.ask(path, '-show_entries', 'stream=codec_name')).toBe('h264\naac')
  await rm(path)
  const whole = await ramp()
  // Progressive footage comes back under its own path, without a copy and without `fields`.
  expect(await ffmpegHandler.deinterlaceIfNeeded(whole)).toEqual({
    success: true,
    path: whole,
    deinterlaced: false,
  })
  const summary = (tff: number, bff: number, whole: number) =>
    `Multi frame detection: TFF:  ${tff} BFF: ${bff} Progressive:   ${whole} Undetermined: 1\n`
  // The text can hold several summaries; an empty one in front must not hide the real counts.
  expect(readFieldCounts(summary(0, 0, 0) + summary(12, 3, 9))).toEqual({ tff: 12, bff: 3, progressive: 9 })
}, 300_000)

test('a voice sample joins its stretches, is loud enough, and is kept by name', async () => {
  // Sends kept voices into the test's own folder; the variable stays set for the tests that
  // follow.
  process.env.ZQ_VOICES_HOME = media.path('voices')
  const voice = await media.make('voice.m4a', '-f', 'lavfi', '-i', "aevalsrc='0.02*sin(3000*t)':d=9")
  const ranges = [1, 3, 5].map((start) => ({ start, end: start + 1 }))
  // Space and slash in the name become underscores, so the slash opens no subfolder.
  const sample = await ffmpegHandler.extractAudioClip(voice, { ranges, keepAs: 'Anna Maria/1' })
  expect(sample).toEqual({ success: true, path: media.path('voices/refs/Anna_Maria_1.wav') })
  const sound = await listen(media, media.path('voices/refs/Anna_Maria_1.wav'))
  // Three stretches of one second come out about 0.3 seconds longer than their sum.
  expect(sound.seconds).toBeCloseTo(3.3, 1)
  // A peak of 0.02 is a level of about 0.014, so the sample passes only if it was made louder.
  expect(sound.level(0.1, 0.9)).toBeGreaterThan(0.05)
  // A name already in use gives back the existing file with `kept`, though another stretch is
  // asked for.
  expect(await ffmpegHandler.extractAudioClip(voice, { startS: 0, endS: 1, keepAs: 'Anna Maria/1' })).toEqual(
    {
      success: true,
      path: media.path('voices/refs/Anna_Maria_1.wav'),
      kept: true,
    },
  )
})

test.each(TO_SEND)('a %s of an HDR film is as bright as that on an ordinary screen', async (_, make) => {
  const light = ['-color_primaries', 'bt2020', '-color_trc', 'arib-std-b67', '-colorspace', 'bt2020nc']
  // Luma 721 lies three quarters of the way from 64 to 940, the 10-bit video range. Two seconds at
  // 25 frames a second make the 50 frames expected below.
  const source = await media.make(
    'paper.mp4',
    ...['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=2,format=yuv420p10le,geq=lum=721:cb=512:cr=512'],
    ...['-c:v', 'libx265', '-x265-params', 'log-level=error', ...light, '-color_range', 'tv'],
  )
  const path = await make(source)
  const greys = await greyOf(media, path)
  await rm(path)
  expect(greys).toHaveLength(50)
  expect(Math.abs(greys[0]! - 228)).toBeLessThan(4)
})

test.each(TO_SEND)('a %s of a film is black where that is transparent', async (_, make) => {
  // The hidden colour is white with zero opacity: merely dropping the alpha channel would turn the
  // picture white.
  const white = ['-f', 'lavfi', '-i', 'color=white@0:s=160x90:r=25:d=2,format=yuva420p', '-c:v', 'libvpx-vp9']
  const path = await make(await media.make('clear.webm', ...white))
  expect((await greyOf(media, path))[0]).toBeLessThan(4)
  await rm(path)
})

test('a piece does not say that it began when the whole recording did', async () => {
  const size = ['-f', 'lavfi', '-i', 'color=black:s=160x90:r=25:d=5', '-timecode', '10:00:00:00']
  const source = await media.make('clock.mp4', ...size)
  const piece = await keep(await ffmpegHandler.extractVideoClip(source, { startS: 2, endS: 3 }))
  const clockOf = (path: string) => media.ask(path, '-show_entries', 'stream_tags=timecode')
  // Shows that the source does carry a timecode; otherwise the next check would pass without
  // proving anything.
  expect(await clockOf(source)).toContain('10:00:00')
  expect(await clockOf(piece)).not.toContain('10:00')
  await rm(piece, { force: true })
})
