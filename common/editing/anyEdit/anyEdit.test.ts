import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clipEnd, type EditorState, type FieldKind, isMainTrack, STATE_FIELDS } from '@/common/project'
import { createEditorHistory } from '../history/history'
import { allClips } from '../ops/find'
import { overlapsOn } from '../ops/overlaps'
import { type ActionType, editorActions } from '../reducer/table'
import { anyEdit, chance, film, PAYLOADS } from './testing'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** All that a step brings back. */
const WORK = (Object.keys(STATE_FIELDS) as (keyof EditorState)[]).filter((field) =>
  (['content', 'selection'] as FieldKind[]).includes(STATE_FIELDS[field].kind),
)
const workOf = (state: EditorState) => JSON.stringify(WORK.map((field) => [field, state[field]]))

const REFERENCES = ['linkedClipId', 'linkedVideoClipId', 'parentClipId'] as const

/** Sounds that went with their pictures to where others are. */
function buriedSounds({ tracks, linkedPairs }: EditorState): string[] {
  const led = new Set(linkedPairs.map(({ audioClipId }) => audioClipId))
  return tracks
    .filter((track) => track.type === 'audio' && !track.locked)
    .flatMap(({ clips }) => overlapsOn(clips).flat())
    .map(({ id }) => id)
    .filter((id) => led.has(id))
}

/** What is wrong in a project, in words. */
function faultsOf(state: EditorState): string[] {
  const open = allClips(state.tracks)
  const others = state.compositions.filter(({ id }) => id !== state.activeCompositionId)
  const all = [...open, ...others.flatMap(({ tracks }) => allClips(tracks))]
  const ids = new Set(all.map(({ id }) => id))
  const twice = all.filter(({ id }, index) => all.findIndex((other) => other.id === id) !== index)
  const badTimes = all.filter(
    ({ start, duration, inPoint = 0, outPoint = 0, sourceIn = inPoint }) =>
      !(start >= 0 && duration > 0 && inPoint >= 0 && outPoint >= inPoint && sourceIn === inPoint) ||
      !Number.isFinite(start + duration + outPoint),
  )
  const named = open.flatMap((clip) => [
    ...REFERENCES.map((key) => clip[key]),
    ...[clip.crossfadeIn?.linkedClipId, clip.crossfadeOut?.linkedClipId],
  ])
  const linked = state.linkedPairs.flatMap((pair) => [pair.videoClipId, pair.audioClipId])
  const selected = [state.selectedClipId, ...state.selectedClipIds]
  // A composition may name what lies outside of it.
  const references = state.activeCompositionId === 'comp-main' ? named : []
  return [
    ...twice.map(({ id }) => `two clips are called ${id}`),
    ...badTimes.map(({ id, start, duration }) => `${id} lies at ${start} for ${duration}`),
    ...[...references, ...linked, ...selected]
      .filter((id) => id && !ids.has(id))
      .map((id) => `no clip ${id}`),
    ...state.tracks
      .filter(isMainTrack)
      .flatMap(({ clips }) => overlapsOn(clips))
      .map(([one, other]) => `${one.id} ends at ${clipEnd(one)}, after ${other.id} begins at ${other.start}`),
    ...buriedSounds(state).map((id) => `the sound ${id} lies on another one`),
  ]
}

test('every change has its edit here', () => {
  const types = Object.keys(editorActions) as ActionType[]
  expect(types.filter((type) => editorActions[type].undo !== 'none' && !PAYLOADS[type])).toEqual([])
})

test('whatever is edited, the project stays sound, and each step goes back and forth exactly', () => {
  for (let seed = 1; seed <= 300; seed++) {
    const by = chance(seed)
    const history = createEditorHistory(film())
    for (const trackId of seed % 2 ? ['title', 'a1'] : [])
      history.dispatch({ type: 'UPDATE_TRACK', payload: { trackId, updates: { syncLock: true } } })
    history.dispatch({ type: 'SELECT_CLIPS', payload: ['x', 'a', 's'] })
    history.dispatch({ type: 'COPY_CLIPS' })
    history.dispatch({ type: 'COPY_COLOR_GRADE', payload: { clipId: 'a' } })
    for (let count = 0; count < 30; count++) {
      const before = workOf(history.getState())
      const steps = history.currentHistoryIndex
      const action = anyEdit(history.getState(), by)
      const edit = `seed ${seed}, edit ${count}: ${JSON.stringify(action)}`
      history.dispatch(action)
      vi.advanceTimersByTime(1000)
      expect(faultsOf(history.getState()), edit).toEqual([])
      if (history.currentHistoryIndex === steps) continue
      const after = workOf(history.getState())
      history.undo()
      expect(workOf(history.getState()), edit).toBe(before)
      history.redo()
      expect(workOf(history.getState()), edit).toBe(after)
    }
  }
})
