import { clipText, isRecord, lookUp } from '@/common/basics'
import { isCaption } from '@/common/captions'
import {
  type EditorAction,
  editorActions,
  editorReducer,
  historyActionLabel,
  innermost,
} from '@/common/editing'
import { collectMarkerRows, type MarkerRow } from '@/common/markers'
import type { EditorState, TimelineClip } from '@/common/project'
import { textOf } from '@/common/text'
import { LINES, type Names } from './lines/table'
import { seconds } from './lines/values'

/** Halves of a cut clip are called like the whole. */
const WHOLE = /_[ab]$/

const nameOf = (clip: Partial<TimelineClip>) => clip.title || clip.name || textOf(clip)

/** Names of what the project has and of what the changes add themselves. */
function namesOf(state: EditorState, actions: readonly EditorAction[]): Names {
  const clips = new Map<string, TimelineClip>()
  const captions = new Set(state.tracks.flatMap((track) => track.clips.filter(isCaption).map(({ id }) => id)))
  const tracks = new Map(state.tracks.map(({ id, name }) => [id, name]))
  const media = new Map(state.media?.map(({ id, name }) => [id, name]))
  const know = (clip: TimelineClip) => void clips.set(String(clip.id), clip)
  // What was there before the changes comes first, and is called as people knew it.
  for (const clip of state.tracks.flatMap((track) => track.clips)) if (!clips.has(String(clip.id))) know(clip)
  for (const { payload } of actions)
    if (isRecord(payload) && isRecord(payload.clip)) know(payload.clip as unknown as TimelineClip)
  const saved = (id: string): TimelineClip | undefined =>
    clips.get(id) ?? (WHOLE.test(id) ? saved(id.replace(WHOLE, '')) : undefined)
  const quoted = (name: string | undefined, otherwise: string) => (name ? `„${name}“` : otherwise)
  return {
    clip: (id) => quoted(nameOf(saved(String(id)) ?? {}), 'einem Clip'),
    saved: (id) => saved(String(id)),
    isCaption: (id) => captions.has(String(id)),
    track: (id) => quoted(tracks.get(String(id)), 'einer Spur').replace(/^„/, 'Spur „'),
    medium: (id) => quoted(media.get(String(id)), 'Ein Medium'),
  }
}

type Tracks = Pick<EditorState, 'tracks'>

/** Steps name the tracks that the changes themselves make. */
function withNewTracks(state: Tracks, actions: readonly EditorAction[]): EditorState {
  const added = actions.flatMap((action) =>
    action.type === 'ADD_TRACK' && isRecord(action.payload) && isRecord(action.payload.track)
      ? [{ ...action.payload.track, clips: [] } as unknown as EditorState['tracks'][number]]
      : [],
  )
  return { ...state, tracks: [...state.tracks, ...added] } as EditorState
}

const WORDS_SHOWN = 40

/** What is written, or which effect or marker is meant. */
function itsWords(payload: Record<string, unknown>, film: EditorState, { saved }: Names): string {
  const { id, params, markerId, clipId, instanceId } = payload
  const effect = saved(clipId)?.effectInstances?.find((one) => one.instanceId === instanceId)
  if (effect) return `: „${effect.name}“`
  // Copied clips have markers of the same ids.
  const isMeant = (row: MarkerRow) => row.id === markerId && (clipId ?? row.clipId) === row.clipId
  const marker = markerId ? collectMarkerRows(film).find(isMeant) : undefined
  if (marker) return `: ${marker.name && `„${marker.name}“ `}bei ${seconds(marker.in)}`
  const text = id === 'layer.new.text' && isRecord(params) && isRecord(params.text) ? params.text.content : ''
  const words = clipText(text, WORDS_SHOWN)
  return words && ` „${words}“`
}

/** One line for each change, with the names that people know; it is empty for one that belongs to its neighbour. */
export function changeLabels(made: readonly EditorAction[], state: Tracks): string[] {
  const actions = made.map(innermost)
  let named = withNewTracks(state, actions)
  const names = namesOf(named, actions)
  const labels = actions.map((action) => {
    const payload = isRecord(action.payload) ? action.payload : { value: action.payload }
    const said = lookUp(LINES, action.type)?.(payload, names)
    // Later steps change the layers that earlier ones draw.
    if (action.type === 'GFX_COMMAND') named = editorReducer(named, action)
    return (said ?? historyActionLabel(action, named, named)) + itsWords(payload, named, names)
  })
  const isSaid = (index: number) =>
    labels[index]!.startsWith('Untertitel: ') && labels[index] === labels[index - 1]
  return labels.map((label, index) => (isSaid(index) ? '' : label))
}

/** The same without repetitions: "Keyframe (3×)". Facts that nobody would take back have no line. */
export function describeChanges(actions: readonly EditorAction[], state: Tracks): string[] {
  const steps = actions.map(innermost).filter(({ type }) => editorActions[type]?.undo !== 'none')
  const runs: { line: string; count: number }[] = []
  for (const line of changeLabels(steps, state).filter(Boolean)) {
    const last = runs.at(-1)
    if (last?.line === line) last.count++
    else runs.push({ line, count: 1 })
  }
  return runs.map(({ line, count }) => (count > 1 ? `${line} (${count}×)` : line))
}
