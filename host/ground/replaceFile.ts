import { randomBytes } from 'node:crypto'
import { realpath, rename, rm } from 'node:fs/promises'

/**
 * Has a file made beside its target and put in its place when it is whole: a write that breaks off, on a full
 * disk for example, takes nothing that stood there.
 */
export async function replaceFile(target: string, make: (part: string) => Promise<unknown>): Promise<void> {
  // Behind a link lies the file that is meant.
  const file = await realpath(target).catch(() => target)
  const part = `${file}.part-${randomBytes(6).toString('hex')}`
  try {
    await make(part)
    await rename(part, file)
  } catch (error) {
    await rm(part, { force: true }).catch(() => {})
    throw error
  }
}
