import {
  applySteps,
  type EditOptions,
  type EditorAction,
  filmOf,
  ofRun,
  settledAfter,
  syncedReducer,
  textAbovePlates,
} from '@/common/editing'
import { type EditorState, timelineStateOf } from '@/common/project'
import { desktop } from '@/host/bridge'
import { withProjectAlone } from './alone'
import { lastWritten } from './lastWritten'
import { loadProjectState, type ProjectApi } from './load'
import { editorOf } from './open'
import { isSameProject, PROJECT_GONE } from './same'

interface ProjectChange extends EditOptions {
  projectPath: string
  /** Of the project that it was ordered for, where that was some time ago. */
  projectId?: string | null
  /** Or what makes them from the state that the project has by then; null leaves it alone. */
  actions?: readonly EditorAction[] | ((state: EditorState) => readonly EditorAction[] | null)
  /** The same actions as they were made together, where that was at several times. */
  inSteps?: () => readonly (readonly EditorAction[])[]
  api?: ProjectApi
}

/**
 * Changes a saved project's film as its file is now, or as one step in an editor that has opened it, and answers the
 * new state.
 */
export function applyActionsToProjectOnDisk(change: ProjectChange): Promise<EditorState> {
  const { projectPath, projectId, actions = [], inSteps, api = desktop(), ...options } = change
  const actionsFor = (state: EditorState) => (typeof actions === 'function' ? actions(state) : actions)
  return withProjectAlone(projectPath, async () => {
    const open = editorOf(projectPath, projectId)
    if (open) {
      const film = filmOf(open)
      const wanted = actionsFor(film.state())
      if (wanted?.length) applySteps(film, inSteps?.() ?? [wanted], options)
      return film.state()
    }
    const { state, id } = await loadProjectState(projectPath, api)
    if (!isSameProject({ projectPath, projectId }, { projectPath, projectId: id }))
      throw new Error(PROJECT_GONE)
    const wanted = actionsFor(state)
    if (!wanted) return state
    const settledStep = (before: EditorState, log: readonly EditorAction[]) => {
      const edited = log.reduce((next, action) => syncedReducer(next, ofRun(action, options)), before)
      return settledAfter({ ...options, before, log }, edited)
    }
    const changed = textAbovePlates((inSteps?.() ?? [wanted]).reduce(settledStep, state))
    const saved = await api.timelineAPI.save(projectPath, timelineStateOf(changed), true)
    if (!saved.success)
      throw new Error(`Die Timeline konnte nicht gespeichert werden: ${saved.error || 'unbekannter Fehler'}`)
    lastWritten.set({ projectPath, state: changed })
    return changed
  })
}
