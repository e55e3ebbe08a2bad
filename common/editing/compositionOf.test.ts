/*
 * Checks that a handle on one composition goes on reading and changing that composition while
 * another is open, dissolved or deleted. Each test takes its handle at a chosen moment, switches
 * the view or removes something, and then works through the old handle. The order matters, because
 * compositionOf binds to whichever composition is open when it is called.
 */
import { expect, test } from 'vitest'
import { type EditorState, MAIN_COMPOSITION_ID, timelineStateOf } from '@/common/project'
import {
  compositionOf,
  compositionWith,
  createEditorHistory,
  type EditorAction,
  filmOf,
  type OpenProject,
} from '.'
import { clip, project, track } from './testing'

/**
 * Starts with the film open, holding clip a from 0 to 4, and an empty composition called nested
 * beside it.
 */
function opened(changes: Partial<EditorState> = {}) {
  const history = createEditorHistory(project([track('film', [clip('a', 0, 4)])], changes))
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'nested', name: 'Szene' } })
  const signal = new AbortController().signal
  const current: OpenProject = {
    path: '/p',
    id: null,
    signal,
    state: history.getState,
    apply: history.apply,
    save: async () => true,
  }
  const look = (compositionId: string) =>
    history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } })
  // The open composition is read from the state's own tracks, the others from their entry in
  // compositions.
  const tracksOf = (id: string) => {
    const state = history.getState()
    return id === state.activeCompositionId
      ? state.tracks
      : state.compositions.find((composition) => composition.id === id)!.tracks
  }
  return { history, current, look, tracksOf }
}
const clipsIn = (tracks: EditorState['tracks']) => tracks.flatMap(({ clips }) => clips.map(({ id }) => id))

test('work that began in the film ends there, while somebody looks into a nested composition', () => {
  const { history, current, look, tracksOf } = opened()
  // Has to be taken before look, or the handle would belong to nested.
  const film = compositionOf(current)
  look('nested')
  const chosen = history.getState().selectedClipId
  film.apply([{ type: 'SET_PLAYHEAD_POSITION', payload: 3 }])
  // The film isn't open, so its handle remembers 3 by itself while the playhead on screen stays at
  // 0.
  expect([film.state().playheadPosition, history.getState().playheadPosition]).toEqual([3, 0])
  expect(clipsIn(film.state().tracks)).toEqual(['a'])
  film.apply([{ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'film', clip: clip('b', 4, 2) } }])

  expect(history.getState()).toMatchObject({ activeCompositionId: 'nested', selectedClipId: chosen })
  expect(clipsIn(tracksOf(MAIN_COMPOSITION_ID))).toEqual(['a', 'b'])
  expect(clipsIn(tracksOf('nested'))).toEqual([])
  // One undo takes b out of the film although nested is still open, so the edit is an ordinary
  // step of the shared history.
  history.undo()
  expect(clipsIn(tracksOf(MAIN_COMPOSITION_ID))).toEqual(['a'])
  history.redo()
  look(MAIN_COMPOSITION_ID)
  expect(clipsIn(history.getState().tracks)).toEqual(['a', 'b'])
})

test('and the other way round; a locked track keeps its clips there as well', () => {
  const { current, look, tracksOf } = opened()
  look('nested')
  // Read while nested is open, so this is the nested composition's track and not the film's.
  const [home] = current.state().tracks
  const scene = compositionOf(current)
  look(MAIN_COMPOSITION_ID)
  scene.apply([{ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: home!.id, clip: clip('c', 0, 2) } }])
  expect(clipsIn(tracksOf('nested'))).toEqual(['c'])
  scene.apply([{ type: 'UPDATE_TRACK', payload: { trackId: home!.id, updates: { locked: true } } }])
  // The delete is dropped without an error, as the track was locked one step earlier.
  scene.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'c' } }])
  expect(clipsIn(tracksOf('nested'))).toEqual(['c'])
  expect(clipsIn(filmOf(current).state().tracks)).toEqual(['a'])
})

test('what is made for a clip reaches it when its composition has been dissolved meanwhile', () => {
  const { history, current, look, tracksOf } = opened()
  history.dispatch({
    type: 'PRECOMPOSE_CLIPS',
    payload: { clipIds: ['a'], name: 'Szene', compositionId: 'scene' },
  })
  // Precomposing leaves the clip selected that stands for the new composition in the film;
  // flattening needs its id.
  const clipId = history.getState().selectedClipId!
  look('scene')
  const place = compositionWith(current, 'a')
  look(MAIN_COMPOSITION_ID)
  history.dispatch({ type: 'FLATTEN_COMPOSITION', payload: { clipId } })
  place.apply([{ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'a', props: { posX: 7 } } }])
  const placesIn = (id: string) => tracksOf(id).flatMap(({ clips }) => clips.map(({ props }) => props?.posX))
  // After flattening there is a clip a in the film and another still in scene. Only the one in the
  // film gets the new position.
  expect([placesIn(MAIN_COMPOSITION_ID), placesIn('scene')]).toEqual([[7], [undefined]])
})

test('what is made for a composition that is gone is told, and its media stay', () => {
  const { history, current, look } = opened()
  look('nested')
  const scene = compositionOf(current)
  look(MAIN_COMPOSITION_ID)
  history.dispatch({ type: 'DELETE_COMPOSITION', payload: { compositionId: 'nested' } })
  // Reading through a handle whose composition is gone doesn't throw; it shows no tracks.
  expect(scene.state().tracks).toEqual([])
  const edits: EditorAction[] = [
    { type: 'ADD_MEDIA', payload: { id: 'm', name: 'm', type: 'video' } },
    { type: 'ADD_TRACK', payload: { track: track('new', []) } },
  ]
  // The edits are applied before the error is thrown, so the medium is kept while the new track
  // ends up nowhere. ADD_MEDIA alone wouldn't throw, as it needs no composition.
  expect(() => scene.apply(edits)).toThrow('gibt es nicht mehr')
  const { media, tracks, compositions } = history.getState()
  expect(media.map(({ id }) => id)).toEqual(['m'])
  expect(clipsIn(tracks)).toEqual(['a'])
  expect([tracks.length, compositions.map(({ id }) => id)]).toEqual([1, [MAIN_COMPOSITION_ID]])
})

test('whoever looks into a composition that is deleted by others is back in the film, and goes on there', () => {
  const { history, current, look } = opened()
  look('nested')
  // Deleted through the film's handle while nested is on screen, which forces the view back to the
  // film.
  filmOf(current).apply([{ type: 'DELETE_COMPOSITION', payload: { compositionId: 'nested' } }])
  expect(history.getState().activeCompositionId).toBe(MAIN_COMPOSITION_ID)
  // Goes through the plain history, to show that the tracks now open really are the film's.
  history.dispatch({ type: 'DELETE_CLIP', payload: { clipId: 'a' } })
  expect(clipsIn(timelineStateOf(history.getState()).tracks)).toEqual([])
})
