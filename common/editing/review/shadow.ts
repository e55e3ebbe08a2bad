import { generateId, withIdsFrom } from '@/common/basics'
import type { EditorState } from '@/common/project'
import { isSameWork } from '../history/kept'
import { settledAfter } from '../history/settledAfter'
import type { OpenProject } from '../openProject'
import { syncedReducer } from '../reducer/reducer'
import type { EditorAction } from '../reducer/table'

export interface ShadowProject extends OpenProject {
  /** All changes so far, in order. */
  readonly actions: readonly EditorAction[]
  /** The same as they were made together. */
  readonly steps: readonly (readonly EditorAction[])[]
}

const offScreen = new WeakSet<OpenProject>()

/** For projects that no window shows: what reaches for the editor's screens refuses there. */
export function markOffScreen<Project extends OpenProject>(project: Project): Project {
  offScreen.add(project)
  return project
}

export const isOffScreen = (project: OpenProject): boolean => offScreen.has(project)

/** A private copy of an open project that takes changes and notes them; the project itself stays as it is. */
export function createShadow({ path, id, signal, state }: OpenProject): ShadowProject {
  let now: EditorState = state()
  const steps: EditorAction[][] = []
  return markOffScreen({
    path,
    id,
    signal,
    steps,
    get actions() {
      return steps.flat()
    },
    state: () => now,
    apply(added) {
      const done: EditorAction[] = []
      // Whole or not at all, as in the editor.
      const next = added.reduce((state, action) => {
        const idSeed = action.idSeed ?? generateId('same')
        const { value, made } = withIdsFrom(idSeed, () => syncedReducer(state, action))
        done.push(made > 0 ? { ...action, idSeed } : action)
        return value
      }, now)
      now = isSameWork(now, next) ? next : settledAfter({ before: now, by: 'assistant', log: done }, next)
      steps.push(done)
    },
    save: async () => false,
  })
}
