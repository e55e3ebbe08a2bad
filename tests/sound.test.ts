/*
 * Measures what the sound mix really puts out, as loudness, pitch or single samples. FFmpeg writes
 * known sources, small builders make timelines from them, and the mix page of the running app
 * renders these to samples. Most checks compare loudness with that of the plain tone, so that 1
 * means unchanged and 0 silent. The last two tests make whole films and measure the files, as the
 * way from the mix into a film has to hold as well.
 */
import { mkdirSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ClipAudio, TimelineClip, TimelineTrack } from '@/common/project'
import type { MixOptions } from '@/ui/render/mix'
import { type RunningApp, startApp } from './app'
import { makeFilm, payloadOf, requestOf } from './exports'
import { ffmpeg } from './helpers'
import '@/ui/render/mix/mix.dev'

let app: RunningApp
let folder: string

/** Loudness of the tone, of half the full scale. */
const TONE = 0.5 / Math.SQRT2
/**
 * FFmpeg's sine has an amplitude of 1/8, so volume=4 brings it to 0.5. The left source has the
 * same height and strength, as 880 * PI * t is 440 turns a second. The names serve as file names
 * and as media ids.
 */
const SOURCES = {
  tone: 'sine=f=440:r=48000:d=60,volume=4,aformat=channel_layouts=mono',
  left: 'aevalsrc=0.5*sin(880*PI*t)|0:c=stereo:s=48000:d=60',
  noise: 'anoisesrc=r=48000:d=60:a=0.4:seed=5,tremolo=f=0.3:d=0.8,aformat=channel_layouts=stereo',
}

beforeAll(async () => {
  app = await startApp({ devPage: 'mix' })
  await app.page.waitForFunction('globalThis.soundMix')
  folder = join(app.projectsRoot, 'sound')
  mkdirSync(folder, { recursive: true })
  for (const [name, source] of Object.entries(SOURCES))
    ffmpeg('-f', 'lavfi', '-i', source, join(folder, `${name}.wav`))
})
afterAll(() => app.stop())

/**
 * What a test passes comes last and wins over these defaults.
 */
const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type: 'audio',
  mediaId: 'tone',
  start: 0,
  duration: 4,
  ...extra,
})
const track = (clips: TimelineClip[], extra: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id: 't',
  name: 't',
  type: 'audio',
  clips,
  ...extra,
})
/**
 * A function, because the folder is known only once beforeAll has run.
 */
const media = () =>
  Object.keys(SOURCES).map((id) => ({
    id,
    name: id,
    type: 'audio' as const,
    duration: 60,
    url: toLocalMediaUrl(join(folder, `${id}.wav`)),
  }))
/**
 * The mix is a second longer than the usual clip, so that silence after its end can be heard.
 */
const mixOf = (tracks: TimelineTrack[], extra: Partial<MixOptions> = {}): MixOptions => ({
  tracks,
  media: media(),
  durationSec: 5,
  ...extra,
})

/** Loudness of both channels at some seconds, as parts of the tone's own. */
async function heard(options: MixOptions, seconds: number[]): Promise<[left: number[], right: number[]]> {
  const levels = await app.page.evaluate(
    async (options) => (await soundMix.render(options)).map((samples) => soundMix.levelsOf(samples)),
    options,
  )
  // There are ten levels a second, and the seconds count from the beginning of the mix, not of the
  // film: with startSec 1, second 0.5 lies at 1.5 in the film.
  return levels.map((all) => seconds.map((time) => all[Math.floor(time * 10)]! / TONE)) as [
    number[],
    number[],
  ]
}

const composition = {
  id: 'inner',
  name: 'inner',
  duration: 4,
  frameRate: 30,
  backgroundColor: '#000',
  resolution: { width: 640, height: 360 },
}
/**
 * The inner tone sounds from 1 to 3 s. At double speed the outer clip brings that to 0.5 to 1.5 s.
 */
const nested = (extra: Partial<TimelineClip>) =>
  mixOf([track([clip({ type: 'precomp', compositionId: 'inner', ...extra })], { type: 'video' })], {
    compositions: [{ ...composition, tracks: [track([clip({ start: 1, duration: 2 })])] }],
  })
/**
 * From 100 percent at 0 s down to 0 at 2 s. The tenth of a second that begins at 1 s has its
 * middle at 1.05 s, hence 47.5 percent, or about 0.48.
 */
const volume = { volume: [0, 2].map((time) => ({ time, value: 100 - time * 50 })) }
/**
 * The speed grows from 1 to 3, on average 2, so a clip of 4 s uses up 8 s of its source.
 */
const rising = {
  points: [
    { t: 0, v: 1 },
    { t: 1, v: 3 },
  ],
}

describe('a mix', () => {
  // The options are functions because the table is built before beforeAll sets the folder. Where
  // no right side is given, the left one's levels hold for both. In the case with speech, the
  // speech has a volume of 0.1 percent and adds next to nothing, so the 0.3 is the lowered music
  // itself. The loudness target sums the power of two equal sides, so each has its root of a half:
  // about 0.22 of the tone for -20 LUFS.
  test.each<[string, () => MixOptions, seconds: number[], left: number[], right?: number[]]>([
    ['is as loud as the source', () => mixOf([track([clip()])]), [0, 3.9, 4], [1, 1, 0]],
    [
      'panned hard left leaves the right side silent, and the left one as loud as it is',
      () => mixOf([track([clip({ audio: { pan: -100 } })])]),
      [0, 3],
      [1, 1],
      [0, 0],
    ],
    ['is silent at gain 0', () => mixOf([track([clip({ audio: { clipGain: 0 } })])]), [0, 3], [0, 0]],
    [
      'fades, also where it begins inside the fade',
      () => mixOf([track([clip({ audio: { fadeIn: 2 } })])], { startSec: 1 }),
      [0, 0.5, 1.5],
      [0.53, 0.775, 1],
    ],
    ['follows a drawn volume', () => mixOf([track([clip({ keyframes: volume })])]), [1, 2.5], [0.48, 0]],
    [
      'leaves out what is muted, switched off or hidden',
      () =>
        mixOf([
          track([clip()], { id: 'a', muted: true }),
          track([clip()], { id: 'b', hidden: true }),
          track([clip({ disabled: true })]),
        ]),
      [1],
      [0],
    ],
    ['plays nested compositions', () => nested({}), [0.5, 1.5, 3.5], [0, 1, 0]],
    [
      'plays them at the speed of the clip around them',
      () => nested({ duration: 2, speed: { mode: 'standard', rate: 2 } }),
      [0.3, 0.5, 1.4, 1.5],
      [0, 1, 1, 0],
    ],
    [
      'lets music give way to speech',
      () =>
        mixOf([
          track([clip({ props: { isDuckable: true } })]),
          track([clip({ start: 1, duration: 1, props: { isSpeech: true }, audio: { volume: 0.1 } })]),
        ]),
      [0.5, 1.5, 3.5],
      [1, 0.3, 1],
    ],
    [
      'begins with the echo of a clip that is over',
      () =>
        mixOf(
          [track([clip({ audio: { effects: { delay: { enabled: true, amount: 100, feedback: 0 } } } })])],
          {
            startSec: 4,
          },
        ),
      [0, 0.1, 0.3],
      [1, 1, 0],
    ],
    [
      'is brought to a loudness',
      () => mixOf([track([clip()])], { loudnessTarget: { targetLUFS: -20, truePeakLimit: -1 } }),
      [1],
      // Both sides count.
      [10 ** ((-20 + 0.691) / 20) / Math.SQRT2 / TONE],
    ],
    [
      'plays generated tones',
      () => mixOf([track([clip({ mediaId: null, isToneGenerator: true, toneParams: { amplitude: 0.25 } })])]),
      [1],
      [0.5],
    ],
  ])('%s', async (_, options, seconds, left, right = left) => {
    // Two digits allow a difference of less than 0.005.
    const close = (levels: number[]) => levels.map((level) => expect.closeTo(level, 2))
    expect(await heard(options(), seconds)).toEqual([close(left), close(right)])
  })

  // The source plays on the left side only.
  test.each<[string, ClipAudio['effects'], left: number, right: number]>([
    ['its sides swapped', { channelFill: { enabled: true, mode: 'swap' } }, 0, 1],
    ['one side on both', { channelFill: { enabled: true, mode: 'mono-left' } }, 1, 1],
    ['both sides mixed', { channelFill: { enabled: true } }, 0.5, 0.5],
    ['its pitch raised and its sides kept', { pitchShift: { enabled: true, semitones: 7 } }, 1, 0],
    ['its treble cut', { bassTreble: { enabled: true, treble: -24 } }, 0.99, 0],
    [
      'its own frequency raised',
      { parametricEQ: { enabled: true, bands: [{ frequency: 440, gain: 6, Q: 1 }] } },
      2,
      0,
    ],
    ['background noise removed', { denoise: { enabled: true, strength: 100 } }, 1, 0],
    ['another level', { autoLevel: { enabled: true, offsetDb: -6 } }, 0.5, 0],
    ['an effect switched off', { bassTreble: { enabled: false, bass: 24 } }, 1, 0],
  ])('plays a clip with %s', async (_, effects, left, right) => {
    const [l, r] = await heard(mixOf([track([clip({ mediaId: 'left', audio: { effects } })])]), [2])
    // One digit allows 0.05, enough for decibels: 6 dB are a factor of 1.995, and -6 dB one of
    // 0.501.
    expect(l![0]!).toBeCloseTo(left, 1)
    expect(r![0]!).toBeCloseTo(right, 1)
  })

  test.each([150, 40, 5])('a saturated clip at %i percent stays as loud as it is', async (volume) => {
    const levelAt = async (drive: number) => {
      const effects = { distortion: { enabled: true, drive } }
      const [left] = await heard(mixOf([track([clip({ audio: { volume, effects } })])]), [2])
      return left![0]!
    }
    // Both levels have the same volume in them, so it cancels out and only the effect of the drive
    // remains.
    expect((await levelAt(50)) / (await levelAt(0))).toBeCloseTo(1, 1)
  })

  test('a clip that is saturated by half is as loud as both halves together', async () => {
    const levelAt = async (mix: number) => {
      const distortion = { enabled: true, drive: 5, mix }
      const [left] = await heard(mixOf([track([clip({ audio: { effects: { distortion } } })])]), [2])
      return left[0]!
    }
    const [dry, half, wet] = [await levelAt(0), await levelAt(50), await levelAt(100)]
    expect(dry).toBeCloseTo(1, 2)
    // Were the saturated sound late against the dry one, the two would partly cancel each other
    // out and the half mix would fall below the mean of both.
    expect(half! / ((dry! + wet!) / 2)).toBeCloseTo(1, 1)
  })

  // The pitch is taken around 0.1 s and 3.9 s. On the curve the speed there is 1 + 2 * 0.1 / 4 =
  // 1.05 and 1 + 2 * 3.9 / 4 = 2.95, which makes 462 and 1298 Hz of 440.
  test.each<[string, Partial<TimelineClip>, beginning: number, end: number]>([
    ['half as high at half the speed', { speed: { mode: 'standard', rate: 0.5 } }, 220, 220],
    [
      'as high as before where the clip keeps its pitch',
      { speed: { mode: 'standard', rate: 1.5, audio: { keepPitch: true } } },
      440,
      440,
    ],
    [
      'rising along a speed curve',
      { speed: { mode: 'curve', curve: { ...rising, easing: 'linear' } }, outPoint: 8 },
      462,
      1298,
    ],
    ['an octave up', { audio: { effects: { pitchShift: { enabled: true, semitones: 12 } } } }, 880, 880],
  ])('plays a tone %s', async (_, extra, beginning, end) => {
    const pitches = await app.page.evaluate(
      async (options) => {
        const [samples] = await soundMix.render(options)
        return [0.05, 3.85].map((time) => {
          const part = samples.subarray(time * 48_000, (time + 0.1) * 48_000)
          // Rising passages through zero lie one period apart, so n of them span n - 1 periods. At
          // 440 Hz a period has about 109 samples.
          const rises = [...part.keys()].filter((i) => i > 0 && part[i - 1]! < 0 && part[i]! >= 0)
          return ((rises.length - 1) / (rises.at(-1)! - rises[0]!)) * 48_000
        })
      },
      mixOf([track([clip(extra)])]),
    )
    // Three percent is about half a semitone.
    expect(Math.abs(pitches[0]! / beginning - 1)).toBeLessThan(0.03)
    expect(Math.abs(pitches[1]! / end - 1)).toBeLessThan(0.03)
  })

  test.each<[string, ClipAudio['effects']]>([
    ['a room', { reverb: { enabled: true } }],
    ['echoes', { delay: { enabled: true, feedback: 60 } }],
    ['a compressed voice', { voiceEnhance: { enabled: true }, compressor: { enabled: true } }],
  ])('has no seam in %s, and sounds the same in a part of the film', async (_, effects) => {
    // The clip outlasts both ranges, so its end plays no part in the comparison.
    const long = (startSec: number, durationSec: number) =>
      mixOf([track([clip({ mediaId: 'noise', duration: 50, audio: { effects } })])], {
        startSec,
        durationSec,
      })
    const difference = await app.page.evaluate(
      async (whole, part) => {
        const [film] = await soundMix.render(whole)
        const [range] = await soundMix.render(part)
        // The part begins at 13 s, which is sample 624000 of the whole. Noise doesn't repeat like
        // a tone, so even a small shift between the two would show as a difference.
        const before = (part.startSec ?? 0) * 48_000
        return range.reduce((most, sample, i) => Math.max(most, Math.abs(sample - film[before + i]!)), 0)
      },
      long(0, 45),
      long(13, 30),
    )
    // The largest difference of any single sample counts, not the mean, which would hide a short
    // click.
    expect(difference).toBeLessThan(0.001)
  })

  test('names what it could not read and goes on without it', async () => {
    const lost = clip({ id: 'x', title: 'Sprecher', mediaId: 'lost' })
    const options = mixOf([track([clip()]), track([lost])])
    // No such file is ever written, so reading it fails.
    const url = toLocalMediaUrl(join(folder, 'lost.wav'))
    options.media = [...options.media, { id: 'lost', type: 'audio', duration: 9, url }]
    // The write function is made inside the page, since functions can't be passed to it as
    // arguments.
    const mix = (options: MixOptions) =>
      app.page.evaluate(
        (options) => soundMix.mixTimelineAudio({ ...options, write: async () => {} }),
        options,
      )
    expect(await mix(options)).toMatchObject({ skipped: 1, skippedClips: ['Sprecher'], total: 2 })
    // With nothing readable left the mix fails, whereas a timeline without clips is no failure and
    // gives null.
    await expect(mix({ ...options, tracks: [track([lost])] })).rejects.toThrow('decoded')
    expect(await mix({ ...options, tracks: [] })).toBeNull()
  })
})

test('a film is as loud as its mono and surround sources', async () => {
  const surround = join(folder, 'surround.wav')
  // Six channels, with the tone on the front left one and silence on the other five.
  const left = `0.5*sin(880*PI*t)|${Array(5).fill(0).join('|')}:c=5.1`
  ffmpeg('-f', 'lavfi', '-i', `aevalsrc=${left}:d=5:s=48000`, surround)
  // The mono tone fills the first second and the surround one the second, so one film answers for
  // both.
  const payload = payloadOf({
    tracks: [[clip({ duration: 1 }), clip({ id: 'd', mediaId: 'surround', start: 1, duration: 1 })]],
    media: [...media(), { ...media()[0]!, id: 'surround', url: toLocalMediaUrl(surround) }],
    width: 640,
    height: 360,
    seconds: 2,
  })
  const outputPath = join(folder, 'film.mp4')
  const result = await makeFilm(app, requestOf(payload, outputPath))
  expect(result).toMatchObject({ success: true, audioMissing: false })
  // Only the left channel is taken. Mixing both down would halve the surround tone, whose right
  // side is silent.
  const bytes = ffmpeg(
    '-i',
    outputPath,
    '-ac',
    '1',
    '-af',
    'pan=mono|c0=c0',
    '-ar',
    '48000',
    '-f',
    's16le',
    '-',
  )
  const levelAt = (second: number) => {
    // A tenth of a second, at two bytes a sample, brought to the range from -1 to 1.
    const samples = Array.from(
      { length: 4800 },
      (_, i) => bytes.readInt16LE((second * 48_000 + i) * 2) / 32768,
    )
    return Math.sqrt(samples.reduce((sum, sample) => sum + sample ** 2, 0) / samples.length)
  }
  expect(levelAt(0.5) / TONE).toBeCloseTo(1, 1)
  expect(levelAt(1.5) / TONE).toBeCloseTo(1, 1)
})

test('what moves with the sound does so in a film, too', async () => {
  const square = { shapeType: 'rectangle', width: 100, height: 100, fillColor: '#ffffff' }
  // The square's own opacity is 0 and the tone begins at 1 s, so whatever is seen of it comes from
  // the sound.
  const dancing = { opacity: { type: 'audioReactive', params: { amplitude: 100 } } }
  const payload = payloadOf({
    tracks: [
      [{ type: 'shape', duration: 2, props: { ...square, opacity: 0, expressions: dancing } }],
      [clip({ start: 1, duration: 1 })],
    ],
    media: media(),
    width: 640,
    height: 360,
    seconds: 2,
  })
  const outputPath = join(folder, 'dancing.mp4')
  expect(await makeFilm(app, requestOf(payload, outputPath))).toMatchObject({ success: true })
  // The middle of each picture shrinks to one grey pixel, which makes one byte a picture. At 30
  // pictures a second, bytes 15 and 45 stand for 0.5 s, still silent, and 1.5 s, with the tone.
  const greys = [
    ...ffmpeg('-i', outputPath, '-vf', 'crop=16:16,scale=1:1,format=gray', '-f', 'rawvideo', '-'),
  ]
  expect(greys[15]).toBeLessThan(10)
  expect(greys[45]).toBeGreaterThan(100)
})
