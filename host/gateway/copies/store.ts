import { stat, utimes } from 'node:fs/promises'
import { join } from 'node:path'
import { systemFolder } from '@/host/paths'

export const copiesFolder = () => join(systemFolder('userData'), 'upload-copies')

/** The size of a copy that is there, which from now on counts as new; null without one. */
export async function takeCopy(path: string): Promise<number | null> {
  const size = (await stat(path).catch(() => null))?.size
  if (!size) return null
  const now = new Date()
  await utimes(path, now, now).catch(() => {})
  return size
}
