import { expect, test } from 'vitest'
import { clipEnd, type EditorState } from '@/common/project'
import { interview } from './anyInterview/film'
import { createEditorHistory } from './history/history'
import { clipsInWords } from './lostAlong'
import { linkPair } from './ops/links'
import { actionWith, type EditorAction } from './reducer/table'
import { clip, layout, project, run, track } from './testing'

const film = (id: string, start: number, duration: number) => clip(id, start, duration, { mediaId: 'm' })

/** A film whose second picture is a scene of 6 s, which also lies over it, and begins it in part. */
function start(): EditorState {
  const state = project(
    [
      track(
        'names',
        [clip('Wort', 7.5, 1, { type: 'text', isCaption: true }), clip('Name', 9, 1, { type: 'text' })],
        { type: 'text', syncLock: true },
      ),
      track('v2', [film('Logo', 9, 1)]),
      track('t1', [film('A', 0, 4), film('B', 4, 3), film('C', 7, 3), film('D', 10, 4)]),
    ],
    { media: [{ id: 'm', name: 'm', type: 'video', duration: 60 }] },
  )
  const nested = run(state, {
    type: 'PRECOMPOSE_CLIPS',
    payload: { clipIds: ['B', 'C'], name: 'Szene', compositionId: 'scene' },
  })
  const payload = { trackId: 'v2', compositionId: 'scene', start: 0 }
  return run(nested, { type: 'ADD_PRECOMP_CLIP', payload })
}

const inScene = (...actions: EditorAction[]): EditorAction[] =>
  actions.map((action) => ({ type: 'IN_COMPOSITION', payload: { compositionId: 'scene', action } }))

const shorter: EditorAction = { type: 'DELETE_CLIP', payload: { clipId: 'C', forceRipple: true } }
const longer: EditorAction = { type: 'TRIM_CLIP', payload: { clipId: 'C', newDuration: 5 } }

const lengths = (state: EditorState, trackId: string) =>
  layout(state, trackId).replace(/precomp\S+/g, 'Szene')

test.each<[string, EditorAction, string, string]>([
  ['shorter', shorter, 'A 0–4, Szene 4–7, D 7–11', 'Szene 0–3, Logo 9–10'],
  ['longer', longer, 'A 0–4, Szene 4–12, D 12–16', 'Szene 0–8, Logo 9–10'],
  [
    'much longer',
    { ...longer, payload: { clipId: 'C', newDuration: 20 } } as EditorAction,
    'A 0–4, Szene 4–27, D 27–31',
    'Szene 0–9, Logo 9–10',
  ],
])('a scene that gets %s is shown to its end, by the way in and from outside', (_, edit, main, above) => {
  for (const isInside of [true, false]) {
    const history = createEditorHistory(start())
    const before = lengths(history.getState(), 't1')
    if (isInside) history.dispatch({ type: 'OPEN_PRECOMP', payload: { compositionId: 'scene' } })
    history.apply(isInside ? [edit] : inScene(edit))
    if (isInside) history.dispatch({ type: 'CLOSE_PRECOMP' })
    const state = history.getState()
    expect([lengths(state, 't1'), lengths(state, 'v2')]).toEqual([main, above])
    // Going into a scene and out of it are steps, too.
    for (let step = 0; step < (isInside ? 3 : 1); step++) history.undo()
    expect(lengths(history.getState(), 't1')).toBe(before)
  }
})

test.each<[string, EditorAction, string, string]>([
  ['is deleted', shorter, '', '1 Untertitel und „Name“'],
  [
    'follows one that is deleted',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } },
    'Wort 4.5–5.5, Name 6–7',
    '',
  ],
  [
    'follows one that gets longer',
    { type: 'RIPPLE_TRIM_CLIP', payload: { clipId: 'B', newDuration: 5, newInPoint: 0, newOutPoint: 5 } },
    'Wort 9.5–10.5, Name 11–12',
    '',
  ],
  [
    'leaves a gap',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: false } },
    'Wort 7.5–8.5, Name 9–10',
    '',
  ],
])('what lies over a picture of a scene that %s goes with it', (_, edit, names, lost) => {
  const told: string[] = []
  const history = createEditorHistory(start(), { onLostAlong: (clips) => told.push(clipsInWords(clips)) })
  history.apply(inScene(edit))
  expect([layout(history.getState(), 'names'), told.join()]).toEqual([names, lost])
})

test.each(['D', 'Ton'])(
  'a scene that gets shorter before what is locked (%s) leaves a gap that is seen, and fills it when it gets longer',
  (clipId) => {
    const sounds = track('a1', [clip('Ton', 10, 4, { type: 'audio' })])
    const state = start()
    const linked = { ...state, tracks: [...state.tracks, sounds], linkedPairs: [linkPair('D', 'Ton')] }
    const locked = { type: 'UPDATE_CLIP_PROPS', payload: { clipId, props: { locked: true } } } as const
    const history = createEditorHistory(run(linked, locked))
    const after = (edit: EditorAction) => {
      history.apply(inScene(edit))
      return lengths(history.getState(), 't1')
    }
    expect(after(shorter)).toBe('A 0–4, Szene 4–7, D 10–14')
    expect(after({ type: 'TRIM_CLIP', payload: { clipId: 'B', newDuration: 5 } })).toBe(
      'A 0–4, Szene 4–9, D 10–14',
    )
  },
)

test('what lies over a scene of several cameras goes with what was cut of them', () => {
  const state = start()
  const compositions = state.compositions.map((one) => {
    const [cut] = one.tracks
    const camera = { ...track('camera', [film('whole', 0, 6)]), hidden: true }
    return one.id === 'scene' ? { ...one, tracks: [{ ...cut!, isMulticamOutput: true }, camera] } : one
  })
  const history = createEditorHistory({ ...state, compositions })
  history.apply(inScene({ type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } }))
  expect(layout(history.getState(), 'names')).toBe('Wort 4.5–5.5, Name 6–7')
})

test('a song that goes on behind the pictures of a scene leaves no black in the film', () => {
  const song = { type: 'ADD_TRACK', payload: { track: track('songs', [], { type: 'audio' }) } } as const
  const clipOfSong = clip('Song', 0, 90, { type: 'audio', mediaId: 'm' })
  const history = createEditorHistory(start())
  const before = lengths(history.getState(), 't1')
  history.apply(inScene(song, { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'songs', clip: clipOfSong } }))
  history.apply([{ type: 'ADD_PRECOMP_CLIP', payload: { trackId: 't1', compositionId: 'scene', start: 14 } }])
  expect(lengths(history.getState(), 't1')).toBe(`${before}, Szene 14–20`)
})

test('a scene that is empty for the moment changes nothing, until something is in it again', () => {
  const history = createEditorHistory(start())
  const before = lengths(history.getState(), 't1')
  history.apply(inScene({ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'C'] } }))
  expect(lengths(history.getState(), 't1')).toBe(before)
  const { id: trackId } = history.getState().compositions.find(({ id }) => id === 'scene')!.tracks[0]!
  history.apply(inScene({ type: 'ADD_CLIP_TO_TRACK', payload: { trackId, clip: film('N', 0, 2) } }))
  expect(lengths(history.getState(), 't1')).toBe('A 0–4, Szene 4–6, D 6–10')
})

test('a new scene that is laid into the film and then filled is shown whole', () => {
  const history = createEditorHistory(start())
  const id = 'new'
  history.apply([
    { type: 'CREATE_COMPOSITION', payload: { id, name: 'Neu' } },
    { type: 'ADD_PRECOMP_CLIP', payload: { trackId: 't1', compositionId: id, start: 14 } },
  ])
  const action: EditorAction = {
    type: 'ADD_CLIP_TO_TRACK',
    payload: { trackId: 'new-t1', clip: film('N', 0, 8) },
  }
  history.apply([{ type: 'IN_COMPOSITION', payload: { compositionId: id, action } }])
  expect(lengths(history.getState(), 't1')).toBe('A 0–4, Szene 4–10, D 10–14, Szene 14–22')
})

test.each(['PRECOMPOSE_CLIPS', 'MERGE_CLIPS'] as const)(
  'clips with their sounds beside them that %s nests are shown to their end, and heard inside',
  (type) => {
    const pictures = [film('A', 0, 4), clip('B', 4, 4, { mediaId: 'n' })]
    const voiced = run(
      project([track('t1', pictures), track('a1', [])], {
        media: ['m', 'n'].map((id) => ({ id, name: id, type: 'video', duration: 60 })),
      }),
      ...pictures.map(
        ({ id: clipId }) => ({ type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId } }) as const,
      ),
    )
    const history = createEditorHistory(voiced)
    history.dispatch(actionWith(type, { clipIds: ['A', 'B'], name: 'Szene' }))
    const [scene] = history.getState().tracks.find(({ id }) => id === 't1')!.clips
    expect(history.getState().tracks.flatMap(({ clips }) => clips)).toEqual([scene])
    const action: EditorAction = { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'B_audio'] } }
    history.dispatch({ type: 'IN_COMPOSITION', payload: { compositionId: scene!.compositionId!, action } })
    expect(history.getState().tracks.flatMap(({ clips }) => clips.map(clipEnd))).toEqual([4])
  },
)

test('a voice that goes on behind a scene ends as much earlier as that does', () => {
  const history = createEditorHistory(interview(3))
  const payload = { clipIds: ['p3', 'p4'], name: 'Frage', compositionId: 'scene' }
  history.dispatch({ type: 'PRECOMPOSE_CLIPS', payload })
  history.apply(inScene({ type: 'TRIM_CLIP', payload: { clipId: 'p4', newDuration: 3 } }))
  expect(layout(history.getState(), 'camera')).toContain('p4-camera 21–25.5, p5-camera 25.5–31')
})
