/*
 * Checks the arithmetic behind what is heard of a film: the gain and pan of clips, music that
 * gives way to speech, which tracks and clips sound at all, and which part of a source is read.
 * The later tests cover levels per frame, the keyframes made from them, and WAV bytes read and
 * written. Most inputs are small enough to work out by hand. Gains are factors with 1 as
 * unchanged, while volumes in clips and tracks are percentages.
 */
import { describe, expect, test } from 'vitest'
import type { ClipAudio, TimelineClip, TrackControls } from '@/common/project'
import {
  type AudioBand,
  analyzeAudioBands,
  audioKeyframes,
  audioSpanCacheKey,
  clipAudioSourceSpan,
  clipCarriesAudio,
  clipLevelAt,
  clipPanAt,
  clipVolumeAt,
  decodeWavToAudioBuffer,
  duckingAt,
  isTrackAudible,
  levelsOf,
  soundSourceOf,
  speechSpansOf,
  toPcm16,
  trackGain,
  trackLevelOf,
  wavHeader,
} from '.'

/**
 * Starts at second 10 on the timeline, so that seconds within the clip and seconds of the timeline
 * can't be mistaken for each other unnoticed.
 */
const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type: 'audio',
  start: 10,
  duration: 4,
  ...extra,
})
const sound = (audio: ClipAudio) => clip({ audio })
/**
 * Keyframes from pairs of time and value, used for pan as well as for volume.
 */
const volume = (...points: [number, number][]) => points.map(([time, value]) => ({ time, value }))
/** As players and films hear it: its own volume, and what neighbours and its track leave of that. */
const heardAt = (subject: TimelineClip, time: number, track?: ReturnType<typeof trackLevelOf>) =>
  clipVolumeAt(subject, time) * clipLevelAt(subject, time, track)

describe('how loud a clip is', () => {
  // Each row holds a clip, a second within it and the expected gain. In the envelope row the line
  // from 100 to 0 stands at 50 after 1 of 2 seconds, and the fade at 1 of 4: 0.5 × 0.25 = 0.125,
  // with the volume of 10 ignored. The clip at double speed fades by its 4 seconds on the
  // timeline: at 3, half of the 2 second fade is left.
  test.each<[string, TimelineClip, number, number]>([
    ['unchanged by default', clip(), 1, 1],
    ['by its volume', sound({ volume: 150 }), 1, 1.5],
    ['by the older volume', clip({ props: { volume: 50 } }), 1, 0.5],
    ['by its gain line', sound({ clipGain: 50, volume: 50 }), 1, 0.25],
    ['silent when the gain line is at 0', sound({ clipGain: 0 }), 1, 0],
    ['silent when muted', sound({ muted: true }), 1, 0],
    ['fading in', sound({ fadeIn: 1 }), 0.25, 0.25],
    [
      'fading out by its length on the timeline',
      clip({ audio: { fadeOut: 2 }, speed: { rate: 2 }, outPoint: 8 }),
      3,
      0.5,
    ],
    [
      'by its envelope in place of its volume, and fading',
      clip({ audio: { volume: 10, fadeIn: 4 }, keyframes: { volume: volume([0, 100], [2, 0]) } }),
      1,
      0.125,
    ],
    [
      'as before while its envelope is held',
      clip({ keyframes: { volume: [{ time: 0, value: 50, easing: 'hold' }, ...volume([2, 0])] } }),
      1.9,
      0.5,
    ],
    ['by an envelope of the older kind', sound({ volumeKeyframes: volume([0, 200], [4, 0]) }), 1, 1.5],
    [
      'in a crossfade',
      clip({ crossfadeIn: { duration: 2, type: 'constantPower', linkedClipId: 'b' } }),
      1,
      Math.SQRT1_2,
    ],
    [
      'whole at the end of a piece that was cut off in its crossfade',
      clip({ duration: 0.5, crossfadeIn: { duration: 2, type: 'constantPower', linkedClipId: 'b' } }),
      0.5,
      1,
    ],
    [
      'whole between two crossfades that are longer than the clip',
      clip({
        crossfadeIn: { duration: 3, type: 'constantPower', linkedClipId: 'b' },
        crossfadeOut: { duration: 3, type: 'constantPower', linkedClipId: 'd' },
      }),
      2,
      1,
    ],
    [
      'out of a crossfade',
      clip({ crossfadeOut: { duration: 2, type: 'exponential', linkedClipId: 'b' } }),
      3,
      0.25,
    ],
  ])('%s', (_, subject, time, gain) => {
    // No track is passed, so only the clip's own settings and its crossfades count.
    expect(heardAt(subject, time)).toBeCloseTo(gain, 9)
  })

  test('follows its track: level, fader and automation on timeline time', () => {
    // Second 1 of the clip is second 11 of the timeline, where the line from 100 to 0 stands at
    // 50. Automation 0.5, gauge 0.5 and fader 2 multiply to 0.5.
    const track = { id: 't', gauge: 50, automationKeyframes: { volume: volume([10, 100], [12, 0]) } }
    expect(heardAt(clip(), 1, trackLevelOf(track, { t: { volume: 200 } }))).toBeCloseTo(0.5, 9)
  })

  test('pans in percent and never further than to one side', () => {
    expect(clipPanAt(sound({ pan: -150 }), 0)).toBe(-1)
    // The drawn line replaces the fixed pan of 5: three quarters of the way from -100 to 100 is
    // 50, so 0.5.
    expect(clipPanAt(sound({ pan: 5, panKeyframes: volume([0, -100], [4, 100]) }), 3)).toBe(0.5)
  })
})

/**
 * The span is in seconds of the recording. A clip from in point 10 that lasts 4 seconds plays 10
 * to 14 and fits into it; with 9 seconds it would need sound up to 19, beyond the cleaned part.
 */
const cleanedPart = { enhancedAudioSrc: 'local-media:///clean.mp3', enhancedAudioSpan: { from: 8, to: 16 } }
test.each<[string, Partial<TimelineClip>, string, number]>([
  ['as it was recorded', {}, '/take.wav', 0],
  ['cleaned', { props: { enhancedAudioSrc: 'local-media:///clean.mp3' } }, '/clean.mp3', 0],
  ['cleaned in the part that it plays', { props: cleanedPart }, '/clean.mp3', 8],
  ['as recorded once it plays more than that', { props: cleanedPart, duration: 9 }, '/take.wav', 0],
  ['from its copy backwards', { props: cleanedPart, isReversed: true, reversedMediaPath: '/r' }, '/r', 10],
])('a clip is heard %s', (_, extra, path, begins) => {
  const source = soundSourceOf(clip({ inPoint: 10, ...extra }), { path: '/take.wav' })
  // The answer names the second of the recording with which the chosen file begins. The cleaned
  // part begins at 8, so in point 10 lies 2 seconds into that file.
  expect(source).toMatchObject({ path, begins })
})

test('music gives way shortly before speech and comes back after it, also with a drawn volume', () => {
  const talk = (start: number) => clip({ id: `${start}`, start, duration: 1, props: { isSpeech: true } })
  // Out of order on purpose. The clips from 10.9 to 11.9 and from 12 to 13 are 0.1 s apart and
  // come back as one span, while the one at 30 stays by itself.
  const tracks = [{ id: 'v', name: 'v', type: 'audio' as const, clips: [talk(12), talk(10.9), talk(30)] }]
  const speech = speechSpansOf(tracks)
  expect(speech).toEqual([
    { from: 10.9, to: 13 },
    { from: 30, to: 31 },
  ])
  const music = clip({
    duration: 9,
    props: { isDuckable: true, duckAmount: 80, duckAttack: 0.5, duckRelease: 1 },
  })
  const level = trackLevelOf({ id: 't' }, null, speech)
  // The music starts at 10, so these are seconds 10.4 to 14.3 of the timeline. It sinks from 10.4
  // to 10.9, where speech begins, and an amount of 80 leaves 0.2; halfway it is at 0.6. Speech
  // ends at 13, but at 13.2 the music is still down, and it is halfway back at 13.8.
  const gains = [0.4, 0.65, 0.9, 3.2, 3.8, 4.3].map((time) => heardAt(music, time, level))
  expect(gains).toEqual([1, 0.6, 0.2, 0.2, 0.6, 1].map((gain) => expect.closeTo(gain, 9)))
  const drawn = { ...music, keyframes: { volume: volume([0, 50]) } }
  // Half by the drawn volume, and a fifth of that under speech at second 12.
  expect(heardAt(drawn, 2, level)).toBeCloseTo(0.1, 9)
  // Speech that can't be heard must not push music down, whether its track is muted, its fader is
  // at 0 or the clip itself is silent.
  expect(speechSpansOf([{ ...tracks[0]!, muted: true }])).toEqual([])
  expect(speechSpansOf(tracks, { v: { volume: 0 } })).toEqual([])
  const silent = [{ volume: 0 }, { clipGain: 0 }].map((audio) => ({ ...talk(2), audio }))
  expect(speechSpansOf([{ ...tracks[0]!, clips: silent }])).toEqual([])
  // Solo on the music track is different from a mute on the speech track: the spans stay as they
  // were.
  const alone = [tracks[0]!, { id: 'm', name: 'm', type: 'audio' as const, clips: [music], solo: true }]
  expect(speechSpansOf(alone)).toEqual(speech)
})

test.each([
  [0.5, 0.3],
  [0.8, 0.3],
  [3, 1],
])('in a pause of %s s music is left at %s at most', (pause, most) => {
  const speech = [
    { from: 0, to: 4 },
    { from: 4 + pause, to: 9 },
  ]
  // A hundred moments from the end of the first speech until just before the next, so that the
  // highest gain in between is found wherever it lies. Short pauses keep the music down
  // throughout, and 3 seconds let it come back fully.
  const times = Array.from({ length: 100 }, (_, i) => 4 + (i / 100) * pause)
  const gains = times.map((time) => duckingAt({ isDuckable: true }, time, speech))
  expect(Math.max(...gains)).toBeCloseTo(most, 9)
})

test('only audible tracks are heard', () => {
  // One solo silences the tracks without it, and a mute wins over a solo on the same track.
  const tracks = [{ id: 'a' }, { id: 'b', solo: true }, { id: 'c', solo: true, muted: true }]
  expect(tracks.map((track) => isTrackAudible(track, tracks))).toEqual([false, true, false])
  expect(isTrackAudible(tracks[0]!, [tracks[0]!], { a: { muted: true } })).toBe(false)
  // The video track goes along with the main audio track: muting that one silences both, and its
  // solo lets both be heard.
  const sound = { id: 's', type: 'audio' as const, isMainAudioTrack: true }
  const film = [{ id: 'v', type: 'video' as const }, sound, { id: 'm', type: 'audio' as const }]
  const heard = (controls: TrackControls) => film.map((track) => isTrackAudible(track, film, controls))
  expect(heard({ s: { muted: true } })).toEqual([false, false, true])
  expect(heard({ s: { solo: true } })).toEqual([true, true, false])
  // Gains are held between 0 and 2. A value that is no number counts as unchanged, not as silence.
  const volumes = [250, -10, Number.NaN, undefined]
  expect(volumes.map((value) => trackGain({ a: { volume: value } }, 'a'))).toEqual([2, 0, 1, 1])
})

test('clips without sound are left out of every mix', () => {
  const video = { type: 'video' } as const
  // A medium that doesn't say whether it has sound is taken to have some; only an explicit false
  // rules it out.
  expect(clipCarriesAudio(clip({ type: 'video' }), video)).toBe(true)
  expect(clipCarriesAudio(clip(), null)).toBe(false)
  // Its medium was taken out of the list, its file is there.
  expect(clipCarriesAudio(clip({ path: '/film/assets/media/song.mp3' }), null)).toBe(true)
  expect(clipCarriesAudio(clip({ type: 'video' }), { ...video, hasAudio: false })).toBe(false)
  // Each of these is enough by itself, though the medium could be heard.
  for (const extra of [
    { disabled: true },
    { isFreezeFrame: true },
    { audio: { muted: true } },
    { type: 'image' },
  ] as const)
    expect(clipCarriesAudio(clip(extra), video)).toBe(false)
})

test('a range plays only its part of a clip, at the speed of the clip', () => {
  // Lies from 10 to 14 on the timeline and plays source seconds 2 to 10. The range from 11 to 12.5
  // covers seconds 1 to 2.5 of the clip, doubled and added to the in point: 4 to 7. What is played
  // counts in timeline seconds, so 1.5.
  const fast = clip({ inPoint: 2, outPoint: 10, speed: { mode: 'standard', rate: 2 } })
  expect(clipAudioSourceSpan(fast, { duration: 20 }, null, { renderStart: 11, renderEnd: 12.5 })).toEqual({
    start: 4,
    end: 7,
    srcDuration: 20,
    played: 1.5,
  })
  expect(clipAudioSourceSpan(fast)).toMatchObject({ start: 2, end: 10, played: 4 })
  // The range ends before the clip starts, which must give 0 and not a negative length.
  expect(clipAudioSourceSpan(fast, null, null, { renderEnd: 5 }).played).toBe(0)
  // The key holds the start and the length, not the end, each with three decimals; an end before
  // the start gives length 0.
  expect(audioSpanCacheKey('m1', 1.5, 4)).toBe('m1|1.500|2.500')
  expect(audioSpanCacheKey('m1', 4, 1.5)).toBe('m1|4.000|0.000')
})

describe('the notes of a sound', () => {
  // One second of a pure tone, so 25 frames at 25 frames per second.
  const tone = (hertz: number, amplitude = 0.5) =>
    Float32Array.from({ length: 48_000 }, (_, i) => amplitude * Math.sin((2 * Math.PI * hertz * i) / 48_000))
  test.each<[string, number, AudioBand]>([
    ['low', 100, 'bass'],
    ['middle', 1000, 'mid'],
    ['high', 8000, 'treble'],
  ])('%s ones are told apart', async (_, hertz, loudest) => {
    const bands = await analyzeAudioBands(tone(hertz), 48_000, 25)
    expect(bands.frameCount).toBe(25)
    // Four times the root mean square of this sine is about 1.41, which is capped at 1. Frame 12
    // lies in the middle, away from where the tone begins and ends.
    expect(bands.amplitude[12]).toBe(1)
    const levels = (['bass', 'mid', 'treble'] as const).map((band) => [bands[band][12]!, band] as const)
    expect(levels.sort(([a], [b]) => b - a)[0]![1]).toBe(loudest)
  })

  test('move a picture as far as the drum does, however quiet they are beside it', async () => {
    // Sounds for the first 9600 samples, 0.2 s, of each stretch and is silent for the rest.
    const beat = (hertz: number, amplitude: number, every: number) => (i: number) =>
      i % every < 9600 ? amplitude * Math.sin((2 * Math.PI * hertz * i) / 48_000) : 0
    // The cymbal has a fortieth of the drum's amplitude and another rhythm, so its band can't just
    // follow the drum.
    const [drum, cymbal] = [beat(80, 0.8, 24_000), beat(9000, 0.02, 32_000)]
    const song = Float32Array.from({ length: 480_000 }, (_, i) => drum(i) + cymbal(i))
    const pieces = [{ first: 0, bands: await analyzeAudioBands(song, 48_000, 25) }]
    for (const band of ['bass', 'treble'] as const) {
      // Ten seconds make 250 frames. Both bands have to reach 1 and fall close to 0, which works
      // only if each is measured by its own loud moments.
      const levels = levelsOf(band, pieces, 250)
      expect([Math.max(...levels), Math.min(...levels)], band).toEqual([1, expect.closeTo(0, 1)])
    }
    // The other side of that scaling: the traces that a low hum leaves in the treble must not be
    // blown up to full level. The floor of a thousandth of the loudest band prevents it.
    const hum = [{ first: 0, bands: await analyzeAudioBands(tone(100), 48_000, 25) }]
    // The first and the last frame hold its beginning and end.
    expect(Math.max(...levelsOf('treble', hum, 25).slice(1, -1))).toBeLessThan(0.1)
  })

  test('become keyframes only where they change', async () => {
    const { bass } = await analyzeAudioBands(new Float32Array(48_000), 48_000, 25)
    expect(audioKeyframes(bass, 25, 10, 90)).toEqual([
      { id: 'kf_audio_0', time: 0, value: 10, easing: 'linear' },
    ])
    // A beat after a pause, in which the picture stands still.
    const levels = Float32Array.of(0, 0, 0, 0.01, 0.5, 0.51, 1, 0.8)
    // A minimum above the maximum turns the movement round: level 0.5 gives 50 and level 1 gives
    // 0. Frame 3 differs by only 0.01, within the threshold of 0.02, and is written just because
    // frame 4 jumps; frame 5 is there for the same reason before frame 6.
    expect(
      audioKeyframes(levels, 25, 100, 0).map(({ time, value }) => [Math.round(time * 25), value]),
    ).toEqual([
      [0, 100],
      [3, 99],
      [4, 50],
      [5, 49],
      [6, 0],
      [7, 20],
    ])
  })
})

describe('reading an extracted WAV file', () => {
  // Decoding needs nothing but createBuffer of an audio context, so it runs here without a
  // browser.
  const context = {
    createBuffer: (channels: number, length: number, sampleRate: number) => {
      const data = Array.from({ length: channels }, () => new Float32Array(length))
      return { data, sampleRate, getChannelData: (channel: number) => data[channel]! }
    },
  }
  /** A stereo file with an odd chunk before its samples. */
  function wav({ tag = 1, bits = 16, samples = [16384, -32768, 0, 8192] } = {}) {
    // RIFF header 12 bytes, fmt chunk 24, LIST chunk 12, data header 8: the samples begin at 56.
    const view = new DataView(new ArrayBuffer(12 + 24 + 12 + 8 + samples.length * 2))
    const text = (at: number, value: string) =>
      new Uint8Array(view.buffer).set(new TextEncoder().encode(value), at)
    text(0, 'RIFF')
    text(8, 'WAVEfmt ')
    view.setUint32(16, 16, true)
    view.setUint16(20, tag, true)
    view.setUint16(22, 2, true)
    // The RIFF size, byte rate and block size stay 0, so these tests pass only if reading does
    // without them.
    view.setUint32(24, 48000, true)
    view.setUint16(34, bits, true)
    text(36, 'LIST')
    // Chunks are padded to even length: after 8 bytes of header and 3 of content comes one filler
    // byte, which puts the next chunk at 48 and not at 47.
    view.setUint32(40, 3, true)
    text(48, 'data')
    view.setUint32(52, samples.length * 2, true)
    for (const [i, value] of samples.entries()) view.setInt16(56 + i * 2, value, true)
    return view.buffer
  }

  test('separates the channels', () => {
    const { data, sampleRate } = decodeWavToAudioBuffer(context, wav())
    // Samples lie left, right, left, right and are divided by 32768, so 16384 becomes 0.5 and
    // -32768 becomes -1.
    expect([sampleRate, ...data.map((channel) => [...channel])]).toEqual([48000, [0.5, 0], [-1, 0.25]])
  })

  test('reads what a mix has written, cut off where it is too loud', () => {
    const channels = [new Float32Array([0.5, 1.5]), new Float32Array([-1, 0])]
    const bytes = Uint8Array.from([...wavHeader(2, 44_100, 2), ...toPcm16(channels)])
    const { data, sampleRate } = decodeWavToAudioBuffer(context, bytes.buffer)
    expect(sampleRate).toBe(44_100)
    // Scaled back to whole numbers: 0.5 was written as 16383, and 1.5 stops at 32767, the highest
    // 16 bit value, where it would otherwise wrap round.
    expect(data.map((samples) => [...samples].map((value) => value * 32768))).toEqual([
      [16383, 32767],
      [-32768, 0],
    ])
  })

  // The 44 zero bytes are long enough for a header and fail only by their missing marks. A data
  // chunk without samples is treated like none.
  test.each([
    [new ArrayBuffer(10), 'WAV zu kurz'],
    [new ArrayBuffer(44), 'Keine RIFF/WAVE-Datei'],
    [wav({ samples: [] }), 'WAV ohne fmt/data-Chunk'],
    [wav({ bits: 24 }), 'WAV-Format wird hier nicht gelesen: tag=1 bits=24'],
  ])('refuses what it cannot read', (bytes, message) => {
    expect(() => decodeWavToAudioBuffer(context, bytes)).toThrow(message)
  })
})
