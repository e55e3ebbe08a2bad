import { expect, test } from 'vitest'
import { loopTimeOf } from '@/common/layout'
import type { MediaItem, TimelineClip } from '@/common/project'
import { visibleClipsAt } from '@/common/timeline'
import { clip, clipOf, project, run, track } from '../testing'

const film: MediaItem = { id: 'm', name: 'Film', type: 'video', duration: 20 }

test('a medium that got another file plays it in nested compositions too', () => {
  const inner = project([track('v2', [clip('outer', 0, 4)])], { media: [film] })
  const nested = run(inner, {
    type: 'PRECOMPOSE_CLIPS',
    payload: { clipIds: ['outer'], name: 'Innen', compositionId: 'inside' },
  })
  const found = run(
    nested,
    { type: 'RELINK_MEDIA', payload: { mediaId: 'm', newPath: '/new.mp4' } },
    { type: 'OPEN_PRECOMP', payload: { compositionId: 'inside' } },
  )
  expect(clipOf(found, 'outer').path).toBe('/new.mp4')
})

test('a nested composition dissolves into the clips it showed', () => {
  const inner = project([track('x1', [clip('top', 1, 2)]), track('x2', [clip('low', 0, 10)])]).tracks
  const state = project([
    track('v2', [clip('P', 5, 4, { type: 'precomp', compositionId: 'c', inPoint: 2, outPoint: 6 })]),
  ])
  const [main] = state.compositions
  const flat = run(
    { ...state, compositions: [main!, { ...main!, id: 'c', tracks: inner }] },
    { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P', trackId: 'v2' } },
  )
  expect(
    flat.tracks.map(({ clips }) => clips.map(({ title, start, duration }) => [title, start, duration])),
  ).toEqual([[['top', 5, 1]], [['low', 5, 4]]])
})

test('a camera that was mute in its sequence stays mute when that dissolves', () => {
  const inner = [track('x1', [clip('cut', 0, 9)]), { ...track('x2', [clip('camera', 0, 9)]), muted: true }]
  const state = project([track('v2', [clip('P', 0, 9, { type: 'precomp', compositionId: 'c' })])])
  const flat = run(
    {
      ...state,
      compositions: [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }],
    },
    { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } },
  )
  expect(flat.tracks.map(({ muted, clips }) => [muted === true, clips.map(({ title }) => title)])).toEqual([
    [false, ['cut']],
    [true, ['camera']],
    [false, []],
  ])
})

test('what was cut of several cameras, mute beside a recorder, takes the place of its sequence without them', () => {
  const cut = { ...track('x1', [clip('cut', 0, 9)]), isMulticamOutput: true, muted: true }
  const inner = [cut, { ...track('x2', [clip('camera', 0, 12)]), hidden: true }]
  const scene = clip('P', 0, 9, { type: 'precomp', compositionId: 'c' })
  const state = project([track('t1', [scene, clip('end', 9, 3)])])
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
  const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
  expect(
    flat.tracks.map(({ clips }) => clips.map(({ title, audio }) => [title, audio?.muted === true])),
  ).toEqual([
    [
      ['cut', true],
      ['end', false],
    ],
  ])
})

test('clips of a locked track stay locked when their composition dissolves', () => {
  const inner = [{ ...track('x1', [clip('held', 0, 9)]), locked: true }]
  const state = project([track('v2', [clip('P', 0, 9, { type: 'precomp', compositionId: 'c' })])])
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
  const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
  expect(flat.tracks[0]!.clips).toMatchObject([{ title: 'held', locked: true }])
})

test('a clip of a composition that is not open can be changed', () => {
  const inner = [track('x1', [clip('title', 0, 9)])]
  const state = project([track('v2', [clip('P', 0, 9)])])
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
  const payload = { clipId: 'title', compositionId: 'c', props: { posX: 7 } }
  const next = run({ ...state, compositions }, { type: 'UPDATE_CLIP_PROPS', payload })
  expect(next.compositions[1]!.tracks[0]!.clips[0]!.props?.posX).toBe(7)
  expect(next.tracks).toBe(state.tracks)
})

test.each(['graphic', 'sticker', 'image'] as const)(
  'a %s moves as fast as in its faster composition',
  (type) => {
    const inner = [track('x1', [clip('G', 0, 8, { type })])]
    const speed = { mode: 'standard' as const, rate: 2 }
    const nested = clip('P', 5, 4, { type: 'precomp', compositionId: 'c', inPoint: 0, outPoint: 8, speed })
    const state = project([track('v2', [nested])])
    const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
    const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
    const cut = run(flat, {
      type: 'SPLIT_CLIP',
      payload: { clipId: flat.tracks[0]!.clips[0]!.id, splitTime: 7 },
    })
    const loops = [6, 8].map((time) => loopTimeOf(visibleClipsAt({ ...cut, mediaById: new Map() }, time)[0]!))
    expect(loops).toEqual([2, 6])
  },
)

test('it dissolves at its own speed, and its clips go on naming each other', () => {
  const edges = (seconds: number) => ({
    transitionOut: { type: 'iris', duration: seconds },
    audio: { fadeIn: seconds },
    animation: { in: { presetId: 'fade', durationMs: seconds * 1000 } },
  })
  const inner = [track('x1', [clip('led', 2, 4, { parentClipId: 'lead', ...edges(1) }), clip('lead', 6, 2)])]
  const speed = { mode: 'standard' as const, rate: 2 }
  const state = project([
    track('v2', [clip('P', 5, 4, { type: 'precomp', compositionId: 'c', inPoint: 0, outPoint: 8, speed })]),
  ])
  const flat = run(
    {
      ...state,
      compositions: [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }],
    },
    { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } },
  )
  const [led, lead] = flat.tracks[0]!.clips
  expect([led, lead]).toMatchObject([
    { start: 6, duration: 2, inPoint: 0, outPoint: 4, speed, parentClipId: lead!.id, ...edges(0.5) },
    { start: 8, duration: 1, speed },
  ])
})

const remap = (...points: [number, number][]) => ({
  enabled: true,
  keyframes: points.map(([time, value]) => ({ time, value })),
})

test.each<[string, Partial<TimelineClip>, Partial<TimelineClip> | null]>([
  [
    'the second piece of a remapped one',
    { inPoint: 0, outPoint: 8, timeRemap: remap([-4, 0], [4, 8]) },
    { inPoint: 4, outPoint: 8, start: 0, duration: 4 },
  ],
  ['remapped to stand still on its way', { timeRemap: remap([0, 0], [2, 2], [3, 2], [4, 3]) }, null],
  [
    'ever faster',
    {
      speed: {
        mode: 'curve',
        curve: {
          points: [
            { t: 0, v: 0.5 },
            { t: 1, v: 2 },
          ],
        },
      },
    },
    null,
  ],
  [
    'smaller, moved, turned and half transparent',
    { props: { scale: 50, posX: 100, rotation: 90, opacity: 50 } },
    { props: { scale: 40, posX: 100, posY: 100, rotation: 90, opacity: 50 } },
  ],
  [
    'quieter and hidden',
    { disabled: true, guideLayer: true, audio: { volume: 50 } },
    { disabled: true, guideLayer: true, audio: expect.objectContaining({ volume: 50 }) },
  ],
  ['half transparent with several layers', { inPoint: 8, outPoint: 12, props: { opacity: 50 } }, null],
  ['smaller around a tilted clip', { inPoint: 12, outPoint: 16, props: { scale: 50 } }, null],
  [
    'as large as its tilted clip',
    { inPoint: 12, outPoint: 16 },
    { title: 'tilted', props: { rotationY: 40 } },
  ],
  ['masked as a whole', { bezierMasks: [{ id: 'm', vertices: [{ x: 1, y: 1 }] }] as never }, null],
])('a composition that is %s dissolves as it looked, or not at all', (_, look, expected) => {
  const tilted = clip('tilted', 12, 4, { enable3D: true, props: { rotationY: 40 } })
  const inner = [
    track('x1', [clip('A', 0, 8, { props: { scale: 80, posX: 200 } }), clip('B', 8, 4), tilted]),
    track('x2', [clip('ground', 8, 4)]),
  ]
  const state = project([track('v2', [clip('P', 0, 4, { type: 'precomp', compositionId: 'c', ...look })])])
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
  const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
  const [shown] = flat.tracks[0]!.clips
  if (expected) expect(shown).toMatchObject({ title: 'A', ...expected })
  else expect(shown!.id).toBe('P')
})

test.each([
  ['goes on there', {}, 'A'],
  ['keeps the composition, whose clip lies elsewhere', { posX: 200 }, 'P'],
])('what follows a composition that is to be dissolved %s', (_, props, leader) => {
  const whole = clip('P', 0, 4, { type: 'precomp', compositionId: 'c', props: { scale: 50 } })
  const state = project([track('v2', [clip('led', 0, 4, { parentClipId: 'P' })]), track('v1', [whole])])
  const tracks = [track('x1', [clip('A', 0, 4, { props })])]
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks }]
  const flat = run({ ...state, compositions }, { type: 'FLATTEN_COMPOSITION', payload: { clipId: 'P' } })
  expect(flat.tracks[0]!.clips[0]!.parentClipId).toBe(leader)
})
