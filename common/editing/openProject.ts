import { generateId } from '@/common/basics'
import type { EditorState } from '@/common/project'
import type { EditOptions } from './history/editorHistory'
import type { EditorAction } from './reducer/table'

/**
 * A project as everyone edits it who is not one of its screens: the assistant, background runs, tools. It is the
 * same whether an editor has it open or it lies on the disk.
 */
export interface OpenProject {
  /** Its folder. */
  readonly path: string
  /** Names it wherever it lies; null while nobody has saved it. */
  readonly id: string | null
  state(): EditorState
  /** One step of the history, whole or not at all, and no part of what the user's hand is doing. */
  apply(actions: readonly EditorAction[], options?: EditOptions): void
  /** False when it could not be written. `keepsVersion` false leaves no state in the project's history. */
  save(keepsVersion?: boolean): Promise<boolean>
  /** Aborted when the project closes; what still runs for it ends then. */
  readonly signal: AbortSignal
}

/** The project for work whose edits belong to a step of the history. */
export const inStep = <Film extends Pick<OpenProject, 'apply'>>(film: Film, step: EditOptions): Film => ({
  ...film,
  apply: (actions, options) =>
    film.apply(actions, { ...step, ...options, label: step.label ?? options?.label }),
})

/** Makes changes as they were made elsewhere, one after the other, and still as one step of the history. */
export function applySteps(
  film: OpenProject,
  steps: readonly (readonly EditorAction[])[],
  step: EditOptions,
) {
  const partOf = generateId('steps')
  for (const actions of steps) film.apply(actions, { partOf, ...step })
}
