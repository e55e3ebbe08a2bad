import { clipText, isRecord, lookUp } from '@/common/basics'
import {
  type EditorAction,
  editorActions,
  editorReducer,
  historyActionLabel,
  innermost,
} from '@/common/editing'
import type { EditorState } from '@/common/project'
import { namesOf } from './lines/names'
import { LINES } from './lines/table'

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

function newWords({ type, payload }: EditorAction): string {
  const { id, params } = type === 'GFX_COMMAND' && isRecord(payload) ? payload : {}
  const text = id === 'layer.new.text' && isRecord(params) && isRecord(params.text) ? params.text.content : ''
  const words = clipText(text, WORDS_SHOWN)
  return words && ` „${words}“`
}

/** One line for each change, with the names that people know; it is empty for one that belongs to its neighbour. */
export function changeLabels(made: readonly EditorAction[], state: Tracks): string[] {
  const actions = made.map(innermost)
  let named = withNewTracks(state, actions)
  const names = namesOf(state, actions)
  const labels = actions.map((action) => {
    const payload = isRecord(action.payload) ? action.payload : { value: action.payload }
    const said = lookUp(LINES, action.type)?.(payload, names)
    if (said !== undefined) return said
    // Later steps change the layers that earlier ones draw.
    if (action.type === 'GFX_COMMAND') named = editorReducer(named, action)
    return historyActionLabel(action, named, named) + newWords(action)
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
