/*
 * Builds small timelines in memory and asks what they show or play at given times, comparing clip
 * names, source times, progress and loudness with values worked out by hand. The helpers at the
 * top make clips, tracks and timelines from a few numbers, and later arguments override their
 * defaults. The tests go from plain cuts over transitions and the choice of source frames to
 * loading around cuts and nested compositions. Most timelines have no media, so source lengths are
 * unknown there and the last frame is counted at the fallback rate of 30.
 */
import { describe, expect, test } from 'vitest'
import type { Composition, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import {
  type ActiveClip,
  comingClips,
  effectClipsAt,
  leftClips,
  mediaFrameRate,
  mediumTime,
  seekTarget,
  shownFrameTime,
  soundingClipsAt,
  type Timeline,
  timeInside,
  visibleClipsAt,
  withNested,
  withNestedSounds,
} from '.'

/**
 * Takes the end instead of the duration, so that neighbouring clips visibly share the time of
 * their cut. What is in extra is spread last and can replace any default, the type too.
 */
const clip = (id: string, start: number, end: number, extra: Partial<TimelineClip> = {}): TimelineClip => ({
  id,
  type: 'video',
  start,
  duration: end - start,
  ...extra,
})
const track = (id: string, clips: TimelineClip[], extra: Partial<TimelineTrack> = {}): TimelineTrack => ({
  id,
  name: id,
  type: 'video',
  clips,
  ...extra,
})
const timeline = (tracks: TimelineTrack[], extra: Partial<Timeline> = {}): Timeline => ({
  tracks,
  mediaById: new Map(),
  ...extra,
})
const keys = (clips: ActiveClip[]) => clips.map(({ layerKey }) => layerKey)

/**
 * The later clip stands first in the list on purpose: what is seen must follow from the start
 * times, not from the order of the array.
 */
const cut = timeline([track('t', [clip('b', 5, 10), clip('a', 0, 5)])])

describe('what is seen at a time', () => {
  // The edge belongs to the clip that begins there. 4.9999995 is half a millionth early, within
  // SAME_INSTANT, and counts as the cut; 4.999 is a whole millisecond early and still shows the
  // old clip. At 10 and 12 the timeline is over and keeps its last picture.
  test.each([
    [4.999, ['a']],
    [5, ['b']],
    [0.1 + 0.2 + 4.7, ['b']],
    // As times are rounded that follow from an edit.
    [4.9999995, ['b']],
    [10, ['b']],
    [12, ['b']],
  ])('a cut at 5 s shows at %s s %j', (time, seen) => {
    expect(keys(visibleClipsAt(cut, time))).toEqual(seen)
  })

  test('only the end of the whole timeline keeps its last picture', () => {
    const long = timeline([track('t', [clip('a', 0, 5)]), track('u', [clip('b', 0, 8)])])
    // The first clip ends at 5 while the other track runs on to 8, so it is gone at once instead
    // of being held.
    expect(keys(visibleClipsAt(long, 5))).toEqual(['b'])
    expect(visibleClipsAt(long, 7.99)[0]!.holdsEnd).toBe(false)
    const held = visibleClipsAt(long, 9)[0]!
    expect(held).toMatchObject({ holdsEnd: true, timelineClipTime: 8 })
    const look = clip('look', 6, 8, { type: 'effect' })
    const looked = [track('o', [look], { type: 'overlay' }), ...long.tracks]
    // The look covers 6 to 8 and still counts at 9, so the held last picture keeps the look it
    // ended with.
    expect([5, 7, 8, 9].map((time) => effectClipsAt(looked, time).length)).toEqual([0, 1, 1, 1])
    // Eight seconds at 30 frames hold the frames 0 to 239. The held picture has to be the last of
    // these, not the one that would begin at 8.
    expect(Math.floor(held.clipTime * 30)).toBe(239)
  })

  test('the first track lies in front; hidden and audio tracks are not seen, with and without a solo', () => {
    const at = (id: string, extra: Partial<TimelineTrack>) => track(id, [clip(id, 0, 5)], extra)
    const shown = (...tracks: TimelineTrack[]) => visibleClipsAt(timeline(tracks), 1)
    // The front track comes first in the result and carries the highest zIndex.
    expect(shown(at('a', {}), at('b', {})).map(({ zIndex }) => zIndex)).toEqual([1, 0])
    expect(keys(shown(at('a', { hidden: true }), at('b', { type: 'audio' }), at('c', {})))).toEqual(['c'])
    // Solo decides what is heard. Neither a video track nor an audio track with it takes other
    // pictures away.
    expect(keys(shown(at('a', {}), at('b', { solo: true })))).toEqual(['a', 'b'])
    expect(keys(shown(at('a', {}), at('b', { type: 'audio', solo: true })))).toEqual(['a'])
  })
})

describe('transitions', () => {
  const dissolve = { type: 'dissolve', duration: 1 }
  // The first clip plays source seconds 1 to 6 and reaches its out point exactly at the cut, so
  // beyond the cut it can show no more than its last frame.
  const pair = (a: Partial<TimelineClip>, b: Partial<TimelineClip>) =>
    timeline([track('t', [clip('a', 0, 5, { inPoint: 1, outPoint: 6, ...a }), clip('b', 5, 10, b)])])

  test('a clip held beyond its edge keeps what it has from others that have gone, or are yet to come', () => {
    // Ties a clip to others in three ways: by its parent, by its matte and by an effect parameter
    // that names a clip. The names carry a suffix so that both sides of the cut have helpers of
    // their own.
    const given = (name: string): Partial<TimelineClip> => ({
      parentClipId: `leader ${name}`,
      trackMatteSource: `title ${name}`,
      trackMatteType: 'alpha',
      effectInstances: [
        {
          instanceId: 'e',
          effectId: 'compoundArithmetic',
          name: 'Rechnen',
          enabled: true,
          params: { secondSource: `map ${name}` },
          keyframes: {},
        },
      ],
    })
    // Makes the clips that given() names. The leader has a parent itself, so the test also proves
    // that a chain of parents is followed up to the anchor.
    const beside = (name: string, start: number, end: number) => [
      track(`leaders ${name}`, [clip(`leader ${name}`, start, end, { parentClipId: `anchor ${name}` })]),
      ...['anchor', 'title', 'map'].map((one) =>
        track(`${one} ${name}`, [clip(`${one} ${name}`, start, end)]),
      ),
    ]
    const mix = { type: 'crossfade', duration: 1 }
    const film = timeline([
      track('t', [
        clip('a', 0, 5, { ...given('a'), transitionOut: mix }),
        clip('b', 5, 10, { ...given('b'), transitionIn: mix }),
      ]),
      ...beside('a', 0, 5),
      ...beside('b', 5, 10),
    ])
    // Finds the clip that stands still under the mix: after the cut the one that has ended, before
    // it the one that has not begun.
    const heldAt = (time: number) =>
      visibleClipsAt(film, time).find(({ crossfadeUnderlay }) => crossfadeUnderlay)!
    expect(keys([...heldAt(5.2).beside!]).sort()).toEqual(['anchor a', 'leader a', 'map a', 'title a'])
    // The helpers that have gone are read at their own last moment, close to 5, and not at the 5.2
    // of the playhead.
    expect(heldAt(5.2).beside![0]!.timelineClipTime).toBeCloseTo(5, 2)
    expect(keys([...heldAt(4.8).beside!]).sort()).toEqual(['anchor b', 'leader b', 'map b', 'title b'])
    // Here the helpers last from 0 to 10 and are seen in their own right, so nothing has to be
    // handed along beside the clips.
    const lasting = { ...film, tracks: [film.tracks[0]!, ...beside('a', 0, 10), ...beside('b', 0, 10)] }
    expect(visibleClipsAt(lasting, 5.2).some(({ beside }) => beside)).toBe(false)
    // On hidden tracks the helpers are no longer among the seen clips. The map is then still
    // handed along, running at the current time of 5.2 but with level 0, so it is read without
    // being heard.
    const hidden = { ...lasting, tracks: lasting.tracks.map((one, i) => ({ ...one, hidden: i > 0 })) }
    const read = visibleClipsAt(hidden, 5.2).map((one) => [one.id, keys([...one.beside!]), one.beside![0]!])
    expect(read).toMatchObject([
      ['a', ['map a'], { timelineClipTime: 5.2, sourceRate: 1, level: 0 }],
      ['b', ['map b'], { timelineClipTime: 5.2, sourceRate: 1, level: 0 }],
    ])
    // With the effect switched off nothing reads the map, and it must not be fetched in vain.
    const off = (one: TimelineClip) => ({
      ...one,
      effectInstances: one.effectInstances?.map((effect) => ({ ...effect, enabled: false })),
    })
    const unread = hidden.tracks.map((one) => ({ ...one, clips: one.clips.map(off) }))
    expect(visibleClipsAt({ ...hidden, tracks: unread }, 5.2).some(({ beside }) => beside)).toBe(false)
  })

  test('one movement leads over a cut, beside the still picture of the clip that doesn’t run', () => {
    const both = pair({ transitionOut: dissolve }, { transitionIn: dissolve })
    // Each row holds the id, the role in the movement, whether the clip lies still underneath,
    // whether it is heard, and the progress.
    const seen = (time: number) =>
      visibleClipsAt(both, time).map(({ id, movement, crossfadeUnderlay, level }) => [
        ...[id, movement?.role, crossfadeUnderlay, level > 0],
        movement && Number(movement.progress.toFixed(3)),
      ])
    expect(seen(3.9)).toEqual([['a', undefined, false, true, undefined]])
    // One second on either side of the cut makes a single movement from 4 to 6: 4.5 is a quarter
    // of it and 5.5 three quarters. Both clips report the same progress, while the sound changes
    // over at the cut.
    expect(seen(4.5)).toEqual([
      ['a', 'from', false, true, 0.25],
      ['b', 'to', true, false, 0.25],
    ])
    expect(seen(5.5)).toEqual([
      ['a', 'from', true, false, 0.75],
      ['b', 'to', false, true, 0.75],
    ])
    expect(seen(6)).toEqual([['b', undefined, false, true, undefined]])
    // The first clip has passed its out point of 6 and stands on the last frame before it, at 6 −
    // 1/30.
    expect(visibleClipsAt(both, 5.5)[0]!.clipTime).toBeCloseTo(6 - 1 / 30, 9)
  })

  test('a transition on one side of the cut leads over it alone', () => {
    // Only the second clip has a transition, so the movement lasts from 5 to 6 and 5.25 is a
    // quarter of it for both clips.
    const mixed = visibleClipsAt(pair({}, { transitionIn: dissolve }), 5.25)
    expect(mixed.map(({ movement }) => movement?.progress)).toEqual([0.25, 0.25])
    // Without a partner to mix with, because it is disabled or another clip is soloed, the clip
    // appears alone.
    expect(keys(visibleClipsAt(pair({ disabled: true }, { transitionIn: dissolve }), 5.25))).toEqual(['b'])
    const alone = { ...pair({}, { transitionIn: dissolve }), soloClipId: 'b' }
    expect(keys(visibleClipsAt(alone, 5.25))).toEqual(['b'])
  })

  test('transitions of a short clip share its length, so that none begins in the middle', () => {
    const clips = [
      clip('a', 0, 5, { transitionOut: dissolve }),
      clip('b', 5, 6, { transitionIn: dissolve, transitionOut: dissolve }),
      clip('c', 6, 9, { transitionIn: dissolve }),
    ]
    // The middle clip lasts 1 s and is asked for 1 s of transition at both ends, so each gets
    // half. The first is nearly done at 5.49 and the second has just begun at 5.51, with the
    // change at 5.5.
    const progressAt = (time: number) =>
      visibleClipsAt(timeline([track('t', clips)]), time).map(({ id, movement }) => [
        id,
        Number((movement?.progress ?? 0).toFixed(2)),
      ])
    expect(progressAt(5.49)).toEqual([
      ['a', 0.99],
      ['b', 0.99],
    ])
    expect(progressAt(5.51)).toEqual([
      ['b', 0.01],
      ['c', 0.01],
    ])
  })

  test('clips that mix with both neighbours are never darkened over black', () => {
    const clips = Array.from({ length: 6 }, (_, i) =>
      clip(`${i}`, i * 0.8, (i + 1) * 0.8, { transitionIn: dissolve, transitionOut: dissolve }),
    )
    // These times keep to the clips that have a neighbour on both sides. The time stands in both
    // arrays so that a failed comparison tells where it happened.
    for (let time = 0.81; time < 3.9; time += 0.05)
      for (const seen of visibleClipsAt(timeline([track('t', clips)]), time))
        expect([time, seen.transitionIn, seen.transitionOut]).toEqual([time, null, null])
    // The last clip has nothing behind it to mix with, so its transition out stays its own fade.
    const last = visibleClipsAt(timeline([track('t', clips)]), 4.7)[0]!
    expect([last.transitionIn, last.transitionOut]).toEqual([null, dissolve])
  })

  test('an older transition needs a neighbour within 0.05 s', () => {
    // Leaves a gap of the given width before the cut at 5 and returns the transition found on the
    // later clip, or undefined when the neighbour is too far away.
    const gap = (width: number) =>
      visibleClipsAt(
        timeline([track('t', [clip('a', 0, 5 - width), clip('b', 5, 10, { transition: dissolve })])]),
        5.5,
      ).at(-1)!.movement?.transition
    expect([gap(0.04), gap(0.06)]).toEqual([dissolve, undefined])
  })

  test('light over a cut ends in a piece that was cut off within it', () => {
    const light = { type: 'light-leak', duration: 1 }
    // The light asks for 1 s, but the piece that carries it lasts only 0.4 s. At 5.3 it is
    // therefore at 0.3 / 0.4 = 0.75, and it is over when the next piece begins.
    const pieces = [clip('a', 0, 5), clip('b1', 5, 5.4, { transitionIn: light }), clip('b2', 5.4, 9)]
    const [piece] = visibleClipsAt(timeline([track('t', pieces)]), 5.3)
    expect(piece!.transitionInProgress).toBeCloseTo(0.75)
  })

  test('in a short clip each side keeps its own progress', () => {
    const fade = { type: 'fade', duration: 0.8 }
    // Both fades keep their full 0.8 s and overlap in the 1 s clip. At 0.6 the first is at 0.6 /
    // 0.8 = 0.75, and the second, begun at 0.2, at 0.4 / 0.8 = 0.5.
    const short = timeline([track('t', [clip('a', 0, 1, { transitionIn: fade, transitionOut: fade })])])
    const { transitionInProgress, transitionOutProgress, transitionProgress } = visibleClipsAt(short, 0.6)[0]!
    expect(transitionInProgress).toBeCloseTo(0.75)
    expect(transitionOutProgress).toBeCloseTo(0.5)
    expect(transitionProgress).toBe(transitionInProgress)
  })
})

describe('the frame of the source', () => {
  // Two clip seconds run through four source seconds; behind the last keyframe the source stays at
  // 4.
  const remap = {
    enabled: true,
    keyframes: [
      { time: 0, value: 0 },
      { time: 2, value: 4 },
    ],
  }
  // The columns are the clip's fields, the medium's fields, the time and the expected source time.
  // At double speed from 3, for example, 1.5 s leads to 3 + 1.5 × 2 = 6, while 9 s would lead to
  // 21 and is held one frame before the out point of 20.
  test.each<[string, Partial<TimelineClip>, Partial<MediaItem>, number, number]>([
    ['at double speed', { inPoint: 3, outPoint: 20, speed: { rate: 2 } }, {}, 1.5, 6],
    [
      'stops at the last one inside the range',
      { inPoint: 3, outPoint: 20, speed: { rate: 2 } },
      {},
      9,
      20 - 1 / 30,
    ],
    ['by the rate of the source', { outPoint: 8 }, { fps: 60 }, 9, 8 - 1 / 60],
    ['shows the very last frame of a whole file', {}, { fps: 30, duration: 10 }, 9.99, 10 - 1 / 30],
    ['through a time remap', { timeRemap: remap, outPoint: 9 }, {}, 1, 2],
    ['held behind a time remap', { timeRemap: remap, outPoint: 9 }, {}, 5, 4],
    ['held by a still frame', { isFreezeFrame: true, freezeSourceTime: 7.5 }, {}, 2, 7.5],
  ])('%s', (_, extra, media, time, expected) => {
    const mediaById = new Map([['m', { id: 'm', name: 'm', type: 'video', ...media } as MediaItem]])
    // The clip lasts 30 s, longer than any time in the table, so what stops the picture is the
    // range of the source and not the end of the clip.
    const subject = timeline([track('t', [clip('a', 0, 30, { mediaId: 'm', ...extra })])], { mediaById })
    expect(visibleClipsAt(subject, time)[0]!.clipTime).toBeCloseTo(expected, 9)
  })

  test('runs through a time remap without its keyframes, which stay where they were set', () => {
    const subject = timeline([track('t', [clip('a', 3, 10, { timeRemap: remap, outPoint: 9 })])])
    // The clip starts at 3, so at 4 it is 1 s old. That plain age is kept for keyframes, while the
    // remap turns it into source second 2.
    expect(visibleClipsAt(subject, 4)[0]).toMatchObject({ timelineClipTime: 1, clipTime: 2 })
  })

  test('of a clip that runs backwards lies at the other end of its medium, also after a cut', () => {
    // The copy holds source seconds 2 to 8 although the piece uses only 5 to 7. Mirroring has to
    // go by the range of the copy: second 7 lies at 2 + 8 − 7 = 3, less one frame because a
    // picture is found by its start.
    const copy = { reversedMediaPath: '/back.mp4', reversedSourceIn: 2, reversedSourceOut: 8 }
    const piece = clip('a', 0, 2, { isReversed: true, ...copy, inPoint: 5, outPoint: 7 })
    expect(mediumTime(piece, 5)).toBe(5)
    expect(mediumTime(piece, 7, 25)).toBeCloseTo(3 - 1 / 25, 9)
    expect(mediumTime({ ...piece, isReversed: false }, 7, 25)).toBe(7)
  })

  // Rounded broadcast rates are taken as their exact fractions, since the small difference adds up
  // to whole frames in long files. Whole rates stay as they are.
  test.each([
    [29.97, 30_000 / 1001],
    [23.976, 24_000 / 1001],
    [5, 5],
    [25, 25],
  ])('a file of %s fps means %s', (fps, exact) => expect(mediaFrameRate({ fps })).toBeCloseTo(exact, 9))

  test.each([24, 29.97, 30, 50, 59.94, 60])('every seek aims inside its own frame at %s fps', (fps) => {
    const exact = fps % 1 ? (Math.ceil(fps) * 1000) / 1001 : fps
    const whole = clip('whole', 0, 9999, { outPoint: 9999 })
    // The high frame number shows whether rounding errors grow with time. Even at 24 fps it lies
    // near 4167 s, well before the out point, so no clamping hides a wrong result.
    for (const frame of [0, 1, 299, 100_001]) {
      const target = seekTarget(shownFrameTime(whole, frame / exact), exact)
      expect(Math.floor(target * exact)).toBe(frame)
    }
  })
})

test('the source runs as fast as the clip says, and stands where a frame is held', () => {
  const rateAt = (extra: Partial<TimelineClip>, time: number) =>
    visibleClipsAt(timeline([track('t', [clip('a', 0, 10, extra)])]), time)[0]!.sourceRate
  // Speed rises evenly from 1 to 3 over the clip, so halfway through its 10 s it is about 2. The
  // comparison below allows for a value measured along the curve.
  const curve = {
    points: [
      { t: 0, v: 1 },
      { t: 1, v: 3 },
    ],
    easing: 'linear' as const,
  }
  // Five source seconds pass backwards in five clip seconds, which gives a rate of −1.
  const backwards = {
    enabled: true,
    keyframes: [
      { time: 0, value: 5 },
      { time: 5, value: 0 },
    ],
  }
  expect(rateAt({ speed: { rate: 2 }, outPoint: 20 }, 3)).toBe(2)
  expect(rateAt({ outPoint: 4 }, 6)).toBe(0)
  expect(rateAt({ isFreezeFrame: true, freezeSourceTime: 4 }, 6)).toBe(0)
  expect(rateAt({ speed: { mode: 'curve', curve }, outPoint: 20 }, 5)).toBeCloseTo(2, 1)
  expect(rateAt({ timeRemap: backwards, outPoint: 9 }, 2)).toBeCloseTo(-1, 6)
})

test('pictures behind a cut can be loaded before it', () => {
  // From 4 the look ahead of 1.5 s reaches 5.5 and finds the clip at 5; from 3 it ends at 4.5,
  // short of it.
  expect(keys(comingClips(cut, 4, 1.5))).toEqual(['b'])
  expect(comingClips(cut, 3, 1.5)).toEqual([])
  // Photos of 0.2 s each would put seven starts into the next 1.5 s. Only the nearest three are
  // returned, which keeps quick sequences from loading too much at once.
  const photos = Array.from({ length: 20 }, (_, i) => clip(`${i}`, i / 5, (i + 1) / 5, { type: 'image' }))
  expect(keys(comingClips(timeline([track('t', photos)]), 1.01, 1.5))).toEqual(['6', '7', '8'])
})

test('pictures before a cut stay at hand behind it', () => {
  // A clip counts from the moment it ends until 1.5 s later: at 4.9 it still plays, and at 7 it
  // has been gone for 2 s.
  expect(keys(leftClips(cut, 5, 1.5))).toEqual(['a'])
  expect(leftClips(cut, 4.9, 1.5)).toEqual([])
  expect(leftClips(cut, 7, 1.5)).toEqual([])
})

describe('nested compositions', () => {
  test.each([
    [6, {}, 1],
    [6, { inPoint: 2, outPoint: 5 }, 3],
    [6, { speed: { mode: 'standard', rate: 2 } }, 2],
  ] as [number, Partial<TimelineClip>, number][])(
    'opened at %s s, a composition whose clip has %j shows the same picture at %s s',
    (time, extra, expected) => {
      // The clip lies from 5 to 8, so 6 is 1 s into it: inner second 1, or 3 with an in point of
      // 2, or 2 at double speed. Outside there is no inner time, and the end at 8 already counts
      // as outside.
      const shown = clip('c', 5, 8, { type: 'precomp', compositionId: 'inner', ...extra })
      const tracks = [track('t', [shown])]
      expect(timeInside('inner', time, tracks, 25)).toBeCloseTo(expected)
      expect([2, 8].map((away) => timeInside('inner', away, tracks, 25))).toEqual([undefined, undefined])
    },
  )

  const composition = (tracks: TimelineTrack[]): Composition => ({
    id: 'inner',
    name: 'inner',
    tracks,
    duration: 10,
    frameRate: 24,
    backgroundColor: '#000',
    resolution: { width: 100, height: 100 },
  })
  const nest = (id: string, extra: Partial<TimelineClip> = {}) =>
    clip(id, 0, 10, { type: 'precomp', compositionId: 'inner', ...extra })
  const inner = composition([
    track('v', [clip('x', 0, 10, { inPoint: 2, outPoint: 20, speed: { rate: 2 } })]),
    track('s', [clip('y', 0, 10, { type: 'audio', audio: { volume: 50 } })], { type: 'audio' }),
  ])

  test('their clips keep in point and speed, and each use has its own name', () => {
    const subject = timeline([track('a', [nest('p')]), track('b', [nest('q')])], { compositions: [inner] })
    const all = withNested(visibleClipsAt(subject, 3))
    expect(keys(all)).toEqual(['p', 'p/x', 'q', 'q/x'])
    // Inner second 3 at double speed from the in point 2 gives 2 + 3 × 2 = 8.
    expect(all[1]!.clipTime).toBe(8)
  })

  test('their sound is as loud as the clip around them lets it be', () => {
    const subject = timeline([track('a', [nest('p', { audio: { volume: 50 } })])], { compositions: [inner] })
    const sounds = withNestedSounds(soundingClipsAt(subject, 1), visibleClipsAt(subject, 1))
    // Half volume inside of half volume leaves a quarter. The product is compared, so it doesn't
    // matter which factor carries the outer clip's share.
    expect(sounds.map(({ layerKey, volume, level }) => [layerKey, volume * level])).toEqual([['p/y', 0.25]])
  })

  test('what ends before its composition does is gone, as it is inside', () => {
    const short = composition([track('v', [clip('x', 0, 4)])])
    const subject = timeline([track('a', [nest('p')])], { compositions: [short] })
    // The inner clip ends at 4 and isn't held, though its composition runs on to 10. Even at 10,
    // where the outer clip keeps its last picture, nothing comes back inside.
    const seen = [3.9, 4, 7, 10].map((time) => keys(withNested(visibleClipsAt(subject, time))))
    expect(seen).toEqual([['p', 'p/x'], ['p'], ['p'], ['p']])
  })

  test('looks that lie inside come with their picture', () => {
    const look = clip('grain', 2, 5, { type: 'effect', effectId: 'film-grain' })
    const grained = composition([track('o', [look], { type: 'overlay' }), ...inner.tracks])
    const subject = timeline([track('a', [nest('p')])], { compositions: [grained] })
    const looksAt = (time: number) => visibleClipsAt(subject, time)[0]!.nested![0]!.looks.map(({ id }) => id)
    expect([1, 3, 6].map(looksAt)).toEqual([[], ['grain'], []])
  })

  test('one that contains itself ends', () => {
    // The composition holds a clip that plays the composition itself. That clip is still listed
    // once, but isn't opened again, or the search would never end.
    const endless = composition([track('v', [nest('again')])])
    const subject = timeline([track('a', [nest('p')])], { compositions: [endless] })
    expect(keys(withNested(visibleClipsAt(subject, 3)))).toEqual(['p', 'p/again'])
  })

  test('with a frame rate of their own they show two mixed pictures between frames', () => {
    const subject = (extra: Partial<TimelineClip>) =>
      visibleClipsAt(
        timeline([track('a', [nest('p', { preserveFrameRate: true, ...extra })])], { compositions: [inner] }),
        1.02,
      )[0]!.nested!.map(({ weight, clips }) => [weight, clips[0]!.timelineClipTime])
    const mixed = subject({ frameBlending: 'frame-mix' })
    // At 24 frames, 1.02 s is frame 24.48. Frame 24, at 1 s, gets the weight 0.52 and frame 25, at
    // 25/24 s, gets 0.48; without blending frame 24 stands alone.
    expect(mixed.flat()).toEqual([0.52, 1, 0.48, 25 / 24].map((value) => expect.closeTo(value, 9)))
    expect(subject({})).toEqual([[1, 1]])
  })
})
