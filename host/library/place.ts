/*
 * Settles which ids, kinds and roles the library accepts and where its folders lie. Both folder
 * functions check the id before they join it to a path, so callers may pass on unchecked values.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

export const KINDS = ['reference_analysis', 'target_analysis', 'editing_plan', 'editing_style'] as const
export const ROLES = ['video', 'reference_video', 'target_video', 'edited_video'] as const

/**
 * Without dots and slashes an id can't lead out of its parent folder.
 */
const IDENTIFIER = /^[a-z\d-]{8,64}$/

export const isIdentifier = (id: unknown): id is string => typeof id === 'string' && IDENTIFIER.test(id)

/**
 * Time in base 36, a hyphen and eight hex digits, which fits the pattern above.
 */
export const newIdentifier = () => `${Date.now().toString(36)}-${randomBytes(4).toString('hex')}`

export const libraryRoot = (userData: string) => join(userData, 'library')

export function itemFolder(userData: string, id: unknown): string {
  if (!isIdentifier(id)) throw new Error(`invalid library id: ${id}`)
  return join(libraryRoot(userData), id)
}

/** Begins with a dot, so that no listing takes it for an item. */
export function pendingFolder(userData: string, runId: unknown): string {
  if (!isIdentifier(runId)) throw new Error(`invalid run id: ${runId}`)
  return join(libraryRoot(userData), '.pending', runId)
}
