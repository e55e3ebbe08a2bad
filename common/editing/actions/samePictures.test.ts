import { describe, expect, test } from 'vitest'
import type { Course } from '@/common/easing'
import { effectParamsAt, getEffectDefinition } from '@/common/effects'
import {
  clipEnd,
  type EditorState,
  type EffectInstance,
  type SpeedSettings,
  type TimelineClip,
} from '@/common/project'
import { speedAdjustedDuration } from '@/common/speed'
import { planSounds, type Timeline, visibleClipsAt } from '@/common/timeline'
import { linkPair } from '../ops/links'
import { clip, clipOf, project, run, track } from '../testing'

const curve: SpeedSettings = {
  mode: 'curve',
  curve: {
    points: [
      { t: 0, v: 0.5 },
      { t: 0.6, v: 3 },
      { t: 1, v: 1 },
    ],
    easing: 'smooth',
  },
}
const LENGTH = speedAdjustedDuration(10, curve)

const remapTo = (...points: [number, number][]) => ({
  enabled: true,
  keyframes: points.map(([time, value]) => ({ time, value, easing: 'ease-in-out' as const })),
})
/** Forward, back for a while, and on to the end. */
const remap = remapTo([0, 0], [LENGTH * 0.4, LENGTH * 0.7], [LENGTH * 0.6, LENGTH * 0.3], [LENGTH, LENGTH])

const backwards = {
  isReversed: true,
  reversedMediaPath: '/back.mp4',
  reversedSourceIn: 5,
  reversedSourceOut: 15,
}

const KINDS: [string, Partial<TimelineClip>][] = [
  ['a time remap', { timeRemap: remap }],
  ['a speed curve', { speed: curve }],
  ['a time remap and a speed curve', { timeRemap: remap, speed: curve }],
  ['both, running backwards', { timeRemap: remap, speed: curve, ...backwards }],
  ['a time remap and a speed', { timeRemap: remap, speed: { mode: 'standard', rate: 0.8 } }],
  [
    'a time remap and a speed effect',
    { timeRemap: remap, speed: { mode: 'effect', effect: { type: 'hero' } } },
  ],
  ['a remap that ends early, and a curve', { timeRemap: remapTo([0, 0], [2, LENGTH]), speed: curve }],
]

const START = 20
const filmOf = (more: Partial<TimelineClip>) =>
  project([track('v2', [clip('A', START, LENGTH, { inPoint: 5, outPoint: 15, ...more })])], {
    media: [{ id: 'm', name: 'm', type: 'video', duration: 60, fps: 1000, hasAudio: true }],
  })

const at = (share: number) => START + LENGTH * share
const SHARES = Array.from({ length: 97 }, (_, step) => (step + 0.37) / 97)

/** What preview and film show and play at a moment: seconds of the source. */
function playerOf(state: EditorState) {
  const timeline: Timeline = {
    ...state,
    mediaById: new Map(state.media.map((medium) => [medium.id, medium])),
  }
  const pieces = planSounds(timeline).flatMap((sound) => sound.pieces)
  return (time: number) => {
    const piece = pieces.find(({ start, end }) => start <= time && time < end)
    return {
      picture: visibleClipsAt(timeline, time)[0]?.clipTime,
      sound: piece && piece.source + (time - piece.start) * piece.rate,
    }
  }
}

function expectSame(now: EditorState, before: EditorState, ids: string[]) {
  const [shownNow, shownBefore] = [playerOf(now), playerOf(before)]
  for (const id of ids) {
    const { start } = clipOf(now, id)
    const end = clipEnd(clipOf(now, id))
    const times = SHARES.map(at).filter((time) => time > start + 0.01 && time < end - 0.01)
    expect(times.length, id).toBeGreaterThan(5)
    for (const time of times) {
      const [is, was] = [shownNow(time), shownBefore(time)]
      expect(is.picture, `${id}, picture at ${time}`).toBeCloseTo(was.picture!, 6)
      // Its speed is measured over short stretches, which a cut divides anew.
      if (is.sound !== undefined && was.sound !== undefined)
        expect(Math.abs(is.sound - was.sound), `${id}, sound at ${time}`).toBeLessThan(0.01)
    }
  }
}

test.each(KINDS)('a clip with %s shows the same pictures when it is cut, trimmed and joined', (_, more) => {
  const film = filmOf(more)
  const cut = run(
    film,
    { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: at(0.5) } },
    { type: 'SPLIT_CLIP', payload: { clipId: 'A_a', splitTime: at(0.23) } },
    { type: 'SPLIT_CLIP', payload: { clipId: 'A_b', splitTime: at(0.77) } },
  )
  expectSame(cut, film, ['A_a_a', 'A_a_b', 'A_b_a', 'A_b_b'])

  const trimmed = run(
    film,
    { type: 'TRIM_CLIP', payload: { clipId: 'A', newDuration: LENGTH * 0.8 } },
    { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', newStart: at(0.3) } },
    { type: 'TRIM_CLIP', payload: { clipId: 'A', delta: -LENGTH * 0.1 } },
  )
  expectSame(trimmed, film, ['A'])
  const grown = run(
    trimmed,
    { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', delta: -LENGTH * 0.3 } },
    { type: 'TRIM_CLIP', payload: { clipId: 'A', delta: LENGTH * 0.3 } },
  )
  expect(clipOf(grown, 'A').start).toBeCloseTo(START)
  expect(clipOf(grown, 'A').duration).toBeCloseTo(LENGTH)
  expectSame(grown, film, ['A'])

  const heal = (leftClipId: string, rightClipId: string) =>
    ({ type: 'HEAL_THROUGH_EDIT', payload: { leftClipId, rightClipId } }) as const
  const joined = run(cut, heal('A_a_a', 'A_a_b'), heal('A_b_a', 'A_b_b'), heal('A_a_a', 'A_b_a'))
  expect(joined.tracks[0]!.clips).toHaveLength(1)
  expectSame(joined, film, ['A_a_a'])
})

test.each<[string, SpeedSettings]>([
  ['twice as fast', { mode: 'standard', rate: 2 }],
  ['along a curve', curve],
])('a piece of a remapped clip passes the same pictures %s', (_, speed) => {
  const film = filmOf({ timeRemap: remapTo([0, 1], [LENGTH / 2, 4], [LENGTH, 0]) })
  const cut = run(film, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: at(0.5) } })
  const faster = run(cut, { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A_a', speed } })
  const ends = (state: EditorState) => {
    const { start, duration } = clipOf(state, 'A_a')
    return [start, start + duration - 0.002].map((time) => playerOf(state)(time).picture!)
  }
  for (const [edge, time] of ends(faster).entries())
    expect(Math.abs(time - ends(cut)[edge]!)).toBeLessThan(0.05)
  expect(clipOf(faster, 'A_a').duration).not.toBeCloseTo(clipOf(cut, 'A_a').duration, 1)
})

test('the sound below a remapped picture stays where it was when the picture is trimmed', () => {
  const sound = clip('S', START, LENGTH, { type: 'audio', inPoint: 5, outPoint: 5 + LENGTH })
  const film = filmOf({ timeRemap: remap })
  const linked = project([...film.tracks, track('a1', [sound])], {
    media: film.media,
    linkedPairs: [linkPair('A', 'S')],
  })
  const trimmed = run(linked, { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'A', newStart: START + 2 } })
  expect(clipOf(trimmed, 'S')).toMatchObject({ start: START + 2, inPoint: 7 })
  expect(clipEnd(clipOf(trimmed, 'S'))).toBeCloseTo(START + LENGTH)
})

describe('a linked sound plays what its picture shows', () => {
  const remapIt = {
    type: 'SET_TIME_REMAP',
    payload: { clipId: 'A', enabled: true, keyframes: remap.keyframes },
  } as const
  const turned = { isReversed: true, reversedMediaPath: '/b.mp4', reversedSourceIn: 5, reversedSourceOut: 15 }
  const SPEEDS: [string, SpeedSettings | undefined][] = [
    ['its own speed', undefined],
    ['another speed', { mode: 'standard', rate: 10 / LENGTH }],
    ['a speed curve', curve],
  ]

  /** The sound begins and ends where the picture does, or later, and may be 0.1 s ahead of it. */
  const linkedFilm = (speed: SpeedSettings | undefined, late: number, ahead: number) => {
    const rate = speed ? 10 / LENGTH : 1
    const picture = { inPoint: 5, outPoint: 5 + LENGTH * rate, speed, audio: { muted: true } }
    const film = filmOf(picture)
    const whole = clip('S', START, LENGTH, { ...picture, audio: {}, type: 'audio' })
    const sounds = project([track('a1', [whole])])
    const later = run(sounds, { type: 'TRIM_CLIP_LEFT', payload: { clipId: 'S', newStart: START + late } })
    const sound = clipOf(later, 'S')
    const range = { inPoint: sound.inPoint! + ahead, outPoint: sound.outPoint! + ahead }
    return project(
      [...film.tracks, track('a1', [{ ...sound, ...range, sourceIn: undefined, sourceOut: undefined }])],
      {
        media: film.media,
        linkedPairs: [linkPair('A', 'S')],
      },
    )
  }

  const expectInStep = (state: EditorState, ahead: number) => {
    const shown = playerOf(state)
    const heard = SHARES.map((share) => shown(at(share))).filter(({ sound }) => sound !== undefined)
    expect(heard.length).toBeGreaterThan(20)
    for (const { picture, sound } of heard) expect(Math.abs(sound! - ahead - picture!)).toBeLessThan(0.02)
  }

  test.each(
    SPEEDS.flatMap(([name, speed]) =>
      [[0, 0] as const, [1, 0.1] as const].map((place) => [name, speed, ...place] as const),
    ),
  )('remapped at %s (%j), %s s later and %s s ahead', (_, speed, late, ahead) => {
    const film = linkedFilm(speed, late, ahead)
    expectInStep(film, ahead)
    const remapped = run(film, remapIt)
    expect(clipOf(remapped, 'S')).toMatchObject({ start: START + late, duration: clipOf(film, 'S').duration })
    expectInStep(remapped, ahead)
    const edited = run(
      remapped,
      { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: at(0.5) } },
      { type: 'TRIM_CLIP', payload: { clipId: 'A_a', newDuration: LENGTH * 0.4 } },
      {
        type: 'UPDATE_KEYFRAME_TIME',
        payload: { clipId: 'A_b', property: 'timeRemap', keyframeIndex: 3, time: LENGTH },
      },
    )
    expectInStep(edited, ahead)
    const faster = { ...speed, mode: 'standard', rate: 1.3 } as const
    expectInStep(run(remapped, { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A', speed: faster } }), ahead)
    const anew = { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A', speed: { ...curve } } } as const
    expectInStep(run(film, { type: 'TRIM_CLIP', payload: { clipId: 'A', delta: -2 } }, anew), ahead)
    const plain = run(remapped, {
      type: 'SET_TIME_REMAP',
      payload: { clipId: 'A', enabled: false, keyframes: [] },
    })
    expectInStep(plain, ahead)
  })

  test('turned round, and forwards again', () => {
    const film = linkedFilm(undefined, 0, 0)
    const back = run(film, { type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'A', ...turned } })
    expect(clipOf(back, 'S')).toMatchObject(turned)
    const cut = run(back, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: at(0.3) } })
    const forwards = run(cut, { type: 'UPDATE_CLIP_REVERSED', payload: { clipId: 'A_a', isReversed: false } })
    const { isReversed, inPoint, outPoint } = clipOf(forwards, 'A_a')
    expect(clipOf(forwards, 'S_a')).toMatchObject({ isReversed, inPoint, outPoint })
  })
})

test('a sound stays as it is when its picture is made anew', () => {
  const sound = clip('S', START, 4, {
    type: 'audio',
    inPoint: 5,
    outPoint: 13,
    speed: { mode: 'standard', rate: 2 },
  })
  const picture = clip('A', START, 4, { inPoint: 5, outPoint: 13, speed: sound.speed })
  const media = ['m', 'new'].map((id) => ({ id, name: id, type: 'video' as const, duration: 60 }))
  const film = project([track('v2', [picture]), track('a1', [sound])], {
    media,
    linkedPairs: [linkPair('A', 'S')],
  })
  const rendered = run(film, {
    type: 'REPLACE_WITH_RENDER',
    payload: { clipId: 'A', mediaId: 'new', format: 'mp4' },
  })
  expect(clipOf(rendered, 'S')).toEqual(sound)
  const sharper = run(film, {
    type: 'REPLACE_CLIP_SOURCE',
    payload: { clipId: 'A', newMediaId: 'new', newInPoint: 0, newOutPoint: 8, newSourceDuration: 8 },
  })
  expect(clipOf(sharper, 'S')).toEqual(sound)
  const faster = run(rendered, {
    type: 'UPDATE_CLIP_SPEED',
    payload: { clipId: 'A', speed: { mode: 'standard', rate: 2 } },
  })
  expect(clipOf(faster, 'S')).toMatchObject({ duration: 2, inPoint: 5, outPoint: 13, speed: { rate: 4 } })
})

test('snow that has slowed down before a cut goes on where it was', () => {
  const speed = [200, 20, 60].map((value, i) => ({ time: 1 + i, value, easing: 'linear' as const }))
  const snow: EffectInstance = {
    instanceId: 'snow',
    effectId: 'snowfall',
    name: '',
    enabled: true,
    params: {},
    keyframes: { speed },
  }
  const film = filmOf({ effectInstances: [snow] })
  const cut = run(film, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: START + 4.5 } })
  const wayAt = (state: EditorState, clipId: string, time: number) => {
    const { effectInstances, start } = clipOf(state, clipId)
    const effect = effectInstances![0]!
    const { speed } = effectParamsAt(getEffectDefinition('snowfall')!, effect, time - start)
    return (speed as Course).sum(0, time - start + (effect.headStart ?? 0))
  }
  for (const time of [START + 4.6, START + 6])
    expect(wayAt(cut, 'A_b', time)).toBeCloseTo(wayAt(film, 'A', time), 3)
})

test('a tone lasts as long as wanted, and its wave goes on after a cut', () => {
  const added = run(project([track('a1', [])]), { type: 'ADD_TONE_CLIP', payload: { duration: 2 } })
  const { id } = added.tracks[0]!.clips[0]!
  const longer = run(added, { type: 'TRIM_CLIP', payload: { clipId: id, delta: 4 } })
  expect(clipOf(longer, id).duration).toBe(6)
  const cut = run(longer, { type: 'SPLIT_CLIP', payload: { clipId: id, splitTime: 2.0007 } })
  expect(playerOf(cut)(3).sound).toBeCloseTo(playerOf(longer)(3).sound!, 9)
})

test('a clip that is seen alone stays so with both its pieces once it is cut, until they are gone', () => {
  const solo = { type: 'TOGGLE_CLIP_SOLO', payload: { clipId: 'A' } } as const
  const split = { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 2 } } as const
  const cut = run(project([track('v2', [clip('A', 0, 4), clip('B', 4, 4)])]), solo, split)
  const seen = [1, 3, 5].map((time) => visibleClipsAt({ ...cut, mediaById: new Map() }, time).length)
  expect(seen).toEqual([1, 1, 0])
  const clipIds = cut.tracks[0]!.clips.flatMap(({ id }) => (id === 'B' ? [] : id))
  expect(run(cut, { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds } }).soloClipId).toBeNull()
})
