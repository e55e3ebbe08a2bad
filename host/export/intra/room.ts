import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { AssetRecord } from '@/common/project'
import { ensureFolder, freeBytes } from '@/host/ground'
import { pruneCache } from './intraProxy'

/** What a picture point takes where every frame stands alone, close to what it was. */
const BITS_PER_PIXEL = 1.5
/** What must stay free for the user's own work. */
const LEAST_FREE = 5 * 1024 ** 3
/** No export that still runs needs them. */
const UNUSED_MS = 24 * 60 * 60 * 1000

type Facts = Pick<AssetRecord, 'duration' | 'width' | 'height' | 'fps'>

/** How large the file that exports draw from will be. */
export const expectedBytes = ({ duration, width, height, fps }: Facts) =>
  ((duration || 0) * (width || 1920) * (height || 1080) * (fps || 30) * BITS_PER_PIXEL) / 8

async function bytesIn(folder: string): Promise<number> {
  const sizes = (await readdir(folder)).map((name) => stat(join(folder, name)).then(({ size }) => size))
  return (await Promise.all(sizes)).reduce((sum, size) => sum + size, 0)
}

/** Whether a file may be made ahead of its time. An hour of a phone's footage would take the rest of many disks. */
export async function hasRoomFor(bytes: number, cacheDir: string, capBytes: number): Promise<boolean> {
  if (bytes > capBytes) return false
  await ensureFolder(cacheDir)
  await pruneCache(cacheDir, capBytes - bytes, new Set(), UNUSED_MS)
  const free = (await freeBytes(cacheDir)) ?? 0
  return (await bytesIn(cacheDir)) + bytes <= capBytes && free > bytes + LEAST_FREE
}
