/*
 * Checks where copies of clips land, and what comes along with them, when they are duplicated,
 * pasted or taken over from another composition. Each test builds a small project with the helpers
 * from `../testing`, sends actions to it through `createEditorHistory` or `run`, and compares
 * times, tracks, markers or settings with literal values. Most of the seconds are worked out from
 * `film()`, whose pictures lie at 0, 4, 8 and 12. Order counts throughout: clips are chosen before
 * they are copied, and a `before` state has to be taken right before the edit under test, since
 * `copiesOf` counts as a copy whatever id is new since then. Where compositions are switched,
 * `tracks` is read as that of the active one.
 */
import { expect, test } from 'vitest'
import {
  type EditorState,
  findClip,
  inTimeOrder,
  isMainTrack,
  sourceRange,
  type TimelineClip,
} from '@/common/project'
import { createEditorHistory } from '../history/history'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { clip, layout, project, round, run, track } from '../testing'

/** Four pictures of 4 s with the sound of each below, and a title over B and C. */
function film({ head = 0, tail = 0 } = {}) {
  const names = ['A', 'B', 'C', 'D']
  // The sound of B can reach past its picture on either side, while the other three match theirs.
  // With `head = 1`, B1 lies at 3–8 and plays 19–24 of its source, so second 20 of the source
  // still falls on the picture's start at 4.
  const sound = (id: string, i: number) => {
    const [early, late] = id === 'B' ? [head, tail] : [0, 0]
    const [from, to] = [20 - early, 24 + late]
    const source = { inPoint: from, sourceIn: from, outPoint: to, sourceOut: to }
    return clip(`${id}1`, i * 4 - early, 4 + early + late, { type: 'audio', ...source })
  }
  // The title T lies at 5–11, so it begins 1 s into B and ends 1 s before C does. Each sound has a
  // track of its own, which lets B1 overlap its neighbours when it is longer.
  const tracks = [
    track('v2', [clip('T', 5, 6, { type: 'text' })], { type: 'text' }),
    track(
      't1',
      names.map((id, i) => clip(id, i * 4, 4)),
    ),
    ...names.map((id, i) => track(`a${id}`, [sound(id, i)], { type: 'audio' })),
  ]
  // The pairs are what ties a sound to its picture; the tests that choose B alone rely on them to
  // bring B1 along.
  return project(tracks, { linkedPairs: names.map((id) => linkPair(id, `${id}1`)) })
}

/** Where the copies lie, named by their originals' kind: "picture 8–12". */
function copiesOf(before: EditorState, after: EditorState) {
  // Ids decide what is a copy, not positions, so an original that was moved is left out. An
  // original that was given a new id would be counted as well.
  const known = new Set(before.tracks.flatMap(({ clips }) => clips.map(({ id }) => id)))
  // The sort is by text, not by time: "audio 12–16" comes before "audio 8–12". Expected lists have
  // to be written in that order.
  return after.tracks
    .flatMap((lane) => lane.clips.filter(({ id }) => !known.has(id)))
    .map(({ type, start, duration }) => `${type} ${round(start)}–${round(start + duration)}`)
    .sort()
}

/**
 * Works where the main track has the id `t1`, as in `film()`. `toSorted` gives a new array, so the
 * state held by the history is not reordered.
 */
const mainOf = (state: EditorState) =>
  state.tracks
    .find(({ id }) => id === 't1')!
    .clips.toSorted((a, b) => a.start - b.start)
    .map(({ start, duration }) => [start, start + duration])

// Copies start at the end of the last chosen picture. B ends at 8, so its copy lies at 8–12; a
// sound with a tail keeps it (8–13), one with a head loses it and begins at 8, and the title keeps
// its 1 s offset and begins at 9. A and C are copied to 12 and 16, without the 4 s that lay
// between them.
test.each([
  ['whose sound runs on', { tail: 1 }, ['B', 'B1'], ['audio 8–13', 'video 8–12']],
  ['whose sound begins earlier', { head: 1 }, ['B', 'B1'], ['audio 8–12', 'video 8–12']],
  ['with a title that runs on', {}, ['B', 'B1', 'T'], ['audio 8–12', 'text 9–15', 'video 8–12']],
  [
    'and another one with one between them',
    {},
    ['A', 'A1', 'C', 'C1'],
    ['audio 12–16', 'audio 16–20', 'video 12–16', 'video 16–20'],
  ],
])('a duplicated picture %s leaves no hole', (_, cut, selectedClipIds, expected) => {
  const history = createEditorHistory({ ...film(cut), selectedClipIds })
  const before = history.getState()
  history.dispatch({ type: 'DUPLICATE_CLIP' })
  expect(copiesOf(before, history.getState())).toEqual(expected)
  const main = mainOf(history.getState())
  // Each picture after the first has to begin exactly where the one before it ends, which rules
  // out holes and overlaps alike, also between the copies and the pictures that were pushed on.
  expect(main.slice(1).map(([start]) => start)).toEqual(main.slice(0, -1).map(([, end]) => end))
})

const AT_END: EditorAction = { type: 'PASTE_CLIPS', payload: { pasteTime: 12 } }

// The voice of B lies at 5–7.5 under a picture at 4–8. Moved by 4 s it would begin at 9, but the
// copy is drawn forward to 8 and still ends at 11.5, where the next voice takes over. Pasted at
// the end it has no such neighbour and fills the whole picture, 12–16. In the last case the hole
// is closed too, so C's voice comes to 4–8 and B's to 8–12.
test.each<[string, EditorAction[], string]>([
  ['duplicated', [{ type: 'DUPLICATE_CLIP' }], '0–5, 5–8, 8–11.5, 11.5–16'],
  ['copied to the end', [{ type: 'COPY_CLIPS' }, AT_END], '0–5, 5–7.5, 7.5–12, 12–16'],
  [
    'cut out and pasted at the end',
    [{ type: 'COPY_CLIPS' }, { type: 'DELETE_SELECTED_CLIPS', payload: { forceRipple: false } }, AT_END],
    '0–4, 4–8, 8–12',
  ],
])('a voice that began behind its cut begins with its picture when %s', (_, edits, expected) => {
  // Every piece comes from the same medium, 20 s further in than its place on the timeline.
  // Neighbouring pieces therefore go on from each other in the source, and there is material on
  // both sides of each cut to lengthen a voice with.
  const piece = (id: string, start: number, end: number, more: Partial<TimelineClip>) =>
    clip(id, start, end - start, { mediaId: 'talk', ...sourceRange(20 + start, 20 + end), ...more })
  const pictures = ['A', 'B', 'C'].map((id, i) => piece(id, i * 4, i * 4 + 4, { audio: { muted: true } }))
  // Each voice ends where the next one begins, the last at 12, which gives 0–5, 5–7.5 and 7.5–12:
  // cuts in the sound that lie beside the picture cuts at 4 and 8.
  const voices = [0, 5, 7.5].map((start, i, all) =>
    piece(`v${i}`, start, all[i + 1] ?? 12, { type: 'audio' }),
  )
  const before = project([track('t1', pictures), track('voices', voices, { type: 'audio' })], {
    media: [{ id: 'talk', name: 'talk', type: 'video', duration: 60 }],
    linkedPairs: pictures.map(({ id }, i) => linkPair(id, `v${i}`)),
    selectedClipIds: ['B', 'v1'],
  })
  const history = createEditorHistory(before)
  for (const edit of edits) history.dispatch(edit)
  const heard = inTimeOrder(history.getState().tracks.find(({ id }) => id === 'voices')!.clips)
  expect(heard.map(({ start, duration }) => `${round(start)}–${round(start + duration)}`).join(', ')).toBe(
    expected,
  )
})

// Splitting A names its first half `A_a`, and doing the same split again after the undo gives that
// name anew. If the pasted clip had kept the id it was copied with, two clips would now share it;
// the set would then hold fewer than the 3 ids that are counted. The test also needs the clipboard
// to outlive the undo.
test('a copied piece is a clip of its own once the cut that made it was taken back', () => {
  const history = createEditorHistory(project([track('v2', [clip('A', 0, 4)])]))
  const cut: EditorAction = { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 2 } }
  history.dispatch(cut)
  history.dispatch({ type: 'SELECT_CLIP', payload: 'A_a' })
  history.dispatch({ type: 'COPY_CLIPS' })
  history.undo()
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 8 } })
  history.dispatch(cut)
  const ids = history.getState().tracks.flatMap(({ clips }) => clips.map(({ id }) => id))
  expect([ids.length, new Set(ids).size]).toEqual([3, 3])
})

test.each<[string, EditorAction[]]>([
  ['pasted', [{ type: 'COPY_CLIPS' }, { type: 'PASTE_CLIPS', payload: { pasteTime: 8 } }]],
  ['duplicated', [{ type: 'DUPLICATE_CLIP' }]],
])('%s copies can be moved together, whichever of their originals is locked', (_, actions) => {
  // Only A is locked. Its copy has to come out unlocked, or the two copies could not be moved as
  // one; the original stays locked, and both copies find room on the tracks of their originals.
  const lanes = [track('v2', [clip('A', 0, 4, { locked: true })]), track('v3', [clip('B', 0, 4)])]
  const { tracks } = run(project(lanes, { selectedClipIds: ['A', 'B'] }), ...actions)
  expect(tracks.map(({ clips }) => clips.map(({ locked = false }) => locked))).toEqual([
    [true, false],
    [false, false],
  ])
})

test('copies of two pictures with a hole between them lie side by side', () => {
  const history = createEditorHistory(film())
  // Leaves a hole at 4–8, because C is expected to be still at 8 afterwards.
  history.dispatch({ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'B1'] } })
  history.dispatch({ type: 'DUPLICATE_CLIP', payload: { clipIds: ['A', 'C'] } })
  // The hole between the originals stays, but it is not copied: the copies of A and C lie at 12
  // and 16, and D moves on from 12 to 20.
  expect(mainOf(history.getState()).map(([start]) => start)).toEqual([0, 8, 12, 16, 20])
})

// B1 begins 1 s before B. Pasted at 16, it may begin at 15 and plays from 19 in its source. Pasted
// at 0, that second would lie before the start of the timeline, so it is cut off: the sound begins
// at 0 and plays from 20, still in step with its picture.
test.each([
  [16, ['audio 15–20', 'video 16–20']],
  [0, ['audio 0–4', 'video 0–4']],
])('a pasted picture begins at %d s, and its earlier sound in step with it', (pasteTime, expected) => {
  const start = film({ head: 1 })
  const empty = pasteTime ? start : { ...start, selectedClipIds: [] }
  const history = createEditorHistory({ ...empty, selectedClipIds: ['B', 'B1'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  // The start has to be free for the paste at 0, so A goes as well as B. This comes after the
  // copy, since B would otherwise be gone before it reached the clipboard.
  if (!pasteTime)
    history.dispatch({ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['A', 'A1', 'B', 'B1'] } })
  const before = history.getState()
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime } })
  expect(copiesOf(before, history.getState())).toEqual(expected)
  const sound = history.getState().tracks.flatMap(({ clips }) => clips.filter((one) => one.type === 'audio'))
  // The copy is found by an id that `before` doesn't know. Its in-point tells a sound that was
  // trimmed from one that was merely pushed later, which would have the same start but play the
  // wrong second.
  const copy = sound.find(({ id }) => !findClip(before.tracks, id))!
  expect(copy.inPoint).toBe(pasteTime ? 19 : 20)
})

// The second case turns the main track into one with another id that carries the multicam output,
// so the target track can't be found by an equal id or by that flag.
test.each([
  ['a film', {}],
  ['several cameras', { id: 'cut', isMulticamOutput: true }],
])('a picture of %s begins where it is pasted in another composition, on its main track', (_, leads) => {
  const state = film({ head: 1 })
  const tracks = state.tracks.map((one) => (isMainTrack(one) ? { ...one, ...leads } : one))
  const history = createEditorHistory({ ...state, tracks, selectedClipIds: ['B', 'B1'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'other', name: 'Andere' } })
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'other' } })
  // Taken after the switch, so it holds the tracks of the new composition, and the clips of the
  // first one are not among the known ids.
  const before = history.getState()
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 2 } })
  const after = history.getState()
  // The paste time belongs to the picture: it begins at 2 although the composition is empty before
  // that, and the sound keeps its lead of 1 s and begins at 1.
  expect(copiesOf(before, after)).toEqual(['audio 1–6', 'video 2–6'])
  expect(after.tracks.find(isMainTrack)!.clips).toHaveLength(1)
})

test.each([
  ['behind an opening', [clip('Vorspann', 0, 4)]],
  ['first', []],
])(
  'what was cut of cameras beside a recorder stays mute where it is pasted %s, and nothing else is',
  (_, there) => {
    // Here the mute sits on the track, not on the clip. The clip leaves that track when it is
    // pasted, so the mute has to go over to the clip itself to be kept.
    const cut = track('cut', [clip('Schnitt', 0, 8)], { isMulticamOutput: true, muted: true })
    const state = project([track('t1', there)])
    // Within this test `film` is the project's own composition and hides the helper of that name.
    // It is needed as the place to return to for the paste.
    const [film] = state.compositions
    const start = { ...state, compositions: [film!, { ...film!, id: 'cameras', tracks: [cut] }] }
    const open = (compositionId: string) =>
      ({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } }) as const
    const after = run(
      start,
      open('cameras'),
      { type: 'SELECT_CLIP', payload: 'Schnitt' },
      { type: 'COPY_CLIPS' },
      open(film!.id),
      { type: 'PASTE_CLIPS', payload: { pasteTime: 4 } },
    )
    const [main] = after.tracks
    const mute = main!.clips.filter(({ audio }) => audio?.muted)
    // The target track must not become mute, not even when it was empty before the paste, or
    // everything added to it later would be silent. The opening clip has to stay audible as well,
    // so just one title may be in the list.
    expect([main!.muted === true, mute.map(({ title }) => title)]).toEqual([false, ['Schnitt']])
  },
)

test('a second version of the cut sounds like the first one', () => {
  const [pictures, music] = [[clip('A', 0, 8)], [clip('song', 0, 4, { type: 'audio' })]]
  const points = { volume: [{ time: 1, value: 20 }] }
  const voice = [clip('off', 4, 4, { type: 'audio' })]
  const state = project(
    [
      track('t1', pictures, { gauge: 80 }),
      track('Musik', music, { type: 'audio', automationKeyframes: points }),
      track('Sprecher', voice, { type: 'audio', muted: true }),
    ],
    { trackControls: { Musik: { volume: 30 } } },
  )
  // All three tracks give a clip to the selection, so the settings of each of them have something
  // to travel with.
  const history = createEditorHistory({ ...state, selectedClipIds: ['A', 'song', 'off'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'other', name: 'Fassung 2' } })
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'other' } })
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 0 } })
  const { tracks, trackControls } = history.getState()
  // The new tracks are looked up by name, as their ids need not be those of the originals. Tracks
  // without clips are passed over, in case an empty one has the same name.
  const [main, song, spoken] = ['Main Track', 'Musik', 'Sprecher'].map(
    (name) => tracks.find((one) => one.name === name && one.clips.length > 0)!,
  )
  // Volume is kept apart from the track, in `trackControls` under the track's id, so it has to be
  // entered anew under the id of the new track. Here the mute of a whole track does come along,
  // unlike that of a multicam output.
  expect([main!.gauge, trackControls[song!.id]?.volume, spoken!.muted]).toEqual([80, 30, true])
  expect(song!.automationKeyframes).toEqual(points)
})

// The same rule as for pasting, by another action: at 6 the sound begins at 5 and plays from 19,
// while at 0 its early second is cut off and it plays from 20. The action names B alone, so the
// sound comes over through its link.
test.each([
  [0, ['audio 0–4', 'video 0–4'], 20],
  [6, ['audio 5–10', 'video 6–10'], 19],
])(
  'from the second timeline to %d s, a picture and its earlier sound stay in step',
  (targetTime, expected, from) => {
    const history = createEditorHistory(film({ head: 1 }))
    history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'other', name: 'Andere' } })
    history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'other' } })
    const before = history.getState()
    const source = { sourceCompId: 'comp-main', sourceClipId: 'B', targetTrackId: 'other-t1' }
    history.dispatch({ type: 'PANCAKE_INSERT_CLIP', payload: { ...source, targetTime } })
    const after = history.getState()
    expect(copiesOf(before, after)).toEqual(expected)
    const sound = after.tracks.flatMap(({ clips }) => clips).find(({ type }) => type === 'audio')!
    expect(sound.inPoint).toBe(from)
  },
)

// P lies at 0–3 and Q at 3–12. Two pictures of 4 s come in at 3, so inserting pushes the whole of
// Q to 11–20, while overwriting leaves just its last second, 11–12.
test.each([
  ['PANCAKE_INSERT_CLIP', 'video 11–20'],
  ['PANCAKE_OVERWRITE_CLIP', 'video 11–12'],
] as const)('all that is chosen in the second timeline comes over by %s', (type, behind) => {
  const history = createEditorHistory(film())
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'other', name: 'Andere' } })
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'other' } })
  for (const one of [clip('P', 0, 3), clip('Q', 3, 9)])
    history.dispatch({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'other-t1', clip: one } })
  // The chosen clips belong to the first composition although the other one is active. The action
  // names C as its source, yet A and T have to come too.
  history.dispatch({ type: 'SELECT_CLIPS', payload: ['A', 'C', 'T'] })
  const before = history.getState()
  const source = { sourceCompId: 'comp-main', sourceClipId: 'C', targetTrackId: 'other-t1' }
  history.dispatch({ type, payload: { ...source, targetTime: 3 } })
  // C closes up to A and lies at 7 rather than 11, but the title keeps its 5 s distance from A and
  // lies at 8. The sounds of both pictures come along without being chosen.
  const copies = ['audio 3–7', 'audio 7–11', 'text 8–14', 'video 0–3', behind, 'video 3–7', 'video 7–11']
  // An empty track list makes every clip count as new, so P and what is left of Q show up beside
  // the copies.
  expect(copiesOf({ ...before, tracks: [] }, history.getState())).toEqual(copies)
})

test('a name that is pasted with its bar where both are taken stands before that, not behind it', () => {
  const [name, bar] = [clip('name', 0, 4, { type: 'text' }), clip('bar', 0, 4, { type: 'shape' })]
  const state = project([track('names', [name]), track('bars', [bar]), track('t1', [clip('film', 0, 20)])])
  const chosen: EditorAction = { type: 'SELECT_CLIPS', payload: ['name', 'bar'] }
  const { tracks } = run(
    state,
    chosen,
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 1 } },
  )
  // Both tracks are taken from 0 to 4, so a paste at 1 needs two new ones. Earlier tracks lie in
  // front; the copies must go in as a pair with the text before the shape, because a name behind
  // its bar would be covered.
  expect(tracks.map(({ clips }) => clips[0]!.type)).toEqual(['text', 'shape', 'text', 'shape', 'video'])
})

test('passages that are gathered in another composition share the tracks that the first one brought', () => {
  const voices = ['a', 'b'].map((id, i) => clip(id, i * 4, 4, { type: 'audio' }))
  const start = project([
    track('t1', [clip('A', 0, 4), clip('B', 4, 4)]),
    track('Ton', voices, { type: 'audio' }),
  ])
  // The volume of 30 marks the voice track, so that the end of the test can tell whether its
  // setting was taken over with it.
  const history = createEditorHistory({ ...start, trackControls: { Ton: { volume: 30 } } })
  const open = (compositionId: string) =>
    history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'best', name: 'Höhepunkte' } })
  for (const [i, chosen] of [
    ['A', 'a'],
    ['B', 'b'],
  ].entries()) {
    // Each round has to go back to the first composition, since the clips to be chosen lie there.
    // The passages are then pasted at 0 and 4, end to end.
    open('comp-main')
    history.dispatch({ type: 'SELECT_CLIPS', payload: chosen })
    history.dispatch({ type: 'COPY_CLIPS' })
    open('best')
    history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: i * 4 } })
  }
  const { tracks, trackControls } = history.getState()
  const filled = tracks.filter(({ clips }) => clips.length > 0)
  // Two filled tracks with two clips each mean that the second passage opened no tracks of its
  // own. A track without an entry is read as 100, which keeps the picture track apart from the
  // voices at 30.
  expect(filled.map(({ id, clips }) => [clips.length, trackControls[id]?.volume ?? 100])).toEqual([
    [2, 100],
    [2, 30],
  ])
})

// Each cutaway begins 1 s into its picture. In the first case C closes the hole and lies at 4,
// which takes the river to 5, and B comes to 8, which takes the street to 9. In the second, B lies
// at 6 within its own gap and pushes C to 10, so both cutaways go 2 s later. The linked sounds
// must give the same times on their track.
test.each([
  ['behind the last one', 12, 'river 5–7, street 9–11', 'water 5–7, cars 9–11'],
  ['later in the gap that it left', 6, 'street 7–9, river 11–13', 'cars 7–9, water 11–13'],
])('a cutaway keeps its sound when the picture below is cut out and pasted %s', (_, pasteTime, ...lie) => {
  const sound = (id: string, start: number) => clip(id, start, 2, { type: 'audio' })
  const tracks = [
    track('above', [clip('street', 5, 2), clip('river', 9, 2)], { syncLock: true }),
    track('t1', [clip('A', 0, 4), clip('B', 4, 4), clip('C', 8, 4)]),
    track('beside', [sound('cars', 5), sound('water', 9)], { type: 'audio', syncLock: true }),
  ]
  const linkedPairs = [linkPair('street', 'cars'), linkPair('river', 'water')]
  const history = createEditorHistory(project(tracks, { linkedPairs, selectedClipIds: ['B'] }))
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'DELETE_SELECTED_CLIPS' })
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime } })
  expect(['above', 'beside'].map((id) => layout(history.getState(), id))).toEqual(lie)
})

// The street lies 3 s before B, so at a paste time of 0 it would begin at −3; it is set to 0 and
// keeps its 2 s. The river wasn't chosen but follows B and returns 1 s into it. The two would
// overlap from 1 to 2, which is why the result has a track for each.
test('a cutaway that comes back over its picture and one that is pasted with it don’t lie on each other', () => {
  const tracks = [
    track('cutaways', [clip('street', 1, 2), clip('river', 5, 2)], { syncLock: true }),
    track('t1', [clip('A', 0, 4), clip('B', 4, 4), clip('C', 8, 4)]),
  ]
  const history = createEditorHistory(project(tracks, { selectedClipIds: ['B', 'street'] }))
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'DELETE_SELECTED_CLIPS' })
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 0 } })
  const pasted = history.getState()
  expect(pasted.tracks.map(({ id }) => layout(pasted, id))).toEqual([
    'street 0–2',
    'river 1–3',
    'B 0–4, A 4–8, C 8–12',
  ])
})

test('what lay over a picture is seen where both are pasted in the middle of another one', () => {
  const cutaways = [clip('street', 1, 1), clip('river', 9, 1)]
  const tracks = [track('cutaways', cutaways), track('t1', [clip('A', 0, 4), clip('B', 4, 8)])]
  const after = run(
    project(tracks, { selectedClipIds: ['A', 'street'] }),
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 6 } },
  )
  // B runs from 4 to 12 and is neither split nor moved by a paste at 6. The copied picture lies on
  // a new track above the cutaways, and the copied street on another one above that, since the
  // picture would hide it from below.
  expect(after.tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[7], [6], [1, 9], [0, 4]])
})

test('a picture that is pasted in the middle of another one covers no name, whatever track a logo has', () => {
  const state = project(
    [
      track('logos', [clip('logo', 20, 4, { type: 'image', props: { scale: 20 } })]),
      track('names', [clip('name', 5, 2, { type: 'text' })], { type: 'text' }),
      track('t1', [clip('A', 0, 4), clip('B', 4, 4)]),
    ],
    { selectedClipIds: ['A'] },
  )
  const { tracks } = run(state, { type: 'COPY_CLIPS' }, { type: 'PASTE_CLIPS', payload: { pasteTime: 5 } })
  // The logo's track is free from 5 to 9, but it lies above the names, and a picture there would
  // hide the name at 5–7. So the picture gets a track of its own, and the logo's track keeps its
  // single clip.
  expect(tracks.map(({ clips }) => clips.map(({ start }) => start))).toEqual([[20], [5], [5], [0, 4]])
})

test('a composition is never laid into itself', () => {
  const history = createEditorHistory(film())
  const payload = { clipIds: ['B'], name: 'Innen', compositionId: 'inner' }
  history.dispatch({ type: 'PRECOMPOSE_CLIPS', payload })
  // The first id is the clip that now stands for the inner composition. T is chosen with it to
  // show that the paste leaves out the one clip and not the whole clipboard.
  history.dispatch({ type: 'SELECT_CLIPS', payload: [history.getState().selectedClipId!, 'T'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'OPEN_PRECOMP', payload: { compositionId: 'inner' } })
  const before = history.getState()
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 8 } })
  const sourceClipId = history.getState().clipboard!.find(({ type }) => type === 'precomp')!.id
  const source = { sourceCompId: 'comp-main', sourceClipId, targetTrackId: before.tracks[0]!.id }
  history.dispatch({ type: 'PANCAKE_OVERWRITE_CLIP', payload: { ...source, targetTime: 0 } })
  // `inner` would hold itself directly, and `comp-main` by a detour, as it already contains
  // `inner`. Both have to be refused, or resolving the nested compositions would never end.
  for (const compositionId of ['inner', 'comp-main'])
    history.dispatch({
      type: 'ADD_PRECOMP_CLIP',
      payload: { trackId: before.tracks[0]!.id, compositionId, start: 20 },
    })
  // One list covers all four attempts: the paste adds just the title, and the three actions after
  // it add nothing.
  expect(copiesOf(before, history.getState())).toEqual(['text 8–14'])
})

test('a clip that is chosen in the source above the timeline is copied from there', () => {
  const history = createEditorHistory(film())
  const payload = { clipIds: ['B'], name: 'Innen', compositionId: 'inner' }
  history.dispatch({ type: 'PRECOMPOSE_CLIPS', payload })
  const before = history.getState()
  history.dispatch({ type: 'SELECT_CLIPS', payload: ['B'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  // Choosing and copying a clip from the inner composition must leave the tracks and compositions
  // as they were; what changes is the selection and the clipboard.
  expect(history.getState()).toMatchObject({ tracks: before.tracks, compositions: before.compositions })
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 40 } })
  expect(copiesOf(before, history.getState())).toEqual(['video 40–44'])
})

const SWISH = { type: 'crossfade', duration: 1, sfx: { id: 'boom' } }
const PASTE: EditorAction = { type: 'PASTE_CLIPS', payload: { pasteTime: 16 } }
const CUT: EditorAction[] = [
  { type: 'COPY_CLIPS' },
  { type: 'DELETE_SELECTED_CLIPS', payload: { forceRipple: false } },
  PASTE,
]

// The copies are B and C, and the transition between them is the one that has both its sides
// copied. Those to A and D would point at clips that aren't beside the copies, so the outer sides
// become null.
test('copies keep the transitions among them, and none to who stayed', () => {
  const history = createEditorHistory(film())
  const transition = { type: 'crossfade', duration: 1 }
  for (const [clipAId, clipBId] of [
    ['A', 'B'],
    ['B', 'C'],
    ['C', 'D'],
  ])
    history.dispatch({ type: 'ADD_TRANSITION', payload: { clipAId, clipBId, transition } })
  history.dispatch({ type: 'SELECT_CLIPS', payload: ['B', 'C'] })
  history.dispatch({ type: 'COPY_CLIPS' })
  history.dispatch({ type: 'PASTE_CLIPS', payload: { pasteTime: 40 } })
  // Relies on the copies standing last in the track's array, which is their place in time as well:
  // 40 and 44, behind D.
  const [first, second] = history
    .getState()
    .tracks.find(({ id }) => id === 't1')!
    .clips.slice(-2)
  expect([first!.transitionIn, first!.transitionOut]).toEqual([null, transition])
  expect([second!.transitionIn, second!.transitionOut]).toEqual([transition, null])
})

// The noise begins 0.2 s before B and is tied to it by `sfxForClipId`; it is never chosen itself.
// Cut out and pasted at the end, B lies at 12 because the hole closes, so the noise lies at 11.8.
// In the last case B comes back without its transition, and the noise that belonged to it must not
// be left over.
test.each<[string, Partial<TimelineClip>, EditorAction[], string]>([
  ['cut out and pasted', {}, CUT, 'boom 11.8–12.3'],
  ['copied', {}, [{ type: 'COPY_CLIPS' }, PASTE], 'boom 3.8–4.3, boom 15.8–16.3'],
  ['duplicated', {}, [{ type: 'DUPLICATE_CLIP' }], 'boom 3.8–4.3, boom 7.8–8.3'],
  ['cut out and pasted without the transition that is heard', { transitionIn: SWISH }, CUT, ''],
])('the noise of a clip that is %s', (_, more, edits, expected) => {
  const noise = clip('boom', 3.8, 0.5, { type: 'audio', sfxForClipId: 'B', sfxId: 'boom', title: 'boom' })
  const pictures = ['A', 'B', 'C', 'D'].map((id, i) => clip(id, i * 4, 4, id === 'B' ? more : {}))
  // A transition is noted on both clips that it joins, so A needs the other half for the project
  // to be consistent.
  if (more.transitionIn) pictures[0]!.transitionOut = SWISH
  const state = project([track('t1', pictures), track('sfx', [noise], { type: 'audio', syncLock: true })])
  const after = run(state, { type: 'SELECT_CLIPS', payload: ['B'] }, ...edits)
  const noises = after.tracks.flatMap(({ clips }) => clips.filter(({ sfxId }) => sfxId))
  expect(
    noises.map(({ start, duration }) => `boom ${round(start)}–${round(start + duration)}`).join(', '),
  ).toBe(expected)
})

// After the ripple D lies at 8 and its noise at 7.8, just where B's noise has to go. D and its
// noise move on by 4 s through the paste, so the place becomes free and no third track may be
// opened.
test('the noise of a clip that is pasted between others stays on its track, beside theirs', () => {
  const noise = (at: number, sfxForClipId: string) =>
    clip(`to-${sfxForClipId}`, at, 0.5, { type: 'audio', sfxForClipId, sfxId: 'boom' })
  const pictures = ['A', 'B', 'C', 'D'].map((id, i) => clip(id, i * 4, 4))
  const noises = track('sfx', [noise(3.8, 'B'), noise(11.8, 'D')], { type: 'audio', syncLock: true })
  const after = run(
    project([track('t1', pictures), noises], { selectedClipIds: ['B'] }),
    { type: 'COPY_CLIPS' },
    { type: 'DELETE_SELECTED_CLIPS', payload: { forceRipple: true } },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 8 } },
  )
  expect(after.tracks).toHaveLength(2)
  expect(layout(after, 'sfx')).toBe('to-B 7.8–8.3, to-D 11.8–12.3')
})

// The copy of B's noise belongs at 7.8, where C's noise still lies. Room has to be judged by where
// things are after the shift: C's noise goes to 11.8 with its picture, and one track is enough.
test('the noise of a duplicated clip stays on its track, from which the next one moves on', () => {
  const noise = (at: number, sfxForClipId: string) =>
    clip(`to-${sfxForClipId}`, at, 0.5, { type: 'audio', sfxForClipId, sfxId: 'boom' })
  const pictures = ['A', 'B', 'C'].map((id, i) => clip(id, i * 4, 4))
  const noises = track('sfx', [noise(3.8, 'B'), noise(7.8, 'C')], { type: 'audio', syncLock: true })
  const state = project([track('t1', pictures), noises], { selectedClipIds: ['B'] })
  const after = run(state, { type: 'DUPLICATE_CLIP' })
  expect(
    after.tracks.map(({ clips }) => clips.map(({ start }) => round(start)).sort((a, b) => a - b)),
  ).toEqual([
    [0, 4, 8, 12],
    [3.8, 7.8, 11.8],
  ])
})

// X is copied to 9, the very place of Y, which moves on to 13 with C. Had the copy been placed by
// the old positions, it would have landed on a track of its own.
test.each<[string, EditorAction[]]>([
  ['pasted', [{ type: 'COPY_CLIPS' }, { type: 'PASTE_CLIPS', payload: { pasteTime: 8 } }]],
  ['duplicated', [{ type: 'DUPLICATE_CLIP' }]],
])(
  'a cutaway that is %s with its picture stays on its track, from which the next one moves on',
  (_, edits) => {
    const pictures = ['A', 'B', 'C'].map((id, i) => clip(id, i * 4, 4))
    const cutaways = track('v2', [clip('X', 5, 1), clip('Y', 9, 1.5)], { syncLock: true })
    const after = run(project([cutaways, track('t1', pictures)], { selectedClipIds: ['B', 'X'] }), ...edits)
    expect(after.tracks.map(({ clips }) => inTimeOrder(clips).map(({ start }) => start))).toEqual([
      [5, 9, 13],
      [0, 4, 8, 12],
    ])
  },
)

// The counterpart to the tests above: C stays where it is, so its long noise at 7.8–12.8 doesn't
// make way for the one at 11.8. The copy then needs a new track, and this is put in before the old
// one, whose clips stay untouched.
test('the noise of a pasted clip comes above one that is heard at the same time', () => {
  const noise = (start: number, duration: number, sfxForClipId: string) =>
    clip(`to-${sfxForClipId}`, start, duration, { type: 'audio', sfxForClipId, sfxId: 'boom' })
  const pictures = ['A', 'B', 'C', 'D'].map((id, i) => clip(id, i * 4, 4))
  const noises = track('sfx', [noise(3.8, 0.5, 'B'), noise(7.8, 5, 'C')], { type: 'audio', syncLock: true })
  const after = run(
    project([track('t1', pictures), noises], { selectedClipIds: ['B'] }),
    { type: 'COPY_CLIPS' },
    { type: 'PASTE_CLIPS', payload: { pasteTime: 12 } },
  )
  expect(after.tracks.map(({ clips }) => clips.length)).toEqual([5, 1, 2])
  expect(layout(after, 'sfx')).toBe('to-B 3.8–4.3, to-C 7.8–12.8')
})

test('a film that is copied into another composition has its chapters there, and none twice in its own', () => {
  const markers = [2, 8].map((time) => ({ id: `m${time}`, time, label: `Kapitel ${time}`, isChapter: true }))
  const copied = run(
    { ...film(), markers },
    { type: 'SELECT_CLIPS', payload: ['B', 'C', 'D'] },
    { type: 'COPY_CLIPS' },
  )
  const paste = { type: 'PASTE_CLIPS', payload: { pasteTime: 0 } } as const
  const second = run(
    copied,
    { type: 'CREATE_COMPOSITION', payload: { id: 'second', name: 'Kurz' } },
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'second' } },
    paste,
  )
  // The copied passage begins at 4, so the chapter at 8 comes to 4. The one at 2 lies before the
  // passage and stays behind.
  expect(second.markers.map(({ label, time }) => [label, time])).toEqual([['Kapitel 8', 4]])
  // Pasting the 12 s once more at 0 pushes the first chapter from 4 to 16 and brings a new one at
  // 4.
  expect(run(second, paste).markers.map(({ time }) => time)).toEqual([16, 4])
  // In its own composition the original chapter is still there, so the copy brings none.
  expect(run(copied, paste).markers).toHaveLength(2)
})

test('an act that is cut out and pasted elsewhere takes its chapter along, and the others go with theirs', () => {
  const markers = [0, 4, 8, 12].map((time, i) => ({ id: `m${i}`, time, label: 'ABCD'[i]!, isChapter: true }))
  const chapters = (...actions: EditorAction[]) =>
    run({ ...film(), markers }, ...actions)
      .markers.toSorted((a, b) => a.time - b.time)
      .map(({ label, time }) => `${label} ${time}`)
  const copy: EditorAction[] = [{ type: 'SELECT_CLIPS', payload: ['C', 'C1'] }, { type: 'COPY_CLIPS' }]
  const cut: EditorAction[] = [...copy, { type: 'DELETE_SELECTED_CLIPS' }]
  const paste = (pasteTime: number): EditorAction => ({ type: 'PASTE_CLIPS', payload: { pasteTime } })
  expect(chapters(...cut, paste(0))).toEqual(['C 0', 'A 4', 'B 8', 'D 12'])
  expect(chapters(...cut, paste(16))).toEqual(['A 0', 'B 4', 'D 8', 'C 12'])
  expect(chapters(...cut, paste(8))).toEqual(['A 0', 'B 4', 'C 8', 'D 12'])
  // The first paste gives the chapter back to C, and the second one is a mere copy without a
  // chapter: it pushes all four on by 4 s.
  expect(chapters(...cut, paste(0), paste(0))).toEqual(['C 4', 'A 8', 'B 12', 'D 16'])
  expect(chapters(...copy, paste(0))).toEqual(['A 4', 'B 8', 'C 12', 'D 16'])
  // Here the hole is closed by the deletion already, so the film is 12 s long and its end is at 12
  // instead of 16. The results have to be the same as with the open hole.
  const closed: EditorAction[] = [...copy, { type: 'DELETE_SELECTED_CLIPS', payload: { forceRipple: true } }]
  expect(chapters(...closed, paste(0))).toEqual(['C 0', 'A 4', 'B 8', 'D 12'])
  expect(chapters(...closed, paste(12))).toEqual(['A 0', 'B 4', 'D 8', 'C 12'])
  // A marker that is no chapter follows the same way: it lies 1 s into C, so it comes to 1 when C
  // is pasted at 0.
  const note = { id: 'n', time: 9, label: 'Ton prüfen' }
  for (const gone of [cut, closed])
    expect(run({ ...film(), markers: [note] }, ...gone, paste(0)).markers).toEqual([{ ...note, time: 1 }])
})

test('a voice that is pasted where its own track is taken goes beside the music, not among it', () => {
  const voices = ['A1', 'B1'].map((id, i) => clip(id, i * 4, 4, { type: 'audio' }))
  const tracks = [track('t1', []), track('a1', voices, { type: 'audio' })]
  const music = { ...track('m', [clip('M', 0, 3, { type: 'audio' })], { type: 'audio' }), name: 'Musik' }
  // Without a paste time the playhead decides. At 7 the voice track is still taken by B1 until 8,
  // while the music track is free from 3 on, which makes it the tempting but wrong place.
  const before = project([...tracks, music], { selectedClipIds: ['A1'], playheadPosition: 7 })
  const after = run(before, { type: 'COPY_CLIPS' }, { type: 'PASTE_CLIPS' })
  expect(copiesOf(before, after)).toEqual(['audio 7–11'])
  expect(after.tracks.find(({ id }) => id === 'm')!.clips).toHaveLength(1)
})

test('a voice that is heard behind its picture alone is so beside both of them', () => {
  // The voice at 3–5 begins only after its picture has ended at 2, so it never sounds together
  // with it.
  const film = project(
    [track('t1', [clip('P', 0, 2), clip('Q', 2, 6)]), track('a1', [clip('p', 3, 2, { type: 'audio' })])],
    { linkedPairs: [linkPair('P', 'p')] },
  )
  const twice = run(film, { type: 'DUPLICATE_CLIP', payload: { clipId: 'P' } })
  const voices = twice.tracks.flatMap(({ clips }) => clips.filter(({ type }) => type === 'audio'))
  // The copied picture begins 2 s later than the original, and the copied voice likewise, at 5. It
  // must not be drawn to the start of its picture, and the original voice must stay at 3.
  expect(voices.map(({ start, duration }) => [start, duration])).toEqual([
    [3, 2],
    [5, 2],
  ])
})
