import type { EditorState } from '@/common/project'
import { audioActions } from '../actions/audio'
import { batchActions } from '../actions/batch'
import { captionActions } from '../actions/captions'
import { clipActions } from '../actions/clips'
import { colourActions, trackingActions } from '../actions/colour'
import { compositionActions } from '../actions/compositions'
import { copyActions } from '../actions/copies'
import { cutActions } from '../actions/cuts'
import { effectActions } from '../actions/effects'
import { fieldActions } from '../actions/fields'
import { graphicActions } from '../actions/graphics'
import { importActions } from '../actions/imports'
import { keyframeActions } from '../actions/keyframes'
import { markerActions } from '../actions/markers'
import { maskActions } from '../actions/masks'
import { binActions, mediaActions } from '../actions/media'
import { moveActions } from '../actions/move'
import { multicamActions } from '../actions/multicam'
import { precomposeActions } from '../actions/precompose'
import { projectActions } from '../actions/project'
import { propsActions } from '../actions/props'
import { rangeActions } from '../actions/ranges'
import { renderedActions } from '../actions/rendered'
import { selectionActions } from '../actions/selection'
import { sourceActions } from '../actions/source'
import { speedActions } from '../actions/speed'
import { trackActions } from '../actions/tracks'
import { trimActions } from '../actions/trim'
import { viewActions } from '../actions/view'
import { type ActionDefinition, step } from './definition'

const families = {
  ...audioActions,
  ...batchActions,
  ...captionActions,
  ...clipActions,
  ...colourActions,
  ...trackingActions,
  ...compositionActions,
  ...copyActions,
  ...cutActions,
  ...effectActions,
  ...fieldActions,
  ...graphicActions,
  ...importActions,
  ...keyframeActions,
  ...markerActions,
  ...maskActions,
  ...binActions,
  ...mediaActions,
  ...moveActions,
  ...multicamActions,
  ...precomposeActions,
  ...projectActions,
  ...propsActions,
  ...rangeActions,
  ...renderedActions,
  ...selectionActions,
  ...sourceActions,
  ...speedActions,
  ...trackActions,
  ...trimActions,
  ...viewActions,
}

/** Loading and restoring replace the whole project: nobody else may do that to it. */
const NEVER_REMOTE = new Set<string>(['LOAD_PROJECT', 'RESTORE_FULL_STATE'])

/** Every change of the open project: how it works, what undo makes of it, and its name in the history. */
export const editorActions = {
  ...families,
  /** An edit of someone else who works on the project; only edits, never their view. */
  APPLY_REMOTE_OPERATION: step((state, { type, payload }: { type: string; payload?: unknown }) => {
    const definition = Object.hasOwn(families, type)
      ? (families[type as keyof typeof families] as ActionDefinition)
      : null
    const isEdit = definition && definition.undo !== 'none' && !NEVER_REMOTE.has(type)
    return isEdit ? definition.reduce(state, payload) : state
  }, 'Änderung von anderen'),
  /** An edit of one composition, whichever is open: the reducer carries it there. */
  IN_COMPOSITION: step(
    (state, _: { compositionId: string; action: { type: string; payload?: unknown } }) => state,
    'Änderung in einer Komposition',
  ),
}

export type ActionType = keyof typeof editorActions

export type ActionPayload<Type extends ActionType> =
  (typeof editorActions)[Type] extends ActionDefinition<infer Payload> ? Payload : never

type ActionOf<Type extends ActionType> =
  undefined extends ActionPayload<Type>
    ? { type: Type; payload?: ActionPayload<Type> }
    : { type: Type; payload: ActionPayload<Type> }

/** One change of the open project. */
export type EditorAction = { [Type in ActionType]: ActionOf<Type> }[ActionType] & {
  /** What it makes has the same ids wherever it is done again: later changes name them. */
  idSeed?: string
  /**
   * Captions and the like go with the pictures that it changes: all of them, since who edits by words has no hand to move
   * them, or none. Left out, it is what tracks with Sync Lock hold.
   */
  takesAlong?: boolean
}

/** A run lays all that it makes where it belongs. */
export const ofRun = (action: EditorAction, { by }: { by?: string }): EditorAction =>
  by === 'run' ? { takesAlong: false, ...action } : action

export const definitionOf = (type: string): ActionDefinition | undefined =>
  Object.hasOwn(editorActions, type) ? (editorActions[type as ActionType] as ActionDefinition) : undefined

export const placesAll = ({ type }: Pick<EditorAction, 'type'>) => definitionOf(type)?.placesAll === true

export const leavesAll = (state: EditorState, { type, payload }: EditorAction) =>
  definitionOf(type)?.leavesAll?.(payload, state) ?? false

interface Named {
  clipId?: string
  clipIds?: readonly string[]
  moves?: readonly Named[]
}

/** The clips that a change names. */
export const namedIn = (payload: unknown): string[] => {
  const { clipId, clipIds = [], moves = [] } = (payload ?? {}) as Named
  return [...(clipId ? [clipId] : []), ...clipIds, ...moves.flatMap(namedIn)]
}

type PayloadFor<Type extends ActionType> = { [One in Type]: ActionPayload<One> }[Type]

export const actionWith = <Type extends ActionType>(
  type: Type,
  ...[payload]: undefined extends PayloadFor<Type>
    ? [payload?: PayloadFor<Type>]
    : [payload: PayloadFor<Type>]
) => ({ type, payload }) as EditorAction
