import { accessSync, constants, existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { attempt, messageOf } from '@/common/basics'
import { SYSTEM_REASONS } from '@/common/reasons'
import type { Failure } from '@/common/results'

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code

/** For a file that need not be there: it is null then, and all else still fails. */
export function unlessMissing(error: unknown): null {
  if (codeOf(error) === 'ENOENT') return null
  throw error
}

/** A copy or move names both its files: where the one can be read, the other is at fault. */
function placeOf({ path, dest }: NodeJS.ErrnoException & { dest?: string }): string | undefined {
  if (!path || !dest) return path
  return attempt(() => {
    accessSync(path, constants.R_OK)
    return dest
  }, path)
}

/** Without its folder nobody knows a file: the outermost thing that is gone says more. */
function outermostMissing(path: string): string {
  const parent = dirname(path)
  return parent === path || existsSync(parent) ? path : outermostMissing(parent)
}

/** Why something failed, in words that can be shown. */
export function reasonOf(error: unknown): string {
  const code = codeOf(error) ?? ''
  const { syscall } = (error ?? {}) as NodeJS.ErrnoException
  // A program that can't be started is no file of the user's.
  if (!Object.hasOwn(SYSTEM_REASONS, code) || syscall?.startsWith('spawn')) return messageOf(error)
  // Files are written beside their place first.
  const file = placeOf((error ?? {}) as NodeJS.ErrnoException)?.replace(/\.(part-|tmp\.)[\w-]+$/, '')
  const path = file && code === 'ENOENT' && syscall !== 'mkdir' ? outermostMissing(file) : file
  if (code === 'ENOENT' && syscall === 'mkdir')
    return `Der Ordner „${path}“ lässt sich nicht anlegen. (${code})`
  return `${SYSTEM_REASONS[code]!(path)} (${code})`
}

/** The answer of an operation that did not work out. */
export const failed = (error: unknown): Failure => ({
  success: false,
  error: reasonOf(error),
})
