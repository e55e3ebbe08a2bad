import type { EditorState } from '@/common/project'

/** 'merge' joins a quick run of the same change into one step; 'none' changes the view or reports a status. */
export type UndoRule = 'step' | 'merge' | 'none'

type Reduce<Payload> = (state: EditorState, payload: Payload) => EditorState

/** Text of the step in the history, fixed or made from the action and the states around it. */
type StepLabel<Payload> =
  | string
  | ((
      payload: Payload,
      after: EditorState | undefined,
      before: EditorState | undefined,
    ) => string | null | undefined)

export interface ActionDefinition<Payload = unknown> {
  /** Gives the very same state when there is nothing to do. */
  reduce: Reduce<Payload>
  undo: UndoRule
  /** Without one the step is named by the type's own words. */
  label?: StepLabel<Payload>
  /** Joins only actions with the same key, and none without one. */
  mergeKey?: (payload: Payload) => string | undefined
  /** Only shows something else: what was taken back can still be done again. */
  isLook?: (payload: Payload) => boolean
  placesAll?: boolean
  leavesAll?: (payload: Payload, state: EditorState) => boolean | 'slip' | 'roll'
}

/** This one cuts all tracks that are meant: all others show and play the same where it was, in other clips. */
export const placing = <Payload>(action: ActionDefinition<Payload>): ActionDefinition<Payload> => ({
  ...action,
  placesAll: true,
})

/** By hand this one leaves a gap, or changes what is seen between two cuts: what lies over the pictures isn't meant. */
export const leaving = <Payload>(
  action: ActionDefinition<Payload>,
  leavesAll: ActionDefinition<Payload>['leavesAll'] = () => true,
): ActionDefinition<Payload> => ({ ...action, leavesAll })

export const step = <Payload = undefined>(
  reduce: Reduce<Payload>,
  label?: StepLabel<Payload>,
): ActionDefinition<Payload> => ({ reduce, undo: 'step', label })

export const looking: typeof step = (reduce, label) => ({ ...step(reduce, label), isLook: () => true })

export const merging = <Payload = undefined>(
  reduce: Reduce<Payload>,
  label?: StepLabel<Payload>,
): ActionDefinition<Payload> => ({ reduce, undo: 'merge', label })

export const silent = <Payload = undefined>(reduce: Reduce<Payload>): ActionDefinition<Payload> => ({
  reduce,
  undo: 'none',
})
