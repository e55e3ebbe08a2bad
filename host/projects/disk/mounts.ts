import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'

/** Where a disk hangs in the folder tree, and the device that shows there without it. */
export interface MountPoint {
  path: string
  outerDevice: number
}

const deviceOf = async (path: string) => (await stat(path)).dev

/** The disk that a folder lies on; null for the system's own. */
export async function mountPointOf(folder: string): Promise<MountPoint | null> {
  const device = await deviceOf(folder)
  for (let path = folder; dirname(path) !== path; path = dirname(path)) {
    const outerDevice = await deviceOf(dirname(path))
    if (outerDevice !== device) return { path, outerDevice }
  }
  return null
}

/** Without its disk, the mount point is gone or an empty folder of the disk around it. */
export const isMounted = ({ path, outerDevice }: MountPoint): Promise<boolean> =>
  deviceOf(path).then(
    (device) => device !== outerDevice,
    () => false,
  )
