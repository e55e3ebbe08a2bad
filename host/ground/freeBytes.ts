import { constants } from 'node:fs'
import fs from 'node:fs/promises'
import { dirname } from 'node:path'
import { succeeds } from '@/common/async'
import { SYSTEM_REASONS } from '@/common/reasons'

/** What the user may still write on a folder's volume; null when the system can't tell. */
export const freeBytes = (folder: string): Promise<number | null> =>
  fs.statfs(folder).then(
    ({ bavail, bsize }) => bavail * bsize,
    () => null,
  )

/** As Linux names it. */
const FAT = 0x4d44
const LARGEST_ON_FAT = 2 ** 32 - 1

/** How large one file can become on a folder's volume, as far as the system tells. */
export const largestFileIn = (folder: string): Promise<number> =>
  fs.statfs(folder).then(
    ({ type }) => (type === FAT ? LARGEST_ON_FAT : Number.POSITIVE_INFINITY),
    () => Number.POSITIVE_INFINITY,
  )

export class NoRoomError extends Error {}

/** Refuses at once what a folder's volume can't take: writing would go on for minutes, up to the last byte that others need. */
export async function expectRoom(folder: string, file: string, bytes: number, leftFree = 0): Promise<void> {
  if (bytes > (await largestFileIn(folder))) throw new NoRoomError(`${SYSTEM_REASONS.EFBIG!(file)} (EFBIG)`)
  const free = await freeBytes(folder)
  if (free !== null && free < bytes + leftFree)
    throw new NoRoomError('Auf dem Datenträger ist zu wenig Platz. (ENOSPC)')
}

/** Has a copy share its file's bytes until one changes. Where the file system can't, there is room to write them. */
export async function shareBytes(from: string, to: string): Promise<boolean> {
  if (await succeeds(fs.copyFile(from, to, constants.COPYFILE_FICLONE_FORCE))) return true
  await fs.rm(to, { force: true })
  await expectRoom(dirname(to), from, (await fs.stat(from)).size)
  return false
}
