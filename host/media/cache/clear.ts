import { lstat, mkdir, readdir, rm, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import { messageOf } from '@/host/ground'

type CacheKind = 'thumbnails' | 'waveforms' | 'render'

const FOLDERS: { kind: CacheKind | null; folder: string; name: string }[] = [
  { kind: 'thumbnails', folder: 'thumbnails', name: 'thumbnails' },
  { kind: 'waveforms', folder: 'waveforms', name: 'waveforms' },
  { kind: 'render', folder: 'render_cache', name: 'render cache' },
  { kind: null, folder: 'filmstrips', name: 'filmstrips' },
]

/** Pending work and clips that the timeline plays; nobody makes them again by asking. */
const LASTING = new Set(['proxy-queue.json', 'reversed'])

/** Empties one kind of cache, or all of them. */
export async function clearCache(
  projectPath: string,
  type?: string | null,
): Promise<HandlerResult<{ deletedCount: number }>> {
  if (!projectPath) return { success: false, error: 'No project path provided' }
  let deletedCount = 0
  for (const { kind, folder, name } of FOLDERS) {
    if (type && type !== kind) continue
    const path = join(projectPath, 'cache', folder)
    try {
      await rm(path, { recursive: true, force: true })
      await mkdir(path, { recursive: true })
      deletedCount++
    } catch (error) {
      console.error(`[CacheManager] Could not clear ${name}:`, messageOf(error))
    }
  }
  return { success: true, deletedCount }
}

/** Removes cached files that nobody has written for a while. */
export async function cleanupOldCache(
  projectPath: string,
  maxAgeDays = 30,
): Promise<HandlerResult<{ deletedCount: number }>> {
  const oldest = Date.now() - maxAgeDays * 24 * 60 * 60 * 1000
  let deletedCount = 0
  const sweep = async (path: string) => {
    const info = await lstat(path)
    if (info.isDirectory()) {
      for (const name of await readdir(path)) await sweep(join(path, name))
    } else if (info.mtimeMs < oldest) {
      await unlink(path)
      deletedCount++
    }
  }
  try {
    const cache = join(projectPath, 'cache')
    for (const name of await readdir(cache)) if (!LASTING.has(name)) await sweep(join(cache, name))
    return { success: true, deletedCount }
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}
