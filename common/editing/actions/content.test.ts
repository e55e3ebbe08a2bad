import { describe, expect, test } from 'vitest'
import {
  type EditorState,
  loadProjectPayload,
  type MediaItem,
  type TimelineFile,
  timelineStateOf,
} from '@/common/project'
import { parentIdOf } from '@/common/timeline'
import { copyClips } from '../ops/copy'
import { linkPair } from '../ops/links'
import { editorInitialState } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, layout, project, run, track } from '../testing'

const film: MediaItem = { id: 'm', name: 'Film', type: 'video', duration: 20 }

describe('a new clip', () => {
  const state = project([track('v2', [clip('A', 0, 5), clip('B', 8, 2)])])
  const add = (start: number): EditorAction => ({
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: 'v2', clip: clip('new', start, 2) },
  })

  test.each(['video', 'audio'] as const)('%s put at markers ends where the next one begins', (type) => {
    const at = (time: number) => ({ id: `m${time}`, time, label: '', color: '#fff' })
    // A film that is new has no track for sounds yet.
    const state = project([track('t1', [], { isMainTrack: true })], { markers: [at(0), at(5)] as never })
    const item = { ...film, type }
    const { tracks } = run(state, {
      type: 'ADD_CLIPS_BATCH',
      payload: { mediaItems: [item, item, item], placement: 'atMarkers' },
    })
    const own = tracks.find((track) => track.type === type)!
    expect(own.clips.map(({ start, duration }) => [start, duration])).toEqual([
      [0, 5],
      [5, 20],
      [25, 20],
    ])
  })

  test.each([
    [4, 10],
    [5, 5],
    [6, 6],
    [4.99999, 5],
  ])('sent to %s lands at %s', (start, at) => {
    const added = run(state, add(start))
    expect(clipOf(added, 'new').start).toBe(at)
    expect(added.projectDuration).toBeGreaterThanOrEqual(at + 2)
    expect(added.compositions[0]!.tracks).toBe(added.tracks)
  })

  test('pasted, it lies at the playhead, on another track when its own is taken', () => {
    const pasted = run(
      state,
      { type: 'SELECT_CLIPS', payload: ['A'] },
      { type: 'COPY_CLIPS' },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 7 } },
    )
    const copy = clipOf(pasted, pasted.selectedClipId!)
    expect([copy.start, copy.title]).toEqual([7, 'A'])
    expect(pasted.tracks).toHaveLength(2)
  })

  test('cut and pasted, clips of several tracks keep their places, their order and their links', () => {
    const film = project(
      [
        track('v3', [clip('title', 1, 2)]),
        track('v2', [clip('picture', 0, 4)]),
        track('a1', [clip('sound', 0, 4, { type: 'audio' })]),
      ],
      { linkedPairs: [linkPair('picture', 'sound')] },
    )
    const cut = run(
      film,
      { type: 'SELECT_CLIPS', payload: ['title', 'picture', 'sound'] },
      { type: 'COPY_CLIPS' },
      { type: 'DELETE_SELECTED_CLIPS' },
    )
    const places = (state: EditorState) =>
      state.tracks.flatMap(({ type, clips }) => clips.map(({ title, start }) => [type, title, start]))
    const pasted = run(cut, { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } })
    const there = [
      ['video', 'title', 6],
      ['video', 'picture', 5],
      ['audio', 'sound', 5],
    ]
    expect(places(pasted)).toEqual(there)
    expect(pasted.linkedPairs).toHaveLength(1)
    const elsewhere = run(
      cut,
      { type: 'CREATE_COMPOSITION', payload: { id: 'new', name: 'Neu' } },
      { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'new' } },
      { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } },
    )
    expect(places(elsewhere)).toEqual(there)
  })

  test('duplicated on the main track, it follows its original and the rest makes room', () => {
    const main = project([track('t1', [clip('A', 0, 4), clip('B', 4, 2)])])
    const doubled = run(main, { type: 'DUPLICATE_CLIP', payload: { clipId: 'A', trackId: 't1' } })
    expect(clipOf(doubled, doubled.selectedClipId!).start).toBe(4)
    expect(clipOf(doubled, 'B').start).toBe(8)
  })

  test('duplicated by its menu, a picture takes the sound beside it along', () => {
    const film = project(
      [track('v2', [clip('P', 0, 4)]), track('a1', [clip('p', 0, 4, { type: 'audio' })])],
      {
        linkedPairs: [linkPair('P', 'p')],
      },
    )
    const doubled = run(film, { type: 'DUPLICATE_CLIP', payload: { clipId: 'P', trackId: 'v2' } })
    expect(doubled.tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([
      [0, 4],
      [0, 4],
    ])
    expect(doubled.linkedPairs).toHaveLength(2)
  })
})

test.each([
  ['keyed by auto-keyframe', true, {}, [{ time: 2, value: 30, easing: 'ease-in-out' }]],
  ['set for good without it', false, {}, undefined],
  [
    'keyed where it is animated anyway',
    false,
    { posX: [{ time: 0, value: 5 }] },
    [
      { time: 0, value: 5 },
      { time: 2, value: 30, easing: 'ease-in-out' },
    ],
  ],
  [
    'changed where a keyframe stands, which keeps its easing',
    false,
    { posX: [{ time: 2.01, value: 5, easing: 'linear' as const }] },
    [{ time: 2.01, value: 30, easing: 'linear' }],
  ],
])('a place dragged on the canvas is %s', (_, autoKeyframe, keyframes, keyed) => {
  const state = { ...project([track('v2', [clip('A', 1, 5, { keyframes })])]), autoKeyframe }
  const payload = { clipId: 'A', props: { posX: 30 }, currentTime: 3 }
  const moved = clipOf(run(state, { type: 'UPDATE_CLIP_PROPS_BATCH', payload }), 'A')
  expect(moved.keyframes?.posX).toEqual(keyed)
  if (!keyed) expect(moved.props?.posX).toBe(30)
})

describe('edits from the source monitor', () => {
  const state = (more: Partial<EditorState>) =>
    project([track('t1', [clip('X', 3, 5, { keyframes: { scale: [{ time: 4, value: 9 }] } })])], {
      media: [film],
      sourceMediaId: 'm',
      ...more,
    })

  test.each([
    ['only a source out mark', { out: 8 }, 10, 12, [10, 2, 6, 8]],
    ['both source marks and an out point', { in: 1, out: 4 }, null, 20, [17, 3, 1, 4]],
    ['marks too close for a span', { in: 1, out: 3 }, 10, 10.0000005, [10, 2, 1, 3]],
  ])('three points decide: %s', (_, marks, timelineInPoint, timelineOutPoint, expected) => {
    const marked = state({ sourceMarks: { m: marks }, timelineInPoint, timelineOutPoint })
    const placed = run(marked, { type: 'OVERWRITE_FROM_SOURCE', payload: {} })
    const { start, duration, inPoint, outPoint } = clipOf(placed, placed.selectedClipId!)
    expect([start, duration, inPoint, outPoint]).toEqual(expected)
  })

  test('overwriting keeps what lies outside, with its keyframes at their pictures', () => {
    const edited = run(state({ sourceMarks: { m: { in: 0, out: 2 } }, playheadPosition: 4 }), {
      type: 'OVERWRITE_FROM_SOURCE',
      payload: {},
    })
    expect(layout(edited, 't1')).toMatch(/^X_ovL 3–4, clip_src_v_\S+ 4–6, X_ovR 6–8$/)
    expect(clipOf(edited, 'X_ovR')).toMatchObject({
      inPoint: 3,
      keyframes: { scale: [{ time: 1, value: 9 }] },
    })
  })

  test('inserting moves later clips aside, on sync-locked tracks too', () => {
    const tracks = [
      track('t1', [clip('X', 3, 5), clip('Y', 8, 1)]),
      track('v2', [clip('Z', 9, 1)]),
      track('v3', [clip('W', 9, 1)]),
    ]
    const locked = project(tracks, {
      media: [film],
      sourceMediaId: 'm',
      sourceMarks: { m: { in: 0, out: 2 } },
      trackControls: { v2: { syncLock: true } },
    })
    const edited = run(locked, { type: 'INSERT_FROM_SOURCE', payload: { targetTime: 4 } })
    expect(layout(edited, 't1')).toMatch(/^X_insL 3–4, clip_src_v_\S+ 4–6, X_insR 6–10, Y 10–11$/)
    expect([clipOf(edited, 'Z').start, clipOf(edited, 'W').start]).toEqual([11, 9])
  })
})

describe('saving and opening', () => {
  const nested: EditorAction = { type: 'CREATE_COMPOSITION', payload: { id: 'comp-1', name: 'Vorspann' } }

  function reopen(state: EditorState): EditorState {
    const file = JSON.parse(JSON.stringify(timelineStateOf(state)))
    return run(editorInitialState, {
      type: 'LOAD_PROJECT',
      payload: loadProjectPayload({ ...file, duration: file.projectDuration } as TimelineFile),
    })
  }

  test('inside a nested composition keeps the main timeline, the nested change and everything around', () => {
    const worked = run(
      project([track('t1', [clip('A', 0, 4)]), track('a1', [clip('S', 0, 4, { type: 'audio' })])], {
        linkedPairs: [linkPair('A', 'S')],
      }),
      nested,
      { type: 'ADD_SOLID_LAYER', payload: { color: '#112233' } },
      { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp-1' } },
      { type: 'ADD_CLIP', payload: { trackId: 'comp-1-t1', clip: clip('inner', 0, 2) } },
    )
    expect(worked.tracks[0]!.clips[0]!.id).toBe('inner')
    const opened = reopen(worked)
    expect(opened.tracks[0]!.clips.map(({ id }) => id)).toEqual(['A'])
    expect(opened.linkedPairs).toEqual([linkPair('A', 'S')])
    expect(opened.backgroundLayers[0]!.color).toBe('#112233')
    const entered = run(opened, { type: 'OPEN_PRECOMP', payload: { compositionId: 'comp-1' } })
    expect(entered.tracks[0]!.clips[0]!.id).toBe('inner')
    expect(run(entered, { type: 'CLOSE_PRECOMP' }).tracks[0]!.clips[0]!.id).toBe('A')
  })

  test.each([
    [3840, 2160, '16:9'],
    [1080, 1920, '9:16'],
    [1440, 1080, '4:3'],
    [2000, 900, '2000:900'],
  ])(
    'a project made for %s × %s opens with its rate and size, saved or not',
    (width, height, aspectRatio) => {
      const manifest = { fps: 25, resolution: { width, height } }
      const open = (file: Partial<TimelineFile>) =>
        run(editorInitialState, { type: 'LOAD_PROJECT', payload: loadProjectPayload(file, manifest) })
      const fresh = open({ tracks: [] })
      const saved = open(JSON.parse(JSON.stringify(timelineStateOf(fresh))))
      for (const { fps, canvasWidth, canvasHeight, canvasSettings, compositions } of [fresh, saved])
        expect({
          fps,
          canvasWidth,
          canvasHeight,
          canvasSettings,
          size: compositions[0]!.resolution,
        }).toMatchObject({
          fps: 25,
          canvasWidth: width,
          canvasHeight: height,
          size: { width, height },
          canvasSettings: { width, height, aspectRatio },
        })
    },
  )

  test('another size takes the place of the one a project was made with', () => {
    const payload = loadProjectPayload({ tracks: [] }, { resolution: { width: 3840, height: 2160 } })
    const opened = run(editorInitialState, { type: 'LOAD_PROJECT', payload })
    const narrow = run(opened, { type: 'SET_CANVAS_SETTINGS', payload: { width: 1080, height: 1920 } })
    expect([narrow.canvasWidth, narrow.canvasSettings.height]).toEqual([1080, 1920])
  })
})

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

test('a clip of a composition that is not open can be changed', () => {
  const inner = [track('x1', [clip('title', 0, 9)])]
  const state = project([track('v2', [clip('P', 0, 9)])])
  const compositions = [...state.compositions, { ...state.compositions[0]!, id: 'c', tracks: inner }]
  const payload = { clipId: 'title', compositionId: 'c', props: { posX: 7 } }
  const next = run({ ...state, compositions }, { type: 'UPDATE_CLIP_PROPS', payload })
  expect(next.compositions[1]!.tracks[0]!.clips[0]!.props?.posX).toBe(7)
  expect(next.tracks).toBe(state.tracks)
})

test('it dissolves at its own speed, and its clips go on naming each other', () => {
  const inner = [track('x1', [clip('led', 2, 4, { parentClipId: 'lead' }), clip('lead', 6, 2)])]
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
    { start: 6, duration: 2, inPoint: 0, outPoint: 4, speed, parentClipId: lead!.id },
    { start: 8, duration: 1, speed },
  ])
})

test('another source shows itself, and nothing that was made of the old one', () => {
  const backwards = {
    isReversed: true,
    reversedMediaPath: '/back.mp4',
    reversedSourceIn: 2,
    reversedSourceOut: 9,
  }
  const state = project([track('v2', [clip('A', 0, 4, backwards)])], {
    media: [film, { id: 'photo', name: 'Foto', type: 'image' }],
  })
  const payload = { clipId: 'A', newMediaId: 'photo' }
  const replaced = clipOf(run(state, { type: 'REPLACE_CLIP_SOURCE', payload }), 'A')
  expect(replaced).toMatchObject({ type: 'image', mediaId: 'photo' })
  expect(replaced).not.toHaveProperty('reversedMediaPath')
})

test.each([
  ['SET_TIMELINE_OUT', 1, [1, 4]],
  ['SET_TIMELINE_IN', 9, [9, null]],
  ['SET_TIMELINE_IN', 5, [5, 8]],
] as const)('%s at %s s never leaves a range the wrong way round', (type, time, range) => {
  const marked = { ...editorInitialState, timelineInPoint: 4, timelineOutPoint: 8 }
  const { timelineInPoint, timelineOutPoint } = run(marked, { type, payload: { time } })
  expect([timelineInPoint, timelineOutPoint]).toEqual(range)
})

test('a clip stays cut out by another that is cut, joined again or copied with it', () => {
  const state = project([
    track('v2', [clip('A', 0, 4, { trackMatteSource: 'M', trackMatteType: 'alpha' })]),
    track('v1', [clip('M', 0, 4)]),
  ])
  const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'M', splitTime: 2 } })
  expect(clipOf(cut, 'A').trackMatteSource).toEqual(['M_a', 'M_b'])
  const heal = { leftClipId: 'M_a', rightClipId: 'M_b' }
  const healed = run(cut, { type: 'HEAL_THROUGH_EDIT', payload: heal })
  expect(clipOf(healed, 'A').trackMatteSource).toBe('M_a')
  const copied = copyClips(
    cut,
    cut.tracks.flatMap(({ clips }) => clips),
  ).clips
  expect(copied[0]!.trackMatteSource).toEqual(copied.slice(1).map(({ id }) => id))
})

test.each(['C', null])('a clip that follows another by an old name can be led by %s', (parentClipId) => {
  const old = clip('A', 0, 2, { props: { parentId: 'B' } })
  const state = project([track('v', [old, clip('B', 2, 2), clip('C', 4, 2)])])
  const led = run(state, { type: 'SET_PARENT_CLIP', payload: { clipId: 'A', parentClipId } })
  expect(parentIdOf(clipOf(led, 'A')) ?? null).toBe(parentClipId)
  const circle = run(state, { type: 'SET_PARENT_CLIP', payload: { clipId: 'B', parentClipId: 'A' } })
  expect(circle).toBe(state)
})

test('in and out points and the work area are one range', () => {
  const marked = run(
    editorInitialState,
    { type: 'SET_TIMELINE_IN', payload: { time: 2 } },
    { type: 'SET_TIMELINE_OUT', payload: { time: 8 } },
    { type: 'TOGGLE_WORK_AREA' },
  )
  expect(marked).toMatchObject({
    timelineInPoint: null,
    workAreaEnabled: false,
    workAreaIn: 2,
    workAreaOut: 8,
  })
  expect(run(marked, { type: 'TOGGLE_WORK_AREA' })).toMatchObject({ timelineInPoint: 2, timelineOutPoint: 8 })
})

test("what a collaborator sends can edit, but neither replace the project nor move one's view", () => {
  const state = project([track('v2', [clip('A', 0, 5)])])
  const remote = (type: string, payload: unknown) =>
    run(state, { type: 'APPLY_REMOTE_OPERATION', payload: { type, payload } })
  expect(clipOf(remote('MOVE_CLIP', { clipId: 'A', newStart: 3 }), 'A').start).toBe(3)
  for (const type of ['LOAD_PROJECT', 'RESTORE_FULL_STATE', 'SET_PLAYHEAD_POSITION', 'constructor'])
    expect(remote(type, {})).toBe(state)
})
