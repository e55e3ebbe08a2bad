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
const REVIEWED_FIELDS: ReadonlySet<string> = new Set(['markers', 'reviewComments'])

/** Whether somebody in this role may send a change of this type. */
export function canPerform(role: string, type: string): boolean {
  if (role === 'owner') return true
  if (role === 'editor') return !OWNERS_ALONE.has(type)
  return role === 'reviewer' && REVIEW.has(type)
}

/** The name of a change is a claim; what it touches is a fact. */
export const mayChange = (role: string, type: string, change: Change): boolean =>
  canPerform(role, type) &&
  (role !== 'reviewer' || Object.keys(change.inside ?? {}).every((field) => REVIEWED_FIELDS.has(field)))
