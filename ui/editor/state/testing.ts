import {
  createEditorState,
  type EditorAction,
  type EditorState,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { syncedReducer } from './reducer/reducer'

/** A clip that plays its source from the start at normal speed. */
export const clip = (
  id: string,
  start: number,
  duration: number,
  more: Partial<TimelineClip> = {},
): TimelineClip => ({
  id,
  type: 'video',
  mediaId: 'm',
  title: id,
  start,
  duration,
  inPoint: 0,
  outPoint: duration,
  originalDuration: 1000,
  props: { opacity: 100, scale: 100, volume: 100 },
  keyframes: {},
  ...more,
})

export const track = (
  id: string,
  clips: TimelineClip[],
  more: Partial<TimelineTrack> = {},
): TimelineTrack => ({
  id,
  name: id,
  type: id.startsWith('a') ? 'audio' : 'video',
  clips,
  ...more,
})

export function project(tracks: TimelineTrack[], more: Partial<EditorState> = {}): EditorState {
  const state = createEditorState()
  const [main] = state.compositions
  return { ...state, tracks, compositions: [{ ...main!, tracks }], ...more }
}

export const run = (state: EditorState, ...actions: EditorAction[]) => actions.reduce(syncedReducer, state)

/** Where the clips of a track lie: "A 0–4, B 4–6". */
export const layout = (state: EditorState, trackId: string): string =>
  state.tracks
    .find((candidate) => candidate.id === trackId)!
    .clips.toSorted((a, b) => a.start - b.start)
    .map(({ id, start, duration }) => `${id} ${round(start)}–${round(start + duration)}`)
    .join(', ')

export const round = (value: number) => Math.round(value * 1000) / 1000

export const clipOf = (state: EditorState, id: string): TimelineClip => {
  const found = state.tracks.flatMap((candidate) => candidate.clips).find((candidate) => candidate.id === id)
  if (!found) throw new Error(`no clip ${id}`)
  return found
}
