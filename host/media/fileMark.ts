import { createHash } from 'node:crypto'
import { stat } from 'node:fs/promises'
import type { FileMark } from '@/common/project'
import { openFile } from '@/host/ground'
import { onceForEachState } from './run/eachState'

const LOOKS = 16
const LOOK_BYTES = 4096

/** A file here and there: films of two cards can have their place, name and size in common. */
export const looksOf = onceForEachState(async (path) => {
  const file = await openFile(path)
  const hash = createHash('sha256')
  try {
    const { size } = await file.stat()
    for (let look = 0; look < LOOKS; look++) {
      const from = Math.floor((Math.max(0, size - LOOK_BYTES) * look) / (LOOKS - 1))
      hash.update((await file.read(Buffer.alloc(LOOK_BYTES), 0, LOOK_BYTES, from)).buffer)
    }
  } finally {
    await file.close()
  }
  return hash.digest('hex')
})

export async function markFile(path: string): Promise<FileMark> {
  const { size, mtimeMs } = await stat(path)
  return { size, time: Math.round(mtimeMs), looks: await looksOf(path) }
}

/** Copies, unpacked projects and sticks give a file another time: then its content decides. */
export async function isMarkedFile(path: string, { size, time, looks }: FileMark): Promise<boolean> {
  const now = await stat(path)
  return now.size === size && (Math.round(now.mtimeMs) === time || (await looksOf(path)) === looks)
}
