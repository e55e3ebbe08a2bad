import { readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { numberOr } from '@/common/basics'
import { ensureFolder, onHostEvent, readJsonFile } from '@/host/ground'
import { handleAnswering, stampAction } from '@/host/handlers'
import { cacheManager } from '@/host/media'
import { systemFolder } from '@/host/paths'
import { getFilmstrip, getWaveform } from './assetDecodes'

export function registerCacheHandlers() {
  tidyClosedProjects()
  handleAnswering('cache:getThumbnail', async (_, projectPath, assetUuid, assetPath, time) => {
    stampAction(`cache:getThumbnail ${String(assetUuid).slice(0, 12)}@${(time ?? 0).toFixed(2)}`)
    const cached = await cacheManager.getCachedThumbnail(projectPath, assetUuid, time ?? 0)
    if (cached.success) return cached
    return cacheManager.generateThumbnail(projectPath, assetUuid, assetPath, time ?? 0)
  })

  handleAnswering('cache:getWaveform', (_, projectPath, assetUuid, assetPath) => {
    stampAction(`cache:getWaveform ${String(assetUuid).slice(0, 12)}`)
    return getWaveform(projectPath, assetUuid, assetPath)
  })

  handleAnswering(
    'cache:getFilmstrip',
    (_, projectPath, assetUuid, assetPath, duration) => {
      stampAction(`cache:getFilmstrip ${String(assetUuid).slice(0, 12)}`)
      return getFilmstrip(projectPath, assetUuid, assetPath, duration)
    },
    { frames: [] },
  )

  // The frame cache belongs to no project: whoever names none means that one.
  handleAnswering('cache:clear', (_, ...[projectPath, type]: [projectPath?: string, type?: string]) =>
    projectPath ? cacheManager.clearCache(projectPath, type) : clearFrameCache(),
  )
}

const GIB = 1024 ** 3

/** When a project is closed nobody waits for its pictures. */
function tidyClosedProjects() {
  onHostEvent('projectClosed', async ({ projectPath }) => {
    const settings = await readJsonFile<{ cache_limit_gb?: unknown }>(
      join(projectPath, 'settings.json'),
    ).catch(() => null)
    const limit = numberOr(settings?.cache_limit_gb, 1)
    await cacheManager.tidyCache(projectPath, { maxBytes: limit * GIB })
    await cacheManager.removeUnheardSounds(projectPath)
  })
}

async function clearFrameCache() {
  const folder = join(systemFolder('userData'), 'cache', 'frames')
  await ensureFolder(folder)
  const names = await readdir(folder)
  for (const name of names) await rm(join(folder, name), { recursive: true, force: true })
  return { success: true as const, deletedCount: names.length }
}
