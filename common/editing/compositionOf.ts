import { type EditorState, MAIN_COMPOSITION_ID } from '@/common/project'
import type { OpenProject } from './openProject'
import { asOpen } from './ops/inComposition'
import { definitionOf, type EditorAction } from './reducer/table'
import { isOffScreen, markOffScreen } from './review/shadow'

/**
 * A project as one of its compositions knows it, whichever is open meanwhile. Whoever takes longer than a click takes
 * this once and works through it to the end.
 */
export function compositionOf(
  project: OpenProject,
  compositionId = project.state().activeCompositionId,
): OpenProject {
  let seen: { of: EditorState; state: EditorState } | undefined
  const inside = (action: EditorAction): EditorAction => {
    const isShownHere =
      definitionOf(action.type)?.undo === 'none' && project.state().activeCompositionId === compositionId
    return isShownHere || action.type === 'IN_COMPOSITION'
      ? action
      : { type: 'IN_COMPOSITION', payload: { compositionId, action } }
  }
  const own: OpenProject = {
    path: project.path,
    signal: project.signal,
    state() {
      const now = project.state()
      if (seen?.of !== now) seen = { of: now, state: asOpen(now, compositionId) }
      return seen.state
    },
    apply: (actions, options) => project.apply(actions.map(inside), options),
    save: (keepsVersion) => project.save(keepsVersion),
  }
  return isOffScreen(project) ? markOffScreen(own) : own
}

/** The film itself, never the nested composition that somebody looks into. */
export const filmOf = (project: OpenProject): OpenProject => compositionOf(project, MAIN_COMPOSITION_ID)

/** The same for a state that is only read. */
export const filmState = (state: EditorState): EditorState => asOpen(state, MAIN_COMPOSITION_ID)
