import { realpath, stat } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import { mediaKindOf } from '@/common/media'
import {
  type AssetIndex,
  type AssetRecord,
  buildMediaItemsFromAssets,
  type MediaItem,
} from '@/common/project'
import { ensureFolder, isEqualOrUnder, writeJsonFile } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { loadIndex } from '../assets/assetIndex'
import { mendIndex } from '../assets/mendIndex'
import { ASSET_INDEX, MEDIA_FOLDERS } from '../disk/layout'
import { loadTimeline } from '../timeline/timelineManager'
import { type CopyProgress, copyBytes } from './copyTree'

interface LinkedMedium {
  from: string
  /** Where it lies in a project that holds it. */
  place: string
  size: number
}

export interface LinkedMedia {
  /** Without those whose files are away. */
  media: LinkedMedium[]
  /** The names of those. */
  away: string[]
  /** Of a project that holds them. */
  index: AssetIndex | undefined
  bytes: number
}

export async function linkedMedia(projectPath: string): Promise<LinkedMedia> {
  const index = await loadIndex(projectPath)
  const loaded = await loadTimeline(projectPath)
  const { mediaItems } = buildMediaItemsFromAssets({
    projectPath,
    assetsIndex: index.assets,
    timeline: loaded.success ? loaded.timeline : {},
  })
  const assets: Record<string, Partial<AssetRecord>> = { ...index.assets }
  const away: string[] = []
  const take = async ({ id, path, type, name, duration, width, height, fps }: MediaItem) => {
    // What could not be copied into the project is known to its timeline alone.
    const { [id]: record = { filename: name, type, duration, width, height, fps } } = assets
    const from = path ?? ''
    if (record.local_path) return []
    try {
      // The project may have come from somebody else, and name what else the user has.
      const real = await realpath(await validatePath(from))
      const info = await stat(real)
      if (isEqualOrUnder(real, projectPath) || !info.isFile() || !mediaKindOf(real)) return []
      const place = `${MEDIA_FOLDERS[type]}/${id}${extname(from)}`
      const own = { storage: 'internal', local_path: place, original_path: from, linked_path: from } as const
      assets[id] = { ...record, ...own, size: info.size }
      return [{ from, place, size: info.size }]
    } catch {
      away.push(name)
      return []
    }
  }
  const media = (await Promise.all(mediaItems.map(take))).flat()
  const bytes = media.reduce((sum, { size }) => sum + size, 0)
  return { media, away, index: mendIndex({ ...index, assets })?.index, bytes }
}

/** Has a copy hold them itself: it opens at any computer. */
export async function takeAlong(folder: string, { index, media }: LinkedMedia, progress: CopyProgress) {
  for (const { from, place } of media) {
    await ensureFolder(dirname(join(folder, place)))
    await copyBytes(from, join(folder, place), progress)
  }
  await ensureFolder(join(folder, 'assets'))
  await writeJsonFile(join(folder, ASSET_INDEX), index, { writeBackup: false })
}
