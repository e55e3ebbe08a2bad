import { realpath } from 'node:fs/promises'
import { resolve } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { diskBehind } from './links'
import { diskOf } from './mounts'
import { inTurn } from './turns'

export { askDisksInTurn } from './everywhere'

const SOON_MS = 1000

/**
 * Asks the file system one short question about a path. Disks other than the system's own are asked one question at a
 * time: where one sleeps or has gone, only what is wanted from it waits, and fails after a while.
 */
export const atDisk = async <T>(path: string, ask: () => Promise<T>): Promise<T> =>
  inTurn(await diskBehind(resolve(path)), ask)

/** The same for what somebody waits for who can do without: null also where the disk would have to wake up first. */
export const soonAtDisk = <T>(path: string, ask: () => Promise<T>): Promise<T | null> =>
  Promise.race([atDisk(path, ask), sleep(SOON_MS, null, { ref: false })]).catch(() => null)

/** The disk that a file or folder lies on; null for those of the system and the user's home, and for what is gone. */
export const diskAt = (path: string): Promise<string | null> =>
  atDisk(path, () => realpath(path).catch(() => null)).then((real) => real && diskOf(real))
