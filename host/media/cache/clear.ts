import type { Stats } from 'node:fs'
import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import { ensureFolder, messageOf } from '@/host/ground'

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
      await ensureFolder(path)
      deletedCount++
    } catch (error) {
      console.error(`[CacheManager] Could not clear ${name}:`, messageOf(error))
    }
  }
  return { success: true, deletedCount }
}

/** A read marks a file on most disks; where it does not, its writing counts. */
const lastUse = ({ atimeMs, mtimeMs }: Stats) => Math.max(atimeMs, mtimeMs)

/**
 * Removes what nobody has looked at for a month, and then the longest unused files until the rest keeps to the
 * limit. All of it can be made again.
 */
export async function tidyCache(
  projectPath: string,
  { maxBytes = Number.POSITIVE_INFINITY, maxAgeDays = 30 } = {},
): Promise<{ deletedCount: number }> {
  const cache = join(projectPath, 'cache')
  const names = (await readdir(cache).catch(() => [])).filter((name) => !LASTING.has(name))
  const files: { path: string; size: number; usedAt: number }[] = []
  const look = async (path: string) => {
    const info = await lstat(path)
    if (info.isDirectory()) for (const name of await readdir(path)) await look(join(path, name))
    else files.push({ path, size: info.size, usedAt: lastUse(info) })
  }
  for (const name of names) await look(join(cache, name))

  const oldest = Date.now() - maxAgeDays * 24 * 60 * 60 * 1000
  let bytes = files.reduce((sum, { size }) => sum + size, 0)
  let deletedCount = 0
  for (const { path, size, usedAt } of files.toSorted((a, b) => a.usedAt - b.usedAt)) {
    if (usedAt >= oldest && bytes <= maxBytes) break
    await rm(path, { force: true })
    bytes -= size
    deletedCount++
  }
  return { deletedCount }
}
