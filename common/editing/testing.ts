/*
 * Builds small editor states for tests, runs actions over them and reads back what came out. A
 * test usually makes a state with project, folds actions over it with run, and looks at the result
 * through clipOf or layout, which see only the tracks in state.tracks.
 */
import {
  createEditorState,
  type EditorState,
  sourceRange,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { clip } from '@/common/project/testing'
import { syncedReducer } from './reducer/reducer'
import type { EditorAction } from './reducer/table'

export { clip, track } from '@/common/project/testing'

export function project(tracks: TimelineTrack[], more: Partial<EditorState> = {}): EditorState {
  const state = createEditorState()
  const [main] = state.compositions
  // The same tracks stand in the state and in its first composition, so both agree from the start.
  // `more` is spread last and can replace either; tracks given there would not reach the
  // composition.
  return { ...state, tracks, compositions: [{ ...main!, tracks }], ...more }
}

/**
 * Each action sees the state that the one before it left.
 */
export const run = (state: EditorState, ...actions: EditorAction[]) => actions.reduce(syncedReducer, state)

/** Where the clips of a track lie: "A 0–4, B 4–6". */
export const layout = (state: EditorState, trackId: string): string =>
  state.tracks
    .find((candidate) => candidate.id === trackId)!
    .clips.toSorted((a, b) => a.start - b.start)
    .map(({ id, start, duration }) => `${id} ${round(start)}–${round(start + duration)}`)
    .join(', ')

/** What an action carries, for tests that look into it. */
// biome-ignore lint/suspicious/noExplicitAny: each test knows the form it looks at
export const payloadOf = (action: EditorAction | undefined): any => action?.payload

/**
 * Three decimals hide floating-point remains: 0.1 + 0.2 reads 0.3.
 */
export const round = (value: number) => Math.round(value * 1000) / 1000

export const clipOf = (state: EditorState, id: string): TimelineClip => {
  // Throws below, so a lost clip is reported by its id.
  const found = state.tracks.flatMap((candidate) => candidate.clips).find((candidate) => candidate.id === id)
  if (!found) throw new Error(`no clip ${id}`)
  return found
}

export const text = (id: string, start: number, duration: number, more: Partial<TimelineClip> = {}) =>
  clip(id, start, duration, { type: 'text', ...more })
export const caption = (id: string, start: number, duration: number) =>
  text(id, start, duration, { isCaption: true })
export const sound = (id: string, start: number, duration: number, isSpeech = false) =>
  clip(id, start, duration, { type: 'audio', props: { isSpeech } })
/** A piece of its own film. */
export const take = (id: string, start: number, duration: number) =>
  clip(id, start, duration, { mediaId: id, ...sourceRange(10, 10 + duration) })
