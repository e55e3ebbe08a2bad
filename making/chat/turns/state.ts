import { type EditorAction, editorInitialState, syncedReducer } from '@/common/editing'
import { type EditorState, loadProjectPayload, type TimelineFile, timelineStateOf } from '@/common/project'
import type { ProjectStep } from '@/making/world/projects'
import type { Timeline } from './flatten'
import { reverseTurn } from './reverse'

/**
 * A saved timeline as the editor would have it open, in the composition that it shows; media that only the current state
 * knows stay.
 */
export function editorStateOf(timeline: Timeline, current: EditorState = editorInitialState): EditorState {
  const payload = loadProjectPayload(timeline as unknown as TimelineFile)
  const { activeCompositionId: compositionId } = current
  const opening: EditorAction[] = [
    { type: 'LOAD_PROJECT', payload },
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } },
  ]
  const loaded = opening.reduce(syncedReducer, current)
  const known = new Set(current.media.map(({ id }) => id))
  return { ...loaded, media: [...current.media, ...payload.media.filter(({ id }) => !known.has(id))] }
}

const savedForm = (state: EditorState) =>
  JSON.parse(JSON.stringify(timelineStateOf(state))) as unknown as Timeline

/**
 * The project as it would be now without the turn. What the user did by hand meanwhile stays, also where the turn has
 * moved or removed it.
 */
export async function withoutTurn(now: Timeline, steps: readonly ProjectStep[]): Promise<Timeline> {
  let current = now
  for (const step of steps.toReversed()) {
    // Each takes a moment in a long film, and the user works on.
    await new Promise((resolve) => setTimeout(resolve))
    const [before, after] = [savedForm(step.before), savedForm(step.after)]
    current = reverseTurn({ before, after, current }).timeline
  }
  return current
}
