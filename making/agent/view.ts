import {
  type EditorAction,
  editorReducer,
  isOffScreen,
  markOffScreen,
  type OpenProject,
  whereNow,
} from '@/common/editing'
import { asGraphicDocument, valuesEqual } from '@/common/graphics'
import { type EditorState, findClip, isSameTime } from '@/common/project'
import { JUST_BEFORE_S } from './replyTimes'

/** Where the playhead stands and what is selected: "here" and "this clip". */
export type View = Pick<EditorState, 'playheadPosition' | 'selectedClipIds'>

export const viewOf = ({ playheadPosition, selectedClipIds }: View): View => ({
  playheadPosition,
  selectedClipIds,
})

/** Brings playhead and selection to where a call means them, as far as there is something to bring. */
export function viewActions(
  { playheadPosition, selectedClipIds, tracks }: EditorState,
  view: View,
): EditorAction[] {
  const there = view.selectedClipIds.filter((id) => findClip(tracks, id))
  return [
    ...(playheadPosition === view.playheadPosition
      ? []
      : [{ type: 'SET_PLAYHEAD_POSITION', payload: view.playheadPosition } as const]),
    ...(valuesEqual(selectedClipIds, there) ? [] : [{ type: 'SELECT_CLIPS', payload: there } as const]),
  ]
}

/** Where the playhead stands as long as a change doesn't move it: the picture there may lie elsewhere since. */
function hereSince(before: EditorState, after: EditorState): number {
  const here = after.playheadPosition
  // The beginning of the film is that of now.
  if (here === 0 || here !== before.playheadPosition) return here
  const where = whereNow(before, after)
  const hasMoved = (by: number) => !isSameTime(where(here - by).time + by, here)
  return hasMoved(0) && hasMoved(JUST_BEFORE_S) ? where(here).time : here
}

const openComp = (state: EditorState) => asGraphicDocument(state.graphicDocument)?.settings.activeCompId

function withOpenComp(state: EditorState, activeCompId: string | null = null): EditorState {
  const doc = asGraphicDocument(state.graphicDocument)
  return doc ? { ...state, graphicDocument: { ...doc, settings: { ...doc.settings, activeCompId } } } : state
}

interface SeenProject extends OpenProject {
  /** From now on “here” is somewhere else. */
  lookAt(view: View): void
}

/**
 * A project as a request saw it: its "here" stays while the user looks elsewhere, who sees only what the work itself
 * shows.
 */
export function seenFrom(project: OpenProject, sent: View): SeenProject {
  let view = sent
  let compId = openComp(project.state())
  let seen: { of: EditorState; state: EditorState } | undefined
  const own: SeenProject = {
    ...project,
    lookAt(next) {
      view = next
      compId = openComp(project.state())
      seen = undefined
    },
    state() {
      const now = project.state()
      if (seen?.of !== now) {
        const state = viewActions(now, view).reduce(editorReducer, now)
        seen = { of: now, state: withOpenComp(state, compId) }
      }
      return seen.state
    },
    apply(actions, options) {
      const now = project.state()
      const before = own.state()
      project.apply([...viewActions(now, view), ...actions], options)
      const after = project.state()
      view = { ...viewOf(after), playheadPosition: hereSince(before, after) }
      if (openComp(after) !== openComp(now)) compId = openComp(after)
      const isShown = after.playheadPosition !== before.playheadPosition
      const isChosen = !valuesEqual(after.selectedClipIds, before.selectedClipIds)
      const back = viewActions(after, {
        playheadPosition: (isShown ? after : now).playheadPosition,
        selectedClipIds: (isChosen ? after : now).selectedClipIds,
      })
      if (back.length > 0) project.apply(back)
    },
  }
  return isOffScreen(project) ? markOffScreen(own) : own
}
