import { accessSync, constants, existsSync } from 'node:fs'
import { dirname } from 'node:path'
import { messageOf } from '@/common/basics'
import type { Failure } from '@/common/results'

export const codeOf = (error: unknown): string | undefined => (error as NodeJS.ErrnoException | null)?.code

/** What the system's refusals mean for the person in front of it. */
const REASONS: Readonly<Record<string, (path: string) => string>> = {
  ENOSPC: () => 'Der Datenträger ist voll.',
  EDQUOT: () => 'Dein Speicherplatz auf diesem Datenträger ist aufgebraucht.',
  EROFS: () => 'Der Datenträger ist schreibgeschützt.',
  EACCES: (path) => `Es fehlt die Berechtigung für ${path}.`,
  EPERM: (path) => `Es fehlt die Berechtigung für ${path}.`,
  ENOENT: (path) => `Es fehlt ${path}. Wurde es verschoben oder ein Laufwerk entfernt?`,
  EEXIST: (path) => `Es gibt schon ${path}.`,
  EISDIR: (path) => `Ein Ordner liegt, wo eine Datei hingehört: ${path}.`,
  ENOTDIR: (path) => `Eine Datei liegt, wo ein Ordner hingehört: ${path}.`,
  ELOOP: (path) => `Die Verknüpfung ${path} führt im Kreis.`,
  EIO: () => 'Der Datenträger antwortet nicht mehr richtig.',
  ENODEV: () => 'Das Laufwerk wurde entfernt.',
  ENXIO: () => 'Das Laufwerk wurde entfernt.',
  ESTALE: () => 'Das Netzlaufwerk ist nicht mehr verbunden.',
  ENAMETOOLONG: () => 'Der Name ist zu lang für diesen Datenträger.',
}

/** A copy or move names both its files: where the one can be read, the other is at fault. */
function placeOf({ path, dest }: NodeJS.ErrnoException & { dest?: string }): string | undefined {
  if (!path || !dest) return path
  try {
    accessSync(path, constants.R_OK)
    return dest
  } catch {
    return path
  }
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
  if (!Object.hasOwn(REASONS, code) || syscall?.startsWith('spawn')) return messageOf(error)
  // Files are written beside their place first.
  const file = placeOf((error ?? {}) as NodeJS.ErrnoException)?.replace(/\.part-[\w-]+$/, '')
  const path = file && code === 'ENOENT' && syscall !== 'mkdir' ? outermostMissing(file) : file
  if (code === 'ENOENT' && syscall === 'mkdir')
    return `Der Ordner „${path}“ lässt sich nicht anlegen. (${code})`
  return `${REASONS[code]!(path ? `„${path}“` : 'eine Datei')} (${code})`
}

/** The answer of an operation that did not work out. */
export const failed = (error: unknown): Failure => ({
  success: false,
  error: reasonOf(error),
})
