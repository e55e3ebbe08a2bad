import fs from 'node:fs/promises'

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
