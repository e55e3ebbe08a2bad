import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { caption, clip, layout, take, track } from '@/common/editing/testing'
import { sourceRange } from '@/common/project'
import { agree, join, leaveNetwork, type Person, Socket, wait, warnings } from './testing'

const remove = (clipId: string): EditorAction => ({
  type: 'DELETE_CLIP',
  payload: { clipId, forceRipple: true },
})

/** Ada's film of four pictures, with a chapter and a drawn volume over the last one. */
async function film(isOneTake = false) {
  const ada = await join('ada')
  const ben = await join('ben')
  ada.editor.apply([
    { type: 'UPDATE_TRACK', payload: { trackId: 'v', updates: { isMainTrack: true } } },
    ...['c', 'd'].map(
      (id, i): EditorAction => ({
        type: 'ADD_CLIP_TO_TRACK',
        payload: {
          trackId: 'v',
          clip: clip(id, 8 + i * 4, 4, isOneTake ? sourceRange(8 + i * 4, 12 + i * 4) : {}),
        },
      }),
    ),
    { type: 'ADD_MARKER', payload: { id: 'k', time: 13, label: 'Schluss', isChapter: true } },
    ...[12, 14].map(
      (time, i): EditorAction => ({
        type: 'ADD_AUTOMATION_KEYFRAME',
        payload: { trackId: 'v', param: 'volume', time, value: [20, 100][i]! },
      }),
    ),
  ])
  await agree(ada, ben)
  return { ada, ben }
}

const placesOf = ({ editor }: Person) => {
  const state = editor.getState()
  const [main] = state.tracks
  return [
    layout(state, 'v'),
    state.markers.map(({ time }) => time),
    main!.automationKeyframes?.volume?.map(({ time }) => time),
  ]
}

const onVolume = { trackId: 'v', param: 'volume' }
const draw = (time: number): EditorAction => ({
  type: 'ADD_AUTOMATION_KEYFRAME',
  payload: { ...onVolume, time, value: 50 },
})
const erase: EditorAction = { type: 'DELETE_AUTOMATION_KEYFRAME', payload: { ...onVolume, index: 0 } }

test.each<[string, EditorAction, ReturnType<typeof placesOf>[]]>([
  [
    'cut',
    remove('a'),
    [
      ['c 0–4, d 4–8', [5], [4, 6]],
      ['b 0–4, c 4–8, d 8–12', [9], [8, 10]],
    ],
  ],
  [
    'point of the volume',
    draw(5),
    [
      ['a 0–4, c 4–8, d 8–12', [9], [5, 8, 10]],
      ['a 0–4, b 4–8, c 8–12, d 12–16', [13], [9, 12, 14]],
    ],
  ],
  [
    'point fewer',
    erase,
    [
      ['a 0–4, c 4–8, d 8–12', [9], [10]],
      ['a 0–4, b 4–8, c 8–12, d 12–16', [13], [14]],
    ],
  ],
])(
  'who takes back a cut, with somebody else’s %s in between, has chapters and volumes at their pictures',
  async (_, theirs, [between, back]) => {
    const { ada, ben } = await film()
    ben.editor.dispatch(remove('b'))
    await agree(ada, ben)
    ada.editor.dispatch(theirs)
    await agree(ada, ben)
    await vi.waitFor(() => expect(placesOf(ben)).toEqual(between), { timeout: 60_000 })
    ben.editor.undo()
    await wait(60)
    await agree(ada, ben)
    expect([ada, ben].map(placesOf)).toEqual([back, back])
  },
)

test.each<[string, EditorAction, EditorAction, ReturnType<typeof placesOf>]>([
  ['cut', remove('b'), remove('a'), ['c 0–4, d 4–8', [5], [4, 6]]],
  ['point', draw(9), remove('a'), ['b 0–4, c 4–8, d 8–12', [9], [5, 8, 10]]],
  ['cut beside a new point', remove('a'), draw(9), ['b 0–4, c 4–8, d 8–12', [9], [5, 8, 10]]],
  [
    'still',
    { type: 'FREEZE_FRAME', payload: { clipId: 'd', freezeTime: 12.5, duration: 2 } },
    { type: 'RIPPLE_TRIM_CLIP', payload: { clipId: 'c', newDuration: 3, newInPoint: 0, newOutPoint: 3 } },
    ['a 0–4, b 4–8, c 8–11, d_a 11–11.5, d_freeze 11.5–13.5, d_b 13.5–17', [14], [11, 11, 11.5, 13.5, 15]],
  ],
])(
  'a %s that was made offline takes chapters and volumes along from where others have them by then',
  async (_, own, theirs, wanted) => {
    const { ada, ben } = await film()
    await leaveNetwork(ben)
    ben.editor.dispatch(own)
    await wait(60)
    ada.editor.dispatch(theirs)
    await wait(60)
    vi.stubGlobal('WebSocket', Socket)
    await vi.waitFor(() => expect(placesOf(ada)).toEqual(wanted), { timeout: 60_000 })
    await agree(ada, ben)
  },
)

async function filmWithNoises() {
  const { ada, ben } = await film()
  const noise = (sfxForClipId: string, start: number) =>
    clip(`to ${sfxForClipId}`, start, 0.5, { type: 'audio', sfxForClipId, sfxId: 'boom' })
  const noises = track('sfx', [noise('c', 7.8), noise('d', 11.8)], { type: 'audio', syncLock: true })
  ada.editor.dispatch({ type: 'ADD_TRACK', payload: { track: noises } })
  await agree(ada, ben)
  return { ada, ben }
}

test.each<[string, EditorAction, string]>([
  [
    'drag a picture to its end',
    { type: 'MOVE_CLIP', payload: { clipId: 'c', newStart: 16 } },
    'to d 5.8–6.3, to c 9.8–10.3',
  ],
  [
    'lay a noise earlier',
    { type: 'MOVE_CLIP', payload: { clipId: 'to d', newStart: 11.5 } },
    'to c 5.8–6.3, to d 9.5–10',
  ],
])(
  'who shortens a film on the train while others %s hears each noise at its picture',
  async (_, theirs, noises) => {
    const { ada, ben } = await filmWithNoises()
    await leaveNetwork(ben)
    ben.editor.dispatch({ type: 'TRIM_CLIP', payload: { clipId: 'b', newDuration: 2 } })
    ada.editor.dispatch(theirs)
    await wait(60)
    vi.stubGlobal('WebSocket', Socket)
    await vi.waitFor(() => expect(layout(ada.editor.getState(), 'sfx')).toBe(noises), { timeout: 10_000 })
    await agree(ada, ben)
  },
)

test.each<[string, EditorAction]>([
  ['deleted', remove('c')],
  ['nested', { type: 'PRECOMPOSE_CLIPS', payload: { clipIds: ['b', 'c'], name: 'Szene' } }],
  ['parted from its noise', { type: 'MOVE_CLIP', payload: { clipId: 'to d', newStart: 11.2 } }],
])(
  'a picture that was %s comes back with its noise, with somebody else’s cut in between',
  async (_, edit) => {
    const { ada, ben } = await filmWithNoises()
    ben.editor.dispatch(edit)
    await agree(ada, ben)
    ada.editor.dispatch(remove('a'))
    await agree(ada, ben)
    ben.editor.undo()
    await wait(60)
    await agree(ada, ben)
    expect(layout(ada.editor.getState(), 'sfx')).toBe('to c 3.8–4.3, to d 7.8–8.3')
  },
)

test.each<[string, EditorAction]>([
  ['deleted', remove('c')],
  ['dragged', { type: 'MOVE_CLIP', payload: { clipId: 'c', newStart: 0, beforeClipId: 'a' } }],
])(
  'a picture that was %s comes back under its words, with somebody else’s cut in between',
  async (_, edit) => {
    const { ada, ben } = await film(true)
    const words = [
      clip('name', 9, 1, { type: 'text' }),
      clip('said', 10.5, 1, { type: 'text', isCaption: true }),
      clip('last', 13, 1, { type: 'text' }),
    ]
    const names = track('names', words, { type: 'text', syncLock: true })
    ada.editor.dispatch({ type: 'ADD_TRACK', payload: { track: names, position: 0 } })
    ada.editor.dispatch({ type: 'ADD_MARKER', payload: { id: 'of c', time: 9, label: 'C', isChapter: true } })
    await agree(ada, ben)
    ben.editor.dispatch(edit)
    await agree(ada, ben)
    ada.editor.dispatch(remove('a'))
    await agree(ada, ben)
    const shown = ({ editor }: Person) => {
      const state = editor.getState()
      return [layout(state, 'v'), layout(state, 'names'), state.markers.map(({ time }) => time).toSorted()]
    }
    await vi.waitFor(() => expect(shown(ben)[0]).not.toContain('a '), { timeout: 60_000 })
    ben.editor.undo()
    await wait(60)
    await agree(ada, ben)
    const back = ['b 0–4, c 4–8, d 8–12', 'name 5–6, said 6.5–7.5, last 9–10', [5, 9]]
    expect([ada, ben].map(shown)).toEqual([back, back])
  },
)

test.each([
  ['another one', 'f', [caption('of f', 21, 1)]],
  ['one that says the same', 'e', []],
])(
  'a caption comes back with its picture, also where others have cut away %s since',
  async (_, mediaId, more) => {
    const { ada, ben } = await film()
    const said = track('said', [caption('of e', 17, 1), ...more], { type: 'text', syncLock: true })
    ada.editor.apply([
      ...[take('e', 16, 4), { ...take('f', 20, 4), mediaId }].map(
        (one): EditorAction => ({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'v', clip: one } }),
      ),
      { type: 'ADD_TRACK', payload: { track: said, position: 0 } },
    ])
    for (const edit of [
      () => ada.editor.dispatch(remove('e')),
      () => ben.editor.dispatch(remove('f')),
      () => ada.editor.undo(),
    ]) {
      await wait(60)
      await agree(ada, ben)
      edit()
    }
    await wait(60)
    await agree(ada, ben)
    expect([warnings, layout(ben.editor.getState(), 'said')]).toEqual([[], 'of e 17–18'])
  },
)

test('a title that went with the end of its picture stays away where others have deleted the rest', async () => {
  const { ada, ben } = await film()
  const names = track('names', [clip('name', 11, 1, { type: 'text' })], { type: 'text', syncLock: true })
  ada.editor.dispatch({ type: 'ADD_TRACK', payload: { track: names, position: 0 } })
  await agree(ada, ben)
  const shorter = { clipId: 'c', newDuration: 2, newInPoint: 0, newOutPoint: 2 }
  ada.editor.dispatch({ type: 'RIPPLE_TRIM_CLIP', payload: shorter })
  await wait(60)
  await agree(ada, ben)
  ben.editor.dispatch(remove('c'))
  await wait(60)
  await agree(ada, ben)
  ada.editor.undo()
  await wait(60)
  await agree(ada, ben)
  for (const { editor } of [ada, ben]) expect(layout(editor.getState(), 'names')).toBe('')
})

test('what others drag to the front has its words there, also after an own cut was taken back', async () => {
  const { ada, ben } = await film()
  const names = track('names', [clip('last', 13, 1, { type: 'text' })], { type: 'text', syncLock: true })
  ada.editor.dispatch({ type: 'ADD_TRACK', payload: { track: names, position: 0 } })
  await agree(ada, ben)
  ben.editor.dispatch(remove('b'))
  await agree(ada, ben)
  ada.editor.dispatch({ type: 'MOVE_CLIP', payload: { clipId: 'd', newStart: 0, beforeClipId: 'a' } })
  await agree(ada, ben)
  await vi.waitFor(() => expect(layout(ben.editor.getState(), 'v')).toContain('d 0–4'), { timeout: 60_000 })
  ben.editor.undo()
  await wait(60)
  await agree(ada, ben)
  for (const { editor } of [ada, ben])
    expect(['v', 'names'].map((id) => layout(editor.getState(), id))).toEqual([
      'd 0–4, a 4–8, b 8–12, c 12–16',
      'last 1–2',
    ])
})

test('who takes back a drag leaves what somebody else has dragged in front of the same picture', async () => {
  const { ada, ben } = await film()
  const toFront = (clipId: string): EditorAction => ({
    type: 'MOVE_CLIP',
    payload: { clipId, newStart: 0, beforeClipId: 'a' },
  })
  const orders: string[] = []
  for (const edit of [
    () => ben.editor.dispatch(toFront('d')),
    () => ada.editor.dispatch(toFront('b')),
    () => ben.editor.undo(),
    () => ada.editor.undo(),
  ]) {
    edit()
    await wait(60)
    await agree(ada, ben)
    orders.push(layout(ada.editor.getState(), 'v').replace(/[^a-d]/g, ''))
  }
  expect(orders).toEqual(['dabc', 'dbac', 'bacd', 'abcd'])
})

test.each<[string, ('ada' | 'ben')[], EditorAction[]]>([
  [
    'what comes back',
    ['ben', 'ada'],
    [
      remove('d'),
      { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'c', speed: { mode: 'standard', rate: 2 } } },
    ],
  ],
  [
    'what was moved along',
    ['ada', 'ben'],
    [
      { type: 'MOVE_CLIP', payload: { clipId: 'd', newStart: 0, beforeClipId: 'a' } },
      { type: 'RIPPLE_TRIM_CLIP', payload: { clipId: 'a', newDuration: 3, newInPoint: 0, newOutPoint: 3 } },
    ],
  ],
  [
    'what left a hole that others have closed',
    ['ada', 'ben'],
    [
      { type: 'DELETE_CLIP', payload: { clipId: 'b' } },
      { type: 'EXTRACT_RANGE', payload: { inTime: 3.5, outTime: 13 } },
    ],
  ],
])(
  'pictures, words and chapters are where they were once two people have taken all back: %s',
  async (_, names, edits) => {
    const people = await film()
    const words = ['a', 'b', 'c', 'd'].map((id, i) => clip(`of ${id}`, i * 4 + 0.5, 2, { type: 'text' }))
    const titles = track('names', words, { type: 'text', syncLock: true })
    people.ada.editor.dispatch({ type: 'ADD_TRACK', payload: { track: titles, position: 0 } })
    const settled = async () => {
      await wait(60)
      await agree(people.ada, people.ben)
    }
    await settled()
    const shown = () => [layout(people.ada.editor.getState(), 'names'), ...placesOf(people.ada)]
    const before = shown()
    for (const [i, edit] of edits.entries()) {
      people[names[i]!].editor.dispatch(edit)
      await settled()
    }
    for (const name of names) {
      people[name].editor.undo()
      await settled()
    }
    expect(shown()).toEqual(before)
  },
)

const SHORTER: EditorAction = {
  type: 'RIPPLE_TRIM_CLIP',
  payload: { clipId: 'b', newDuration: 3.5, newInPoint: 0.5, newOutPoint: 4 },
}

test.each<['ada' | 'ben', string, EditorAction, string, number]>([
  ['ada', 'takes out a picture', remove('a'), 'b 0–4, c 4–8, d 8–12', 4],
  ['ben', 'takes out a picture', remove('a'), 'b 0–4, c 4–8, d 8–12', 4],
  ['ada', 'cuts off its beginning', SHORTER, 'a 0–4, b 4–7.5, c 7.5–11.5, d 11.5–15.5', 0.5],
  ['ben', 'cuts off its beginning', SHORTER, 'a 0–4, b 4–7.5, c 7.5–11.5, d 11.5–15.5', 0.5],
])(
  'what is laid or moved somewhere while somebody else shortens the film stays over its picture: %s %s',
  async (name, _, edit, film_, by) => {
    const people = await film()
    const { [name]: cutter, [name === 'ada' ? 'ben' : 'ada']: other } = people
    cutter.editor.dispatch(edit)
    const inserts = track('inserts', [clip('Seine', 5, 2)], { name: 'Inserts' })
    other.editor.apply([
      { type: 'ADD_TRACK', payload: { track: inserts, position: 0 } },
      { type: 'ADD_MARKER', payload: { id: 'new', time: 9, label: 'Paris', isChapter: true } },
      { type: 'UPDATE_MARKER', payload: { markerId: 'k', updates: { time: 10 } } },
    ])
    const wanted = [film_, `Seine ${5 - by}–${7 - by}`, [9 - by, 10 - by]]
    const shown = ({ editor }: Person) => {
      const state = editor.getState()
      return [layout(state, 'v'), layout(state, 'inserts'), state.markers.map(({ time }) => time).toSorted()]
    }
    await vi.waitFor(() => expect([people.ada, people.ben].map(shown)).toEqual([wanted, wanted]), {
      timeout: 60_000,
    })
  },
)

test('a chapter stays with its picture where one lays another before it that somebody else makes longer', async () => {
  const { ada, ben } = await film()
  ada.editor.dispatch({ type: 'UPDATE_MARKER', payload: { markerId: 'k', updates: { time: 9 } } })
  await agree(ada, ben)
  const longer = { clipId: 'd', newDuration: 5, newInPoint: 0, newOutPoint: 5 }
  ada.editor.dispatch({ type: 'MOVE_CLIP', payload: { clipId: 'd', newStart: 8, beforeClipId: 'c' } })
  ben.editor.dispatch({ type: 'RIPPLE_TRIM_CLIP', payload: longer })
  const shown = (person: Person) => placesOf(person).slice(0, 2)
  const wanted = ['a 0–4, b 4–8, d 8–13, c 13–17', [14]]
  await vi.waitFor(() => expect([ada, ben].map(shown)).toEqual([wanted, wanted]), { timeout: 60_000 })
})

test.each<[string, EditorAction]>([
  [
    'picture',
    {
      type: 'ADD_TRANSITION',
      payload: { clipAId: 'b', clipBId: 'c', transition: { type: 'crossfade', duration: 1 } },
    },
  ],
  [
    'sound',
    {
      type: 'ADD_AUDIO_CROSSFADE',
      payload: { clipId1: 'b', clipId2: 'c', duration: 1, type: 'constantPower' },
    },
  ],
])(
  'a %s that was made to fade into the next offline fades no more where others have moved that',
  async (_, fade) => {
    const { ada, ben } = await film()
    await leaveNetwork(ben)
    ben.editor.dispatch(fade)
    await wait(60)
    ada.editor.dispatch({ type: 'MOVE_CLIP', payload: { clipId: 'c', newStart: 0, beforeClipId: 'a' } })
    await wait(60)
    vi.stubGlobal('WebSocket', Socket)
    const fading = ({ editor }: Person) =>
      editor
        .getState()
        .tracks[0]!.clips.filter((one) =>
          [one.transitionIn, one.transitionOut, one.crossfadeIn, one.crossfadeOut].some(Boolean),
        )
        .map(({ id }) => id)
    expect(fading(ben)).toEqual(['b', 'c'])
    await vi.waitFor(() => expect(layout(ben.editor.getState(), 'v')).toMatch(/^c 0–4/), { timeout: 60_000 })
    await agree(ada, ben)
    expect([ada, ben].map(fading)).toEqual([[], []])
  },
)
