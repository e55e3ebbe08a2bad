import { describe, expect, test, vi } from 'vitest'
import { createEditorHistory, type EditorAction } from '@/common/editing'
import { payloadOf, project, run } from '@/common/editing/testing'
import { transformToClipRect } from '@/common/layout'
import { createEditorState, defaultCanvasSettings, type EditorState } from '@/common/project'
import { clip, track } from '@/common/project/testing'
import { planSounds } from '@/common/timeline'
import { changeFormat } from '@/ui/editor/kit'
import { ownStickerClip, stickerClipActions } from '@/ui/editor/media'
import { searchShapePresets } from '@/ui/render/shapes'
import type { MenuItem } from '@/ui/shell/kit'
import { keyframeMarks } from './clip/KeyframeMarkers'
import { wiggleKeyframes } from './dialogs/wiggle'
import { mediaDropActions, snappedDropTime } from './drops/placeMedia'
import { presetActions, shapeActions } from './drops/shapeClip'
import { tickLabel, tickSteps, ticksBetween } from './ruler/ticks'
import { searchTimeline } from './search/search'
import { type ClickModifiers, clickSelection, marqueeSelection } from './selection'
import { keyframeTimes } from './snapping'
import { throughEdits } from './track/throughEdits'
import { trackMenuEntries } from './track/trackMenu'
import { chosenAmong, shownTracks } from './trackFilter'
import { classifyWheel } from './wheel'

const state = (extra: Partial<EditorState>): EditorState => ({ ...createEditorState(), ...extra })

test('keyframes that a cut has left outside of a clip are neither marked nor caught at, one on its end is', () => {
  const posX = [-2, 0, 1, 3].map((time) => ({ time, value: 0 }))
  const piece = clip('a', 4, 2, { keyframes: { posX } })
  expect(keyframeMarks(piece, { pxPerSec: 50 }).map(({ time }) => time)).toEqual([0, 1])
  expect(keyframeTimes([track('t', [piece])])).toEqual([4, 5])
  const whole = clip('b', 0, 5.03, { keyframes: { posX: [{ time: 5.03, value: 0 }] } })
  expect(keyframeMarks(whole, { pxPerSec: 30, fromPx: 0, toPx: 5.03 * 30 })).toHaveLength(1)
})

test('a match of 95 minutes that wiggles has no more marks than there is room for in the window', () => {
  const settings = {
    property: 'posX',
    start: 0,
    end: 5700,
    frequency: 5,
    strength: 50,
    noise: 'smooth',
  } as const
  const match = clip('a', 0, 5700, { keyframes: { posX: wiggleKeyframes(settings) } })
  expect(keyframeMarks(match, { pxPerSec: 0.2 }).length).toBeLessThan(1200)
  const shown = keyframeMarks(match, { pxPerSec: 50, fromPx: 100_000, toPx: 101_000 })
  expect(shown.length).toBeGreaterThan(95)
  expect(shown.every(({ time }) => time >= 1999 && time <= 2021)).toBe(true)
})

test('a picture that moves with a song in each frame has marks that a playing film can afford, others keep theirs', () => {
  const marks = (every: number) => {
    const scale = Array.from({ length: 7200 / every }, (_, i) => ({ time: (i * every) / 30, value: i }))
    const film = clip('a', 0, 240, { keyframes: { scale } })
    return keyframeMarks(film, { pxPerSec: 50, fromPx: 0, toPx: 1800 }).length
  }
  expect(marks(1)).toBeLessThan(610)
  expect(marks(2)).toBeGreaterThan(530)
})

test('keyframes of effects, masks and texts are caught at too, but no marks or corrections', () => {
  const keys = (time: number) => [{ time, value: 0 }]
  const piece = clip('a', 4, 8, {
    effectInstances: [
      {
        instanceId: 'e',
        effectId: 'blur',
        name: '',
        enabled: true,
        params: {},
        keyframes: { amount: keys(1) },
      },
    ],
    bezierMasks: [{ id: 'm', name: '', vertices: [], keyframes: { vertices: [{ time: 2, vertices: [] }] } }],
    sourceTextKeyframes: [{ time: 3, value: 'Meer' }],
    markers: [{ id: 'x', time: 5 }],
    props: { stabilizationKeyframes: { posX: keys(6) } },
  })
  expect(keyframeTimes([track('t', [piece])])).toEqual([7, 5, 6])
})

describe('click on a clip', () => {
  const tracks = [
    track('t', [clip('c', 8, 2), clip('a', 0, 2), clip('hidden', 2, 2, { shy: true }), clip('b', 4, 2)]),
    track('u', [clip('x', 0, 1), clip('g', 3, 1, { groupId: 'g1' })]),
  ]
  const open = state({ tracks, shyMode: true, selectedClipId: 'a', selectedClipIds: ['a'] })
  test.each([
    ['b', {}, { type: 'SELECT_CLIP', payload: 'b' }],
    ['a', { ctrlKey: true }, { type: 'SELECT_CLIPS', payload: [] }],
    ['c', { shiftKey: true }, { type: 'SELECT_CLIPS', payload: ['a', 'b', 'c'] }],
    ['x', { shiftKey: true }, { type: 'SELECT_CLIPS', payload: ['a', 'x'] }],
    ['g', {}, { type: 'SELECT_GROUP', payload: { clipId: 'g' } }],
  ])('%s with %j', (id, modifiers, action) => {
    expect(clickSelection(open, id, modifiers)).toEqual(action)
  })

  test.each<[string, EditorAction[]]>([
    ['its clip', [{ type: 'TOGGLE_CLIP_SHY', payload: { clipId: 'x' } }]],
    ['its track', [{ type: 'UPDATE_TRACK', payload: { trackId: 'u', updates: { shy: true } } }]],
    [
      'shy mode',
      [{ type: 'TOGGLE_SHY_MODE' }, { type: 'SELECT_CLIP', payload: 'hidden' }, { type: 'TOGGLE_SHY_MODE' }],
    ],
  ])('is over once %s hides it: Delete takes nothing unseen', (_, hide) => {
    const hidden = run(open, { type: 'SELECT_CLIP', payload: 'x' }, ...hide)
    expect(run(hidden, { type: 'DELETE_SELECTED_CLIPS' }).tracks).toEqual(hidden.tracks)
  })

  test('of a group that is edited on its own chooses it alone, also a piece of it', () => {
    const alone = run(open, { type: 'SET_SOLO_EDIT', payload: 'g' })
    expect(clickSelection(alone, 'g')).toEqual({ type: 'SELECT_CLIP', payload: 'g' })
    const cut = run(alone, { type: 'SPLIT_CLIP', payload: { clipId: 'g', splitTime: 3.5 } })
    expect(clickSelection(cut, 'g_b')).toEqual({ type: 'SELECT_CLIP', payload: 'g_b' })
  })
})

describe('pictures with sounds of their own', () => {
  const pictures = track('v2', [clip('a', 0, 2), clip('b', 4, 2), clip('c', 8, 2)])
  const open = ['a', 'b', 'c'].reduce(
    (film, clipId) => run(film, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } }),
    project([pictures]),
  )
  const click = (film: EditorState, id: string, modifiers?: ClickModifiers) =>
    run(film, clickSelection(film, id, modifiers)!)
  const left = (film: EditorState) => film.tracks.flatMap(({ clips }) => clips.map(({ id }) => id))
  test.each([
    ['by Shift', () => click(click(open, 'a'), 'c', { shiftKey: true }), []],
    ['by Ctrl', () => click(click(click(open, 'a'), 'b', { ctrlKey: true }), 'c', { ctrlKey: true }), []],
    ['by a frame', () => run(open, marqueeSelection(open, ['a', 'b', 'c'], false)!), []],
    [
      'and one let go again',
      () => click(click(click(open, 'a'), 'b', { ctrlKey: true }), 'b', { ctrlKey: true }),
      ['b', 'c', 'b_audio', 'c_audio'],
    ],
  ])('chosen %s they are deleted with them', (_name, choose, rest) => {
    expect(left(run(choose(), { type: 'DELETE_SELECTED_CLIPS' }))).toEqual(rest)
  })

  test.each([
    [['a', 'b'], 'b'],
    [['a'], 'a'],
  ])('a frame around %j with a locked first one shows %s', (pictures, shown) => {
    const film = run(open, { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'a', props: { locked: true } } })
    const caught = [...pictures, 'a_audio']
    expect(run(film, marqueeSelection(film, caught, false)!).selectedClipId).toBe(shown)
  })
})

test('the filter finds tracks by name and by what lies on them', () => {
  const tracks = [
    track('Musik', [], { type: 'audio' }),
    track('Bild', [clip('Hafen', 0, 1)]),
    track('Leise', [], { shy: true }),
  ]
  const names = (text: string, types: string[] = [], shy = false) =>
    shownTracks(tracks, { text, types: new Set(types) as never }, shy).map(({ name }) => name)
  expect(names('HAF')).toEqual(['Bild'])
  expect(names('', ['audio'])).toEqual(['Musik'])
  expect(names('', [], true)).toEqual(['Musik', 'Bild'])
  expect(names(' ')).toEqual([])
  const state = project([track('Bild', [clip('Hafen', 0, 1)]), track('Logo', [clip('Möwe', 0, 1)])], {
    selectedClipIds: ['Hafen', 'Möwe'],
  })
  expect(chosenAmong(state, { text: 'möwe', types: new Set() })).toEqual(['Möwe'])
})

test('a track moves past the next one that is shown, over those that are hidden', () => {
  const tracks = ['Logo', 'Leise', 'Bild'].map((id) => track(id, []))
  const lane = (trackId: string, top: number) => ({
    dataset: { trackId },
    getBoundingClientRect: () => ({ top }),
  })
  const onTrackReorder = vi.fn()
  const stage = {
    area: { querySelectorAll: () => ['Logo', 'Bild'].map(lane) },
    operations: { onTrackReorder },
    tracks: () => tracks,
  }
  const entries = trackMenuEntries({ track: tracks[2], trackIndex: 2, stage } as never) as MenuItem[]
  const [up, down] = ['Nach oben', 'Nach unten'].map(
    (label) => entries.find((entry) => entry.label === label)!,
  )
  up!.onSelect!()
  expect(onTrackReorder).toHaveBeenCalledWith(2, 0)
  expect(down!.disabled).toBe(true)
})

test('a clicked caption is chosen alone, and a title with all of its group', () => {
  const words = ['a', 'b'].map((id, i) => clip(id, i * 2, 2, { type: 'text', groupId: 'g' }))
  const chosen = (more: object) => {
    const film = project([
      track(
        't',
        words.map((one) => ({ ...one, ...more })),
        { type: 'text' },
      ),
    ])
    return run(film, clickSelection(film, 'a')!).selectedClipIds
  }
  expect([chosen({}), chosen({ isCaption: true })]).toEqual([['a', 'b'], ['a']])
})

test('the search finds every word of a text', () => {
  const said = 'Heute backen wir das Brot Ihrer Großmutter'
  const words = clip('a', 0, 2, { type: 'text', title: `${said.slice(0, 22)}…`, props: { text: said } })
  expect(searchTimeline([track('t', [words])], 'großmutter', 'all')).toHaveLength(1)
})

test('the search finds a clip with a name of its own by its file, also within a composition', () => {
  const film = project([track('t', [clip('a', 0, 2, { title: 'Ofen', mediaId: 'm' })])], {
    media: [{ id: 'm', name: 'C0042.mp4', type: 'video' }],
  })
  const nested = run(film, { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['a'], name: 'Backen' } })
  const found = (state: EditorState) =>
    searchTimeline(state.tracks, 'c0042', 'all', state).map(({ clipName }) => clipName)
  expect([film, nested].map(found)).toEqual([['Ofen'], ['Backen']])
})

test('the search looks at effects and notes too', () => {
  const tracks = [
    track('t', [
      clip('b', 5, 1, { notes: 'Blur entfernen' }),
      clip('a', 1, 1, {
        effectInstances: [
          {
            instanceId: '1',
            effectId: 'fx',
            name: 'Gaussian Blur',
            enabled: true,
            params: {},
            keyframes: {},
          },
        ],
      }),
      clip('c', 0, 1, { type: 'audio' }),
    ]),
  ]
  const ids = (query: string, type: 'all' | 'audio') =>
    searchTimeline(tracks, query, type).map((hit) => hit.clipId)
  expect(ids(' BLUR', 'all')).toEqual(['a', 'b'])
  expect(ids('', 'audio')).toEqual(['c'])
  expect(ids('', 'all')).toEqual([])
})

test('a cut that a clip plays on through is marked, a slipped one is not', () => {
  const left = clip('l', 0, 3, { mediaId: 'm', inPoint: 1, outPoint: 4 })
  const right = (inPoint: number, mediaId = 'm') => clip('r', 3, 3, { mediaId, inPoint })
  expect(throughEdits([right(4), left])).toHaveLength(1)
  expect(throughEdits([right(4), left], (time) => time > 3)).toHaveLength(0)
  expect(throughEdits([left, right(4.03)])).toHaveLength(0)
  expect(throughEdits([left, right(4, 'n')])).toHaveLength(0)
  const faster = { ...right(4), speed: { mode: 'standard' as const, rate: 2 } }
  expect(throughEdits([left, faster])).toHaveLength(0)
})

test.each([
  [{ ctrlKey: true, deltaY: -3 }, 'zoom', -3],
  [{ shiftKey: true, deltaY: 40 }, 'horizontal', 40],
  [{ deltaX: 30, deltaY: 10 }, 'horizontal', 30],
  [{ altKey: true, deltaY: 40 }, 'horizontal', 40],
  [{ deltaY: 40 }, 'vertical', 40],
  [{}, 'none', 0],
])('wheel %j is %s', (event, kind, delta) => {
  expect(classifyWheel(event)).toEqual({ kind, delta })
})

test.each([
  [{ deltaY: 40 }, { canScrollY: false }, 'horizontal'],
  [{ altKey: true, deltaY: 40 }, { canScrollY: false }, 'vertical'],
  [{ deltaY: 40 }, { canScrollX: false, canScrollY: false }, 'none'],
])('wheel %j where %j is %s', (event, scrolls, kind) => {
  expect(classifyWheel(event, scrolls).kind).toBe(kind)
})

test('ruler ticks follow the zoom', () => {
  expect(tickSteps(0.5)).toEqual({ major: 300, minor: 60 })
  expect(tickSteps(100)).toEqual({ major: 1, minor: 0.25 })
  expect(ticksBetween(-3, 12, 5)).toEqual([0, 5, 10])
  expect(tickLabel(3600, 'timecode')).toBe('60:00')
  expect(tickLabel(1.5, 'samples')).toBe('72,000 smp')
})

describe('a medium dropped on a lane', () => {
  const tracks = [
    track('v2', []),
    track('t1', [clip('a', 0, 14.2)]),
    track('t2', [], { type: 'audio', name: 'Audio 1', isMainAudioTrack: true }),
  ]
  const open = state({ tracks, snapping: true })
  const drop = (type: 'video' | 'audio' | 'image', trackId: string, time: number) =>
    mediaDropActions(open, { id: 'm', name: 'm', type }, trackId, time)
  test('starts at the half second, on the main track at its end', () => {
    expect(snappedDropTime(3.24, true)).toBe(3)
    expect(snappedDropTime(3.26, true, 25)).toBe(3.52)
    expect(payloadOf(drop('video', 'v2', 3.26)?.[0]).clip.start).toBe(3.5)
    expect(payloadOf(drop('video', 't1', 2)?.[0]).clip.start).toBe(14.2)
  })
  test.each(['v2', 't2'])('sound on %s gets an audio track below', (trackId) => {
    const [add, place] = drop('audio', trackId, 1)!
    expect(add).toMatchObject({ type: 'ADD_TRACK', payload: { track: { name: 'Audio 2' }, position: 3 } })
    expect(payloadOf(place).trackId).toBe(payloadOf(add).track.id)
  })
  test.each(['v2', 'music'])('a sound dropped on %s is heard at that time, beside the music', (id) => {
    const music = track('music', [clip('song', 0, 60, { type: 'audio' })], { type: 'audio' })
    const before = state({ tracks: [...tracks, music] })
    const after = run(before, ...mediaDropActions(before, { id: 'm', name: 'm', type: 'audio' }, id, 4)!)
    expect(after.tracks.at(-1)!.clips).toMatchObject([{ mediaId: 'm', start: 4 }])
    expect(after.tracks.at(-2)!.clips).toHaveLength(1)
  })
  test.each([
    ['runs into a later one is seen at its time, on a track of its own', 40, 7, 2, 7],
    ['lies on another one comes behind that', 40, 31, 1, 33],
    ['is dropped where one of its length begins doesn’t vanish below that', 3, 30, 1, 33],
  ])('a cutaway that %s', (_, duration, time, trackNo, start) => {
    const photos = track('v2', [clip('photo', 30, 3, { type: 'image' })])
    const before = state({ tracks: [photos, ...tracks.slice(1)] })
    const medium = { id: 'm', name: 'm', type: 'video' as const, duration }
    const after = run(before, ...mediaDropActions(before, medium, 'v2', time)!)
    expect(after.tracks[trackNo - 1]!.clips.at(-1)).toMatchObject({ mediaId: 'm', start })
  })
  test.each([
    ['video', 'text', 'below it'],
    ['video', 'sticker', 'below it'],
    ['video', 'overlay', 'below it'],
    ['image', 'overlay', 'below it'],
    ['image', 'text', 'there'],
    ['audio', 'text', 'below the pictures'],
    ['audio', 'effect', 'below the pictures'],
  ] as const)('%s on a track of type %s is seen and heard: it lies %s', (type, kind, place) => {
    const medium = { id: 'new', name: 'm', type, hasAudio: true }
    const top = track('top', [], { type: kind })
    const before = state({ tracks: [top, ...tracks], media: [medium] })
    const after = run(before, ...mediaDropActions(before, medium, 'top', 1)!)
    const home = after.tracks.findIndex(({ clips }) => clips.some(({ mediaId }) => mediaId === 'new'))
    expect(home).toBe({ there: 0, 'below it': 1, 'below the pictures': 4 }[place])
    const sounds = planSounds({ tracks: after.tracks, mediaById: new Map([['new', medium]]) })
    const own = sounds.filter(({ clip }) => clip.mediaId === 'new')
    expect(own).toHaveLength(type === 'image' ? 0 : 1)
  })
  test('pictures do not go on audio tracks', () => expect(drop('image', 't2', 0)).toBeNull())
})

const heart = ownStickerClip({ id: 'heart', name: 'Herz', src: '/heart.svg' })

test.each([
  ['beside another one', 5, {}, 'stickers'],
  ['where one is already', 1, {}, null],
  ['while its track is locked', 5, { locked: true }, null],
])('a sticker dropped %s stays at its time', (_, start, more, trackId) => {
  const tracks = [track('stickers', [clip('star', 0, 3)], { type: 'sticker', ...more })]
  const actions = stickerClipActions(state({ tracks }), heart, start)
  const place = payloadOf(actions.find(({ type }) => type === 'ADD_CLIP_TO_TRACK'))
  expect(place.clip.start).toBe(start)
  if (trackId) expect(place.trackId).toBe(trackId)
  else expect(payloadOf(actions[0]).track).toMatchObject({ id: place.trackId, type: 'sticker' })
})

test('stickers and shapes take as much of the picture in a 4K film as in any other', () => {
  const film = state({ canvasSettings: { ...defaultCanvasSettings(), width: 3840, height: 2160 } })
  const sticker = stickerClipActions(film, heart, 0)
  const scales = [sticker, shapeActions(film, 'star', 0)].map(
    (actions) => payloadOf(actions.find(({ type }) => type.startsWith('ADD_CLIP'))).clip.props.scale,
  )
  expect(scales).toEqual([200, 200])
})

test.each([
  [1920, 1080],
  [3840, 2160],
])(
  'what was drawn on a photo in a film of %i × %i pixels goes with it to an upright one',
  (width, height) => {
    const photo = { id: 'm', name: 'Foto', type: 'image' as const, width, height }
    const tracks = [track('photos', [{ ...clip('photo', 0, 5), type: 'image', mediaId: 'm' }])]
    const history = createEditorHistory(state({ tracks, media: [photo] }))
    history.apply([{ type: 'SET_CANVAS_SETTINGS', payload: { width, height } }])
    const shape = shapeActions(history.getState(), 'ellipse', 0)
    const { clip: drawn } = payloadOf(shape[1])
    history.apply([
      ...shape,
      { type: 'UPDATE_CLIP_PROPS', payload: { clipId: drawn.id, props: { posY: height / 4 } } },
    ])
    changeFormat(history as never, { id: '9:16', width: 9, height: 16 })
    expect(history.getState().tracks[0]!.clips[0]!.props!.posY).toBeCloseTo((height / 4) * (9 / 16))
  },
)

test.each([
  [1920, 1080],
  [3840, 2160],
  [1280, 720],
])('the bar for a name has its place in a film of %i × %i pixels', (width, height) => {
  const film = state({ canvasSettings: { ...defaultCanvasSettings(), width, height } })
  const { clip } = payloadOf(presetActions(film, searchShapePresets('bauchbinde')[0]!, 0, false)[1])
  const { x, y, w, h } = transformToClipRect(clip, null, { width, height })
  expect([x + w / 2, y + h / 2]).toEqual([expect.closeTo(50, 1), expect.closeTo(82.4, 1)])
})
