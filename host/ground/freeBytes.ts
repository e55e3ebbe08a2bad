import { statfs } from 'node:fs/promises'

/** What the user may still write on a folder's volume; null when the system can't tell. */
export async function freeBytes(folder: string): Promise<number | null> {
  try {
    const { bavail, bsize } = await statfs(folder)
    return bavail * bsize
  } catch {
    return null
  }
}
