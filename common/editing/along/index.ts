import type { EditorState } from '@/common/project'
import { captionsBack } from './captionsBack'
import { chaptersAlong } from './chapters'
import { groupsAlong } from './groups'
import { layAlong } from './lay'
import { placesAlong } from './things'
import { volumesAlong } from './volumes'

interface Edit {
  type: string
  payload?: unknown
  takesAlong?: boolean
}

interface Named {
  clipId?: string
  clipIds?: readonly string[]
  moves?: readonly Named[]
}

export const namedIn = (payload: unknown): string[] => {
  const { clipId, clipIds = [], moves = [] } = (payload ?? {}) as Named
  return [...(clipId ? [clipId] : []), ...clipIds, ...moves.flatMap(namedIn)]
}

/** Ranges are cut out of all tracks that are meant. All others show and play the same where it was, in other clips. */
const PLACED = new Set([
  'EXTRACT_RANGE',
  'LIFT_RANGE',
  'MERGE_CLIPS',
  'HEAL_THROUGH_EDIT',
  'PRECOMPOSE_CLIPS',
  'FLATTEN_COMPOSITION',
  'CREATE_MULTICAM_SEQUENCE',
  'RECORD_MULTICAM_CUT',
  'FLATTEN_MULTICAM',
  'REPLACE_WITH_RENDER',
  'RESTORE_RENDERED_CLIP',
])

export const placesAll = ({ type }: { type: string }) => PLACED.has(type)

/** By hand these leave a gap, or change what is seen between two cuts: nothing else is meant. */
const LEAVING = new Set([
  'LIFT_RANGE',
  'CLEAR_TRACK',
  'DELETE_TRACK',
  'ROLL_EDIT',
  'SLIP_CLIP',
  'SET_TIME_REMAP',
])
const DELETING = new Set(['DELETE_CLIP', 'DELETE_SELECTED_CLIPS'])

export const leavesAll = ({ rippleMode }: EditorState, { type, payload }: Edit) =>
  LEAVING.has(type) ||
  (DELETING.has(type) && !((payload as { forceRipple?: boolean } | undefined)?.forceRipple ?? rippleMode))

/**
 * What lies in the film's time and is no clip of the main track goes with the pictures that an edit has moved. Who edits
 * by words has no hand to move it, so that takes all along; by hand it is what Sync Lock holds, and groups.
 */
export function goesAlong(before: EditorState, after: EditorState, edit: Edit): EditorState {
  const isOther = before.activeCompositionId !== after.activeCompositionId
  if (edit.takesAlong === false || before.tracks === after.tracks || isOther) return after
  if (!edit.takesAlong && leavesAll(before, edit)) return after
  const found = placesAll(edit) ? new Map() : placesAlong(edit.takesAlong ? 'words' : 'hand', before, after)
  const places = groupsAlong(before, after, new Set(namedIn(edit.payload)), found)
  return chaptersAlong(before, volumesAlong(before, captionsBack(before, layAlong(after, places))))
}
