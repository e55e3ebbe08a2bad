import type { DesktopApi } from '@/host/bridge'

/** The largest video that is read into the page's memory. */
export const READ_BYTES_UP_TO = 209_715_200

/** A file that knows where it lies on the disk. */
export type PathFile = File & { path: string }

interface FileAccess {
  stat?: DesktopApi['fs']['stat']
  readBytes?: (path: string) => Promise<ArrayBuffer>
  maxBytes?: number
}

/**
 * A video on the disk as a file of the page; null when it is gone. Large ones come without their bytes, and whoever
 * needs those reads them by the path.
 */
export async function fileFromPath(
  path: string | null | undefined,
  fileName?: string | null,
  { stat, readBytes, maxBytes = READ_BYTES_UP_TO }: FileAccess = {},
): Promise<PathFile | null> {
  if (!path || !stat) return null
  const facts = await stat(path).catch(() => null)
  // Without a length nobody could tell an unread video from an empty one.
  if (!facts?.success || facts.isFile === false || typeof facts.size !== 'number') return null
  const name = fileName || path.split(/[\\/]/).at(-1) || 'clip.mp4'
  const isRead = facts.size <= maxBytes && readBytes
  const bytes = isRead ? await readBytes(path).catch(() => null) : new ArrayBuffer(0)
  if (!bytes) return null
  const file = new File([bytes], name, { type: 'video/mp4' })
  if (!isRead) Object.defineProperty(file, 'size', { value: facts.size })
  return Object.assign(file, { path })
}
