import { access } from 'node:fs/promises'
import { basename, dirname, join, resolve, sep } from 'node:path'
import { succeeds } from '@/common/async'
import { fitFileName } from '@/common/names'

/** Whether a path is the folder itself or lies below it; both are made absolute, links stay unfollowed. */
export function isEqualOrUnder(path: string, folder: string): boolean {
  if (!path || !folder) return false
  const [inner, outer] = [resolve(path), resolve(folder)]
  return inner === outer || inner.startsWith(outer.endsWith(sep) ? outer : outer + sep)
}

/** Identifiers that become names of files or folders must not lead anywhere else. */
export const isPlainFileName = (name: unknown): name is string =>
  typeof name === 'string' && /^[^/\\\0]+$/.test(name) && name !== '.' && name !== '..'

export const pathExists = async (path: string): Promise<boolean> => succeeds(access(path))

/** A file beside another one, whose name may be as long as names can be. */
export const besideFile = (path: string, suffix: string) =>
  join(dirname(path), fitFileName(basename(path), suffix))

export const pythonIn = (environment: string) =>
  join(environment, ...(process.platform === 'win32' ? ['Scripts', 'python.exe'] : ['bin', 'python']))
