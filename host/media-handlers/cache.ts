/*
 * Answers requests for thumbnails, waveforms and filmstrips and keeps their files from filling the
 * disk. Waveforms and filmstrips go through the queues of assetDecodes, while thumbnails are
 * looked up and made right here. Files are removed in two ways: by size when a project closes, and
 * by age across the projects that aren't open when a clear request names no project.
 */
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { numberOr } from '@/common/basics'
import { ensureFolder, onHostEvent, readJsonFile } from '@/host/ground'
import { handleAnswering, stampAction } from '@/host/handlers'
import { cacheManager } from '@/host/media'
import { systemFolder } from '@/host/paths'
import { projectManager } from '@/host/projects'
import { getFilmstrip, getWaveform } from './assetDecodes'

export function registerCacheHandlers() {
  // Registering also starts listening for closed projects.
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

  // With a path only that project is cleared, if wanted just one type of its cache.
  handleAnswering('cache:clear', (_, ...[projectPath, type]: [projectPath?: string, type?: string]) =>
    projectPath ? cacheManager.clearCache(projectPath, type) : clearUnused(),
  )
}

const GIB = 1024 ** 3

/** When a project is closed nobody waits for its pictures. */
function tidyClosedProjects() {
  onHostEvent('projectClosed', async ({ projectPath }) => {
    // A project without readable settings is no error; the limit then falls back to 1.
    const settings = await readJsonFile<{ cache_limit_gb?: unknown }>(
      join(projectPath, 'settings.json'),
    ).catch(() => null)
    const limit = numberOr(settings?.cache_limit_gb, 1)
    // The setting is in GiB, so a limit of 2 allows 2,147,483,648 bytes.
    await cacheManager.tidyCache(projectPath, { maxBytes: limit * GIB })
    await cacheManager.removeUnheardSounds(projectPath)
  })
}

/** Of all projects, what nobody has looked at or heard today. Pages may still show the rest, and the open ones. */
async function clearUnused() {
  const frames = join(systemFolder('userData'), 'cache', 'frames')
  // These frames go whatever their age, and the empty folder is made again at once.
  await rm(frames, { recursive: true, force: true })
  await ensureFolder(frames)
  let deletedCount = 0
  for (const { path } of (await projectManager.listAllProjects()).projects) {
    // A project with a lock counts as open and is skipped whole, its sounds included.
    if ((await projectManager.checkLock(path)).exists) continue
    deletedCount += (await cacheManager.tidyCache(path, { maxAgeDays: 1 })).deletedCount
    // Removed sounds don't add to deletedCount.
    await cacheManager.removeUnheardSounds(path)
  }
  return { success: true as const, deletedCount }
}
