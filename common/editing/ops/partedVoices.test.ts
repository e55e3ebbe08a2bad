import { expect, test } from 'vitest'
import { type MediaItem, sourceRange } from '@/common/project'
import { interview } from '../anyInterview/film'
import { createEditorHistory } from '../history/history'
import type { EditorAction } from '../reducer/table'
import { clip, layout, project, track } from '../testing'
import { linkPair } from './links'

const medium = (id: string, type: MediaItem['type']) => ({ id, name: id, type, duration: 300 })

/** Two pieces of a talk whose voices change so long behind the cut. */
function talk(change: number) {
  const picture = (id: string, start: number, from: number) =>
    clip(id, start, 6, { mediaId: 'talk', audio: { muted: true }, ...sourceRange(from, from + 6) })
  const voice = (id: string, start: number, end: number, from: number) =>
    clip(id, start, end - start, {
      type: 'audio',
      mediaId: 'voice',
      ...sourceRange(from, from + end - start),
    })
  const voices = [voice('a', 0, 6 + change, 20), voice('b', 6 + change, 12, 60 + change)]
  return project(
    [track('t1', [picture('A', 0, 20), picture('B', 6, 60)]), track('s', voices, { type: 'audio' })],
    {
      media: [medium('talk', 'video'), medium('street', 'video'), medium('voice', 'audio')],
      linkedPairs: [linkPair('A', 'a'), linkPair('B', 'b')],
    },
  )
}

const placed = (
  mediaId: string,
  type: 'INSERT_FROM_SOURCE' | 'OVERWRITE_FROM_SOURCE' = 'INSERT_FROM_SOURCE',
): EditorAction[] => [
  { type: 'SET_SOURCE_MEDIA', payload: { mediaId } },
  { type: 'SET_SOURCE_IN', payload: { mediaId, time: 100 } },
  { type: 'SET_SOURCE_OUT', payload: { mediaId, time: 103 } },
  { type, payload: { targetTime: 6 } },
]
const deleted: EditorAction[] = [
  { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B', 'b'], forceRipple: true } },
]

test.each([
  ['somebody who speaks himself is inserted', placed('talk'), -0.6, 'a 0–6, b 9–15'],
  ['somebody who speaks himself is inserted', placed('talk'), 0.5, 'a 0–6, b 9–15'],
  ['he takes the place of the first words', placed('talk', 'OVERWRITE_FROM_SOURCE'), -0.6, 'a 0–6, b 9–12'],
  // Over a street the first words may come early, and the last ones late.
  ['a street is inserted', placed('street'), -0.6, 'a 0–6, b 8.4–15'],
  ['a street is inserted', placed('street'), 0.5, 'a 0–6.5, b 9–15'],
  ['the second picture is deleted', deleted, -0.6, 'a 0–6'],
])('where %s, voices are heard as long as they are seen', (_, edit, change, expected) => {
  const history = createEditorHistory(talk(change))
  history.apply(edit)
  expect(layout(history.getState(), 's')).toBe(expected)
})

test.each([
  [1, ['p1', 'p2'], 'p1-camera 5.4–11.5, p3-camera 16–22'],
  [29, ['p1', 'cutaway0'], 'p0-camera 0–5.4, p2-camera 11–'],
])('voices change as before where their pictures are nested: interview %i, %j', (seed, clipIds, expected) => {
  const history = createEditorHistory(interview(seed))
  history.apply([{ type: 'PRECOMPOSE_CLIPS', payload: { clipIds, name: 'Szene' } }])
  expect(layout(history.getState(), 'camera')).toContain(expected)
})

test.each<[number, string, EditorAction, string]>([
  [125, 'p5', { type: 'TRIM_CLIP', payload: { clipId: 'p4', newDuration: 2 } }, 'p4-recorder 22–24.5'],
  [31, 'p4', { type: 'DELETE_CLIP', payload: { clipId: 'p3', forceRipple: true } }, 'p2-recorder 10.4–16'],
])('no voice goes on over a nested scene with others: interview %i, %s', (seed, nested, edit, expected) => {
  const history = createEditorHistory(interview(seed))
  let clipIds = [nested]
  for (const name of ['Szene', 'Akt']) {
    history.apply([{ type: 'PRECOMPOSE_CLIPS', payload: { clipIds, name } }])
    clipIds = history.getState().selectedClipIds
    const tried = createEditorHistory(history.getState())
    tried.apply([edit])
    expect(`${layout(tried.getState(), 'recorder')},`).toContain(`${expected},`)
  }
})

test('a voice goes on over a scene of titles, also where another scene has a sound beside it', () => {
  const scene = (id: string, start: number) =>
    clip(id, start, 2, { type: 'precomp', compositionId: id, mediaId: undefined })
  const film = [clip('A', 0, 6), clip('street', 6, 2), scene('titles', 8), scene('act', 10)]
  const sounds = [clip('a', 0, 7, { type: 'audio' }), clip('x', 10, 2, { type: 'audio' })]
  const state = project([track('t1', film), track('s', sounds, { type: 'audio' })], {
    linkedPairs: [linkPair('A', 'a'), linkPair('act', 'x')],
  })
  const titles = {
    ...state.compositions[0]!,
    id: 'titles',
    tracks: [track('t', [clip('title', 0, 2, { type: 'text', mediaId: undefined })])],
  }
  const history = createEditorHistory({ ...state, compositions: [...state.compositions, titles] })
  history.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'street', forceRipple: true } }])
  expect(layout(history.getState(), 's')).toBe('a 0–7, x 8–10')
})
