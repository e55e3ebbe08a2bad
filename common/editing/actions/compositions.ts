import { generateId } from '@/common/basics'
import {
  type Composition,
  defaultTracks,
  type EditorState,
  MAIN_COMPOSITION_ID,
  type TimelineClip,
} from '@/common/project'
import { copyClips } from '../ops/copy'
import { pieceOf } from '../ops/cut'
import { allClips, findClip, mapKeeping } from '../ops/find'
import { meanRate } from '../ops/limits'
import { carryOver } from '../ops/links'
import { placeClip } from '../ops/place'
import { replaceClips } from '../ops/replace'
import { timesAsFast } from '../ops/retime'
import { silent, step } from '../reducer/definition'
import { selectIds } from './selection'

interface Target {
  compositionId: string
}

const exists = (state: EditorState, id: string) =>
  state.compositions.some((composition) => composition.id === id)

/** The tracks follow with the write-back of the reducer. */
function activate(state: EditorState, id: string): EditorState {
  if (!exists(state, id) || state.activeCompositionId === id) return state
  const openCompositionIds = state.openCompositionIds.includes(id)
    ? state.openCompositionIds
    : [...state.openCompositionIds, id]
  // What is chosen or heard alone lies in the composition that is left.
  return {
    ...selectIds(state, []),
    activeCompositionId: id,
    openCompositionIds,
    soloClipId: null,
    soloEditClipId: null,
  }
}

function create(state: EditorState, { id, name }: { id: string; name: string }): EditorState {
  const composition: Composition = {
    id,
    name,
    tracks: defaultTracks().map((track) => ({ ...track, id: `${id}-${track.id}` })),
    duration: 0,
    resolution: { width: state.canvasSettings.width, height: state.canvasSettings.height },
    frameRate: state.fps,
    backgroundColor: 'transparent',
  }
  return exists(state, id) ? state : { ...state, compositions: [...state.compositions, composition] }
}

function remove(state: EditorState, { compositionId }: Target): EditorState {
  if (compositionId === MAIN_COMPOSITION_ID || !exists(state, compositionId)) return state
  const main = state.compositions.find(({ id }) => id === MAIN_COMPOSITION_ID)
  const left =
    state.activeCompositionId === compositionId && main
      ? { ...activate(state, MAIN_COMPOSITION_ID), tracks: main.tracks }
      : state
  const isOther = (id: string) => id !== compositionId
  const gone = left.compositions.find(({ id }) => id === compositionId)!
  return {
    ...carryOver(left, new Map(allClips(gone.tracks).map(({ id }) => [id, []]))),
    compositions: left.compositions.filter((composition) => isOther(composition.id)),
    openCompositionIds: left.openCompositionIds.filter(isOther),
    compositionStack: left.compositionStack.filter(isOther),
  }
}

/** Closing the tab in front shows its neighbour. */
function closeTab(state: EditorState, { compositionId }: Target): EditorState {
  const index = state.openCompositionIds.indexOf(compositionId)
  const openCompositionIds = state.openCompositionIds.filter((id) => id !== compositionId)
  if (index < 0 || !openCompositionIds.length) return state
  const neighbour = openCompositionIds[Math.max(0, index - 1)]!
  const next = state.activeCompositionId === compositionId ? activate(state, neighbour) : state
  return { ...next, openCompositionIds }
}

/** Lays the clips of a nested composition into the timeline, where the clip showed them. */
function flatten(state: EditorState, { clipId, trackId }: { clipId: string; trackId?: string }): EditorState {
  const found = findClip(state.tracks, clipId, trackId)
  const composition = state.compositions.find(({ id }) => id === found?.clip.compositionId)
  if (!found || !composition) return state
  const { clip, track: home } = found
  const offset = clip.inPoint ?? clip.sourceIn ?? 0
  const rate = meanRate(clip)
  const shown = (inner: TimelineClip): TimelineClip[] => {
    const from = Math.max(0, offset - inner.start)
    const to = Math.min(inner.duration, offset + clip.duration * rate - inner.start)
    if (to - from <= 0.000001) return []
    const piece = timesAsFast(pieceOf(inner, from, to, inner.id), rate)
    return [{ ...piece, start: clip.start + (inner.start + from - offset) / rate }]
  }
  const pieces = composition.tracks.map((track) => track.clips.flatMap(shown))
  // What they name, such as the clip that one follows, comes along.
  const copied = copyClips(state, pieces.flat())
  const copies = copied.clips.values()
  const layers = composition.tracks
    .map((track, index) => ({ ...track, clips: pieces[index]!.map(() => copies.next().value!) }))
    .filter((track) => track.clips.length > 0)
  const emptied = replaceClips(state, (other) => (other === clip ? [] : undefined))
  const linkedPairs = [...emptied.linkedPairs, ...copied.linkedPairs]
  // The lowest picture layer takes the clip's own place; the others come above it, sounds below everything.
  const pictures = layers.filter((track) => track.type !== 'audio')
  const base = pictures.at(-1)
  const fresh = (track: (typeof layers)[number]) => ({
    ...track,
    id: generateId('track'),
    isMainTrack: false,
    isMainAudioTrack: false,
    name: track.name === 'Main Track' ? composition.name : track.name,
  })
  const tracks = emptied.tracks.flatMap((track) => {
    if (track.id !== home.id) return [track]
    const filled = base ? base.clips.reduce(placeClip, track) : track
    return [...pictures.slice(0, -1).map(fresh), filled]
  })
  return {
    ...emptied,
    linkedPairs,
    tracks: [...tracks, ...layers.filter((track) => track.type === 'audio').map(fresh)],
  }
}

export const compositionActions = {
  CREATE_COMPOSITION: step(create),
  RENAME_COMPOSITION: step((state, { compositionId, name }: Target & { name: string }) => {
    const compositions = mapKeeping(state.compositions, (composition) =>
      composition.id === compositionId ? { ...composition, name } : composition,
    )
    return compositions === state.compositions ? state : { ...state, compositions }
  }),
  DELETE_COMPOSITION: step(remove),
  SET_ACTIVE_COMPOSITION: step((state, { compositionId }: Target) => activate(state, compositionId)),
  CLOSE_COMPOSITION_TAB: step(closeTab),
  OPEN_PRECOMP: step((state, { compositionId }: Target) => {
    const entered = activate(state, compositionId)
    return entered === state
      ? state
      : { ...entered, compositionStack: [...state.compositionStack, state.activeCompositionId] }
  }),
  CLOSE_PRECOMP: step((state) => {
    const parent = state.compositionStack.at(-1)
    return parent
      ? { ...activate(state, parent), compositionStack: state.compositionStack.slice(0, -1) }
      : state
  }),
  FLATTEN_COMPOSITION: step(flatten),

  TOGGLE_PANCAKE_TIMELINE: silent((state) => ({
    ...state,
    pancakeTimeline: { ...state.pancakeTimeline, enabled: !state.pancakeTimeline.enabled },
  })),
  SET_PANCAKE_SECONDARY_COMP: silent((state, payload: Target | string | null) => ({
    ...state,
    pancakeTimeline: {
      ...state.pancakeTimeline,
      secondaryCompositionId: typeof payload === 'object' ? (payload?.compositionId ?? null) : payload,
    },
  })),
  SET_PANCAKE_SPLIT: silent((state, payload: { splitRatio: number } | number) => ({
    ...state,
    pancakeTimeline: {
      ...state.pancakeTimeline,
      splitRatio: typeof payload === 'number' ? payload : payload.splitRatio,
    },
  })),
}
