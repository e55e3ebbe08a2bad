import type { Change } from './changes'

export type CollaborationRole = 'owner' | 'editor' | 'reviewer' | 'viewer'

export const COLLABORATION_ROLES: readonly CollaborationRole[] = ['owner', 'editor', 'reviewer', 'viewer']

/** Replace the project, or say what it is: the owner's alone. */
const OWNERS_ALONE: ReadonlySet<string> = new Set([
  'LOAD_PROJECT',
  'RESTORE_FULL_STATE',
  'SET_PROJECT_NAME',
  'SET_CANVAS_SETTINGS',
])
const REVIEW: ReadonlySet<string> = new Set([
  'ADD_MARKER',
  'UPDATE_MARKER',
  'ADD_CLIP_MARKER',
  'ADD_REVIEW_COMMENT',
  'RESOLVE_REVIEW_COMMENT',
  'DELETE_REVIEW_COMMENT',
])

/** Whether somebody in this role may send a change of this type. */
export function canPerform(role: string, type: string): boolean {
  if (role === 'owner') return true
  if (role === 'editor') return !OWNERS_ALONE.has(type)
  return role === 'reviewer' && REVIEW.has(type)
}

/** Markers stand in their composition. */
const isOfMarkers = ({ inside = {}, ...rest }: Change): boolean =>
  Object.keys(rest).length === 0 &&
  Object.values(inside).every(
    ({ inside: fields = {}, ...other }) =>
      Object.keys(other).length === 0 && Object.keys(fields).every((field) => field === 'markers'),
  )

/** The name of a change is a claim; what it touches is a fact. */
export const mayChange = (role: string, type: string, change: Change): boolean =>
  canPerform(role, type) &&
  (role !== 'reviewer' ||
    Object.entries(change.inside ?? {}).every(
      ([field, inner]) => field === 'reviewComments' || (field === 'compositions' && isOfMarkers(inner)),
    ))
