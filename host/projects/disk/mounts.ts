import { statSync } from 'node:fs'
import { dirname } from 'node:path'

const deviceOf = (path: string) => statSync(path).dev

/** Where the disk of a folder hangs in the folder tree; null for the system's own. */
export function mountPointOf(folder: string): string | null {
  for (let path = folder; dirname(path) !== path; path = dirname(path)) if (isMounted(path)) return path
  return null
}

/** Without its disk, the mount point is gone or an empty folder of the disk around it. */
export function isMounted(mountPoint: string): boolean {
  try {
    return deviceOf(mountPoint) !== deviceOf(dirname(mountPoint))
  } catch {
    return false
  }
}
