import { randomBytes } from 'node:crypto'
import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
import { ensureFolderOf } from './ensureFolder'
import { fileToReplace } from './ownPlace'
import { besideFile } from './paths'

/** Work that makes a file or folder: when it breaks off, nothing is left there. */
export async function makeWhole<Made>(path: string, make: () => Promise<Made>): Promise<Made> {
  return make().catch(async (error) => {
    await rm(path, { recursive: true, force: true }).catch(() => {})
    throw error
  })
}

/**
 * Has a file made beside its target and put in its place when it is whole: a write that breaks off, on a full
 * disk for example, takes nothing that stood there.
 */
export async function replaceFile(
  target: string,
  make: (part: string) => Promise<unknown>,
  /** The name until the file is whole: some programs write by its ending. */
  partOf = (file: string) => besideFile(file, `.part-${randomBytes(6).toString('hex')}`),
): Promise<void> {
  const file = await fileToReplace(target)
  const part = partOf(file)
  await ensureFolderOf(part)
  await makeWhole(part, async () => {
    await make(part)
    await rename(part, file)
  })
}

/** Likewise for short texts, while everything else waits. */
export function replaceFileNow(target: string, text: string) {
  const part = `${target}.tmp`
  mkdirSync(dirname(target), { recursive: true })
  try {
    // Without this a power failure can leave the new name on an empty file.
    writeFileSync(part, text, { flush: true })
    renameSync(part, target)
  } catch (error) {
    rmSync(part, { force: true })
    throw error
  }
}
