import { type EditorState, MAIN_COMPOSITION_ID } from '@/common/project'
import { showsComposition } from '@/common/timeline'
import type { OpenProject } from './openProject'
import { asOpen, hasComposition } from './ops/inComposition'
import { changeIn, innermost } from './reducer/reducer'
import { definitionOf, type EditorAction } from './reducer/table'
import { isOffScreen, markOffScreen } from './review/shadow'

const GONE =
  'Die Komposition, für die das war, gibt es nicht mehr. Was neu gemacht wurde, liegt bei den Medien.'

/**
 * A project as one of its compositions knows it, whichever is open meanwhile. Whoever takes longer than a click takes
 * this once and works through it to the end.
 */
export function compositionOf(
  project: OpenProject,
  compositionId = project.state().activeCompositionId,
): OpenProject {
  let seen: { of: EditorState; state: EditorState } | undefined
  /** Where the work looks while the user looks into another composition. */
  let playhead: Partial<Pick<EditorState, 'playheadPosition'>> = {}
  const inside = (action: EditorAction): EditorAction => {
    const isOpen = project.state().activeCompositionId === compositionId
    if (action.type === 'SET_PLAYHEAD_POSITION') {
      playhead = isOpen ? {} : { playheadPosition: action.payload }
      seen = undefined
    }
    const isShownHere = isOpen && definitionOf(action.type)?.undo === 'none'
    return isShownHere ? action : changeIn(compositionId, action)
  }
  const own: OpenProject = {
    path: project.path,
    id: project.id,
    signal: project.signal,
    state() {
      const now = project.state()
      if (now.activeCompositionId === compositionId) return now
      if (seen?.of !== now) seen = { of: now, state: { ...asOpen(now, compositionId), ...playhead } }
      return seen.state
    },
    apply(actions, options) {
      project.apply(actions.map(inside), options)
      const isLost = (action: EditorAction) => {
        const { type } = innermost(action)
        return type !== 'ADD_MEDIA' && definitionOf(type)?.undo !== 'none'
      }
      if (actions.some(isLost) && !hasComposition(project.state(), compositionId)) throw new Error(GONE)
    },
    save: (keepsVersion) => project.save(keepsVersion),
  }
  return isOffScreen(project) ? markOffScreen(own) : own
}

/** The film itself, never the nested composition that somebody looks into. */
export const filmOf = (project: OpenProject): OpenProject => compositionOf(project, MAIN_COMPOSITION_ID)

/** The same for a state that is only read. */
export const filmState = (state: EditorState): EditorState => asOpen(state, MAIN_COMPOSITION_ID)

export function isInFilm(state: EditorState, compositionId: string): boolean {
  const { tracks, compositions } = filmState(state)
  const film = { id: MAIN_COMPOSITION_ID, tracks }
  return compositionId === MAIN_COMPOSITION_ID || showsComposition(film, compositionId, compositions)
}

/** What to tell when a composition was dissolved or taken out of the film while something was made for it. */
export function leftFilm(
  before: EditorState,
  now: EditorState,
  compositionId = before.activeCompositionId,
): string | null {
  const composition = now.compositions.find(({ id }) => id === compositionId)
  return composition && isInFilm(before, compositionId) && !isInFilm(now, compositionId)
    ? `Der Film zeigt die Komposition „${composition.name}“ nicht mehr, für die das war. Das Ergebnis liegt nur in ihr.`
    : null
}
