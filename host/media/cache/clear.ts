import type { Stats } from 'node:fs'
import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import type { HandlerResult } from '@/common/results'
import { ensureFolder, isOwnPlace, mayFail } from '@/host/ground'

const FOLDERS: { kind: 'thumbnails' | 'waveforms' | 'render' | null; folder: string; name: string }[] = [
  { kind: 'thumbnails', folder: 'thumbnails', name: 'thumbnails' },
  { kind: 'waveforms', folder: 'waveforms', name: 'waveforms' },
  { kind: 'render', folder: 'render_cache', name: 'render cache' },
  { kind: null, folder: 'filmstrips', name: 'filmstrips' },
]

/** What is made again by asking; pending work, reversed clips and what people keep there stay. */
const REMADE: readonly RegExp[] = [
  /^thumbnails\/[^/]+\/frame_\d+(\.partial)?\.jpg$/,
  /^filmstrips\/[^/]+\/strip_\d+(\.partial)?\.jpg$/,
  /^waveforms\/[^/]+\.json$/,
]

export async function clearCache(
  projectPath: string,
  type?: string | null,
): Promise<HandlerResult<{ deletedCount: number }>> {
  if (!projectPath) return { success: false, error: 'No project path provided' }
  let deletedCount = 0
  for (const { kind, folder, name } of FOLDERS) {
    if (type && type !== kind) continue
    const path = join(projectPath, 'cache', folder)
    // One that was moved by a link may hold other things too.
    const isThere = await lstat(path).catch(() => null)
    if (isThere?.isSymbolicLink() || (isThere && !(await isOwnPlace(path, projectPath)))) continue
    await mayFail(`[CacheManager] Could not clear ${name}:`, async () => {
      await rm(path, { recursive: true, force: true })
      await ensureFolder(path)
      deletedCount++
    })
  }
  return { success: true, deletedCount }
}

const A_DAY_MS = 24 * 60 * 60 * 1000

/** Removes copies of sounds, a gigabyte an hour, that nobody has heard for a day; they are made again by asking. */
export async function removeUnheardSounds(projectPath: string): Promise<void> {
  const folder = join(projectPath, '.cache', 'conformed')
  if (!(await isOwnPlace(join(folder, 'any'), projectPath))) return
  for (const name of await readdir(folder).catch(() => [])) {
    const path = join(folder, name)
    const info = await lstat(path)
    if (info.isFile() && name.endsWith('.wav') && lastUse(info) < Date.now() - A_DAY_MS)
      await rm(path, { force: true })
  }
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
  const files: { path: string; size: number; usedAt: number }[] = []
  const look = async (inside: string) => {
    const path = join(cache, inside)
    const info = await lstat(path)
    // Never through a link: behind it lies what else its folder holds.
    if (info.isDirectory()) for (const name of await readdir(path)) await look(`${inside}/${name}`)
    else if (info.isFile() && REMADE.some((made) => made.test(inside)))
      files.push({ path, size: info.size, usedAt: lastUse(info) })
  }
  const isOwn = await isOwnPlace(join(cache, 'thumbnails'), projectPath)
  const names = isOwn ? await readdir(cache).catch(() => []) : []
  for (const name of names) await look(name)

  const oldest = Date.now() - maxAgeDays * A_DAY_MS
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
