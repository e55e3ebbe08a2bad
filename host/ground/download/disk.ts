import { freeBytes } from '../freeBytes'
import { DownloadError } from './errors'

/** Left free besides what is loaded, so that the system stays usable. */
const HEADROOM = 256 * 1024 ** 2

const gigabytes = (bytes: number) => (bytes / 1e9).toFixed(1)

/** Fails before anything is loaded when the volume can't take it. Unknown sizes refuse nothing. */
export async function requireFreeDisk(folder: string, what: string, bytes: number): Promise<void> {
  const free = bytes > 0 ? await freeBytes(folder) : null
  const needed = bytes + HEADROOM
  if (free === null || free >= needed) return
  throw new DownloadError(
    'ENOSPC_PREFLIGHT',
    `Not enough free disk for ${what}: need ~${gigabytes(needed)} GB, have ${gigabytes(free)} GB free.`,
  )
}
