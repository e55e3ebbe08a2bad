import { describe, expect, test } from 'vitest'
import type { Composition, TimelineClip, TimelineTrack } from '@/common/project'
import { joinedSounds, type PlannedMedia, planSounds, type SoundTimeline } from '.'

const clip = (extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id: 'c',
  type: 'audio',
  mediaId: 'm',
  start: 10,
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
const mediaById = new Map<string, PlannedMedia>([['m', { id: 'm', type: 'video', duration: 30 }]])
const plan = (tracks: TimelineTrack[], extra: Partial<SoundTimeline> = {}) =>
  planSounds({ tracks, mediaById, ...extra })
/** Timeline start and end, source time at the start, speed. */
const playedBy = (extra: Partial<TimelineClip>) =>
  plan([track([clip(extra)])]).flatMap(({ pieces }) =>
    pieces.map(({ start, end, source, rate }) =>
      [start, end, source, rate].map((value) => Number(value.toFixed(6))),
    ),
  )
const remap = (...points: [number, number][]) => ({
  timeRemap: { enabled: true, keyframes: points.map(([time, value]) => ({ time, value })) },
})

describe('what a clip plays', () => {
  test.each<[string, Partial<TimelineClip>, number[][]]>([
    ['from its in point', { inPoint: 2 }, [[10, 14, 2, 1]]],
    ['at its speed', { inPoint: 2, speed: { rate: 2 } }, [[10, 14, 2, 2]]],
    ['until its source ends', { inPoint: 27 }, [[10, 13, 27, 1]]],
    [
      'silent while a picture stands or goes back',
      remap([0, 0], [1, 2], [2, 2], [3, 0], [4, 1]),
      [
        [10, 11, 0, 2],
        [13, 14, 0, 1],
      ],
    ],
  ])('%s', (_, extra, pieces) => {
    expect(playedBy(extra)).toEqual(pieces)
  })

  test('along a speed curve without a gap, and all of it', () => {
    const curve = {
      points: [
        { t: 0, v: 1 },
        { t: 1, v: 4 },
      ],
    }
    const pieces = playedBy({ speed: { mode: 'curve', curve }, inPoint: 1, outPoint: 11 })
    for (const [i, [start, , source]] of pieces.slice(1).entries()) {
      const [before, end, from, rate] = pieces[i] as [number, number, number, number]
      expect(start).toBeCloseTo(end, 5)
      expect(source).toBeCloseTo(from + (end - before) * rate, 3)
    }
    const [start, end, source, rate] = pieces.at(-1) as [number, number, number, number]
    expect(source + (end - start) * rate).toBeCloseTo(11, 3)
  })
})

describe('a crossfade between two clips', () => {
  const fade = (linkedClipId: string, extra = {}) => ({
    duration: 1,
    type: 'constantPower' as const,
    linkedClipId,
    ...extra,
  })
  const first = clip({ id: 'a', inPoint: 2, outPoint: 6, crossfadeOut: fade('b') })
  const second = clip({ id: 'b', start: 14, inPoint: 6, outPoint: 10, crossfadeIn: fade('a') })
  const heardAt = (clips: TimelineClip[], time: number) =>
    plan([track(clips)])
      .filter(({ pieces }) => pieces[0]!.start <= time && time < pieces.at(-1)!.end)
      .map(({ volumeAt, levelAt }) => volumeAt(time) * levelAt(time))
  const loudness = (clips: TimelineClip[]) =>
    [13.25, 13.51, 13.75, 13.99, 14.01, 14.25, 14.49, 15].map((time) =>
      heardAt(clips, time).reduce((sum, level) => sum + level, 0),
    )

  test('of one sound is not heard, and leads from one volume to the other', () => {
    expect(loudness([first, second])).toEqual(Array(8).fill(expect.closeTo(1, 9)))
    const quiet = { ...second, audio: { volume: 50 } }
    expect(loudness([first, quiet])).toEqual(
      [1, 0.995, 0.875, 0.755, 0.745, 0.625, 0.505, 0.5].map((level) => expect.closeTo(level, 9)),
    )
  })

  test('with a clip that lies outside of the composition takes nothing away', () => {
    expect([13.25, 13.75, 13.99].flatMap((time) => heardAt([first], time))).toEqual([1, 1, 1])
  })

  const other = { ...second, inPoint: 20, outPoint: 24 }
  const beyondCut = (one: TimelineClip, two: TimelineClip) => [
    { ...one, crossfadeOut: fade('b', { beyondCut: true }) },
    { ...two, crossfadeIn: fade('a', { beyondCut: true }) },
  ]
  test.each<[string, TimelineClip[], [end: number, start: number]]>([
    ['that somebody wants lets both be heard around the cut', beyondCut(first, other), [14.5, 13.5]],
    [
      'goes as far as the files do',
      beyondCut({ ...first, inPoint: 25.8, outPoint: 29.8 }, { ...other, inPoint: 0.1 }),
      [14.2, 13.9],
    ],
    [
      'over sounds that overlap adds what is missing',
      beyondCut(first, { ...other, start: 13.6 }),
      [14.3, 13.3],
    ],
    ['from dragging, or from before, brings no words back that were cut out', [first, other], [14, 14]],
    ['with a clip that is off adds nothing', beyondCut(first, { ...other, disabled: true }), [14, 14]],
  ])('%s', (_, clips, [end, start]) => {
    const sounds = plan([track(clips)])
    expect(sounds[0]!.pieces.at(-1)!.end).toBeCloseTo(end, 9)
    if (sounds[1]) expect(sounds[1].pieces[0]!.start).toBeCloseTo(start, 9)
    const written = plan([track(clips)], { endsAtCuts: true })
    expect(written[0]!.pieces).toMatchObject([{ start: 10, end: 14 }])
    if (!sounds[1]) return
    // Sounds that have nothing in common are as loud together as their powers.
    const powers = Array.from({ length: 100 }, (_, i) =>
      heardAt(clips, 13.005 + i / 50).reduce((sum, level) => sum + level ** 2, 0),
    )
    expect(Math.min(...powers)).toBeGreaterThan(0.98 - 0.5 * Number(end === start))
    expect(powers.filter((power) => power < 0.98).length).toBeLessThan(2)
  })

  test('leaves the drawn volume and the fades of a clip where they are', () => {
    const drawn = { keyframes: { volume: [0, 4].map((time) => ({ time, value: 25 * time })) } }
    const sounds = plan([track(beyondCut({ ...first, audio: { fadeOut: 2 } }, { ...other, ...drawn }))])
    expect([13, 14.2].map(sounds[0]!.volumeAt)).toEqual([0.5, 0])
    expect([13.6, 16].map(sounds[1]!.volumeAt)).toEqual([0, 0.5])
  })
})

test('only what can be heard is planned', () => {
  const tracks = [
    track([clip({ id: 'heard' }), clip({ id: 'off', disabled: true }), clip({ id: 'lost', mediaId: 'x' })]),
    track([clip({ id: 'hidden' })], { id: 'u', hidden: true }),
    track([clip({ id: 'text' })], { id: 'v', type: 'text' }),
  ]
  expect(plan(tracks).map((sound) => sound.clip.id)).toEqual(['heard'])
  expect(plan(tracks, { trackControls: { t: { muted: true } } })).toEqual([])
})

describe('nested compositions', () => {
  const composition = (clips: TimelineClip[]): Composition => ({
    id: 'k',
    name: 'k',
    tracks: [track(clips)],
    duration: 20,
    frameRate: 30,
    backgroundColor: '#000',
    resolution: { width: 1, height: 1 },
  })
  const nest = (extra: Partial<TimelineClip> = {}) =>
    clip({ id: 'nest', type: 'precomp', compositionId: 'k', mediaId: null, ...extra })
  const video = (extra: Partial<TimelineClip>) => [track([nest(extra)], { type: 'video' })]

  test('sound at the speed, in the part and as loud as the clip around them', () => {
    const inner = composition([clip({ start: 4, duration: 8, audio: { fadeIn: 4 } })])
    const outer = { inPoint: 6, speed: { rate: 2 }, audio: { volume: 50 } }
    const [sound] = plan(video(outer), { compositions: [inner] })
    expect(sound!.pieces).toEqual([{ start: 10, end: 13, source: 2, rate: 2, elapsed: 2, pace: 2 }])
    expect(sound!.volumeAt(10)).toBeCloseTo(0.5)
    expect(sound!.volumeAt(11)).toBeCloseTo(1)
    expect(sound!.levelAt(11)).toBeCloseTo(0.5)
  })

  test('a lowered track lowers them as often as it does other clips, once', () => {
    const inner = composition([clip({ start: 0, duration: 20, audio: { volume: 80 } })])
    const lowered = [track([nest({ audio: { volume: 50 } })], { type: 'video', gauge: 50 })]
    const [sound] = plan(lowered, { compositions: [inner] })
    const [plain] = plan([track([clip({ audio: { volume: 50 } })], { gauge: 50 })])
    expect(sound!.volumeAt(11) * sound!.levelAt(11)).toBeCloseTo(
      0.8 * plain!.volumeAt(11) * plain!.levelAt(11),
    )
  })

  test('one recording on two tracks inside is heard twice, on the left and on the right', () => {
    const side = (id: string, pan: number) => track([clip({ id, start: 0, audio: { pan } })], { id })
    const inner = { ...composition([]), tracks: [side('left', -100), side('right', 100)] }
    const sounds = joinedSounds(plan(video({}), { compositions: [inner] }))
    expect(sounds.map(({ panAt }) => panAt(11))).toEqual([-1, 1])
  })

  test('one that contains itself ends, and a muted one is silent', () => {
    const compositions = [composition([clip({ start: 0 }), nest({ start: 4 })])]
    expect(plan(video({}), { compositions })).toHaveLength(1)
    expect(plan(video({ audio: { muted: true } }), { compositions })).toEqual([])
  })
})
