import { clipActions } from '../actions/clips'
import { compositionActions } from '../actions/compositions'
import { cutActions } from '../actions/cuts'
import { fieldActions } from '../actions/fields'
import { markerActions } from '../actions/markers'
import { binActions, mediaActions } from '../actions/media'
import { moveActions } from '../actions/move'
import { projectActions } from '../actions/project'
import { propsActions } from '../actions/props'
import { rangeActions } from '../actions/ranges'
import { selectionActions } from '../actions/selection'
import { speedActions } from '../actions/speed'
import { trackActions } from '../actions/tracks'
import { trimActions } from '../actions/trim'
import { viewActions } from '../actions/view'
import type { ActionDefinition } from './definition'

/** Every change of the open project: how it works, what undo makes of it, and its name in the history. */
export const editorActions = {
  ...clipActions,
  ...compositionActions,
  ...cutActions,
  ...fieldActions,
  ...markerActions,
  ...binActions,
  ...mediaActions,
  ...moveActions,
  ...projectActions,
  ...propsActions,
  ...rangeActions,
  ...selectionActions,
  ...speedActions,
  ...trackActions,
  ...trimActions,
  ...viewActions,
}

export type ActionType = keyof typeof editorActions

export type ActionPayload<Type extends ActionType> =
  (typeof editorActions)[Type] extends ActionDefinition<infer Payload> ? Payload : never

/** An action whose payload the compiler checks. */
export type TypedAction = {
  [Type in ActionType]: { type: Type; payload: ActionPayload<Type> }
}[ActionType]

export const definitionOf = (type: string): ActionDefinition | undefined =>
  Object.hasOwn(editorActions, type) ? (editorActions[type as ActionType] as ActionDefinition) : undefined

/** Writes an action with its payload checked: `action('DELETE_CLIP', { clipId })`. */
export function action<Type extends ActionType>(
  type: Type,
  ...payload: undefined extends ActionPayload<Type> ? [ActionPayload<Type>?] : [ActionPayload<Type>]
): { type: Type; payload?: ActionPayload<Type> } {
  return payload.length ? { type, payload: payload[0] } : { type }
}
