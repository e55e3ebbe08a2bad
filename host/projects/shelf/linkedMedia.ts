import { realpath, stat } from 'node:fs/promises'
import { dirname, extname, join } from 'node:path'
import {
  type AssetIndex,
  type AssetRecord,
  buildMediaItemsFromAssets,
  type MediaItem,
} from '@/common/project'
import { ensureFolder, isEqualOrUnder, writeJsonFile } from '@/host/ground'
import { validatePath } from '@/host/paths'
import { calculateChecksum } from '../assets/assetFile'
import { loadIndex } from '../assets/assetIndex'
import { mendIndex } from '../assets/mendIndex'
import { ASSET_INDEX, MEDIA_FOLDERS } from '../disk/layout'
import { loadTimeline } from '../timeline/timelineManager'
import { type CopyProgress, copyBytes } from './copyTree'

interface LinkedMedium {
  item: MediaItem
  from: string
  /** Where it lies in a project that holds it. */
  place: string
  size: number
}

/** Media that a project plays from other folders, or from its own behind a link; without those whose files are away. */
export async function linkedMedia(
  projectPath: string,
): Promise<{ index: AssetIndex; media: LinkedMedium[]; bytes: number }> {
  const index = await loadIndex(projectPath)
  const loaded = await loadTimeline(projectPath)
  const { mediaItems } = buildMediaItemsFromAssets({
    projectPath,
    assetsIndex: index.assets,
    timeline: loaded.success ? loaded.timeline : {},
  })
  const found = mediaItems.map(async (item): Promise<LinkedMedium[]> => {
    const { id, type, path } = item
    const from = path ?? ''
    try {
      // The project may have come from somebody else, and name what else the user has.
      const real = await realpath(await validatePath(from))
      const info = await stat(real)
      if (isEqualOrUnder(real, projectPath) || !info.isFile()) return []
      const place = index.assets[id]?.local_path ?? `${MEDIA_FOLDERS[type]}/${id}${extname(from)}`
      return [{ item, from, place, size: info.size }]
    } catch {
      // Its disk is away: whoever opens the copy is told.
      return []
    }
  })
  const media = (await Promise.all(found)).flat()
  return { index, media, bytes: media.reduce((sum, { size }) => sum + size, 0) }
}

/** Has a copy hold them itself: it opens at any computer. */
export async function takeAlong(
  folder: string,
  { index, media }: Awaited<ReturnType<typeof linkedMedia>>,
  progress: CopyProgress,
) {
  const assets: Record<string, Partial<AssetRecord>> = { ...index.assets }
  for (const { item, from, place, size } of media) {
    const file = join(folder, place)
    await ensureFolder(dirname(file))
    await copyBytes(from, file, progress)
    // What could not be copied into the project is known to its timeline alone.
    const { name, type, duration, width, height, fps } = item
    const { [item.id]: record = { filename: name, type, duration, width, height, fps, size } } = assets
    if (record.local_path) continue
    const checksum = await calculateChecksum(file)
    const own = { storage: 'internal', local_path: place, original_path: from, linked_path: from } as const
    assets[item.id] = { ...record, ...own, checksum }
  }
  await ensureFolder(join(folder, 'assets'))
  await writeJsonFile(join(folder, ASSET_INDEX), mendIndex({ ...index, assets })?.index, {
    writeBackup: false,
  })
}
