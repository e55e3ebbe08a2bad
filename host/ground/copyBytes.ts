import { constants, createWriteStream } from 'node:fs'
import { copyFile, rm, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { succeeds } from '@/common/async'
import { largestFileIn } from './freeBytes'
import { openFile } from './readFile'

export interface CopyProgress {
  onBytes?(bytes: number): void
  signal?: AbortSignal
}

/**
 * Where the file system can, both share their bytes until one changes. Others are copied piece by piece: Node has four
 * threads for all files, and a few films copied as a whole would hold up everybody else.
 */
export async function copyBytes(from: string, to: string, { onBytes, signal }: CopyProgress = {}) {
  const { size } = await stat(from)
  // Copying would go on for minutes, up to the last byte that a stick takes.
  if (size > (await largestFileIn(dirname(to))))
    throw Object.assign(new Error(`EFBIG: file too large, copyfile '${from}'`), { code: 'EFBIG' })
  const isShared = await succeeds(copyFile(from, to, constants.COPYFILE_FICLONE_FORCE))
  if (isShared) return onBytes?.(size)
  await rm(to, { force: true })
  const reading = (await openFile(from)).createReadStream({ highWaterMark: 1024 * 1024 })
  reading.on('data', ({ length }) => onBytes?.(length))
  await pipeline(reading, createWriteStream(to, { flags: 'wx' }), { signal })
}
