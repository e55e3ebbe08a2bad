/*
 * Turns a search hit into an asset that the editor can use. With a desktop host, the host streams
 * the file into the project folder, registers it there and resolves its final path; without one,
 * the file is loaded into memory and lives behind an object address. Both ways start from the same
 * facts about the hit, its credit included. The result can then be made into a media item, which
 * gets an asset UUID just when the file has a path in the project.
 */
import { toLocalMediaUrl } from '@/common/media'
import type { AssetFacts, MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { newPlace } from '@/making/world/media'
import { downloadStockAsset } from './download'
import type { StockAttribution, StockItem } from './types'

export interface ImportedStockAsset extends Pick<StockItem, 'id' | 'type' | 'duration' | 'width' | 'height'> {
  name: string
  thumbnail?: string
  /** Loads in the editor; null when the file couldn't be found again. */
  url: string | null
  /** Of a file in the project. */
  assetPath?: string
  source: string
  attribution: StockAttribution
}

/**
 * For each type, the endings that are recognised in a download address and the one used when none
 * is found.
 */
const EXTENSIONS = {
  image: [/\.(jpg|jpeg|png|gif|webp)/i, '.jpg'],
  audio: [/\.(mp3|wav|ogg|m4a)/i, '.mp3'],
  video: [/\.(mp4|mov|webm|avi)/i, '.mp4'],
} as const

/**
 * Each character outside a-z and 0-9 becomes one underscore, so "Sunset & Sea!" gives
 * "Sunset___Sea_", cut at 40 characters. The pattern isn't tied to the end of the address, which
 * lets "track.MP3?x=1" yield ".mp3" in spite of its query.
 */
function placeFor({ type, title, downloadUrl }: StockItem, projectPath: string): string {
  const [known, fallback] = EXTENSIONS[type]
  const name = (title || 'stock').replace(/[^a-z0-9]/gi, '_').slice(0, 40)
  return newPlace(projectPath, type, `stock_${name}`, known.exec(downloadUrl)?.[0].toLowerCase() ?? fallback)
}

/**
 * Used just for hits that bring no license of their own; a source that isn't listed ends up with
 * an empty one.
 */
const LICENSES: Partial<Record<StockItem['source'], string>> = {
  jamendo: 'Creative Commons (Jamendo)',
  pexels: 'Pexels/Pixabay License',
  pixabay: 'Pexels/Pixabay License',
  giphy: 'GIPHY',
}

const attributionOf = ({
  source,
  user,
  artist,
  userUrl,
  sourceUrl,
  license,
}: StockItem): StockAttribution => ({
  user: user ?? artist,
  userUrl,
  sourceUrl,
  license: license || LICENSES[source] || '',
})

/** The host writes the file into the project by itself; only its address comes back here. */
async function intoProject(api: DesktopApi, item: StockItem, projectPath: string) {
  const target = placeFor(item, projectPath)
  console.log('[StockMediaService] Streaming stock asset to:', target)
  const streamed = await api.download.urlToFile(item.downloadUrl, target, projectPath)
  if (!streamed.success) throw new Error(streamed.error || 'Streaming download failed.')

  const facts = {
    duration: item.duration,
    width: item.width,
    height: item.height,
    stockSource: item.source,
    stockId: item.id,
    attribution: attributionOf(item),
  } as AssetFacts
  // The host may report another path than the one asked for, and its answer wins.
  const file = streamed.path || target
  // Registering has to follow the download, since it links the file that is already in place. The
  // UUID it returns replaces the service's id from here on.
  const registered = await api.assetAPI.import(projectPath, file, 'link', facts)
  if (!registered.success) {
    console.error('[StockMediaService] Asset import failed:', registered.error)
    throw new Error('Stock asset downloaded but could not be registered with the project.')
  }
  console.log('[StockMediaService] Stock asset imported with UUID:', registered.uuid)
  // A failed lookup doesn't fail the import: the url becomes null and the path falls back to the
  // streamed file.
  const resolved = await api.assetAPI.resolve(projectPath, registered.uuid)
  return {
    id: registered.uuid,
    url: resolved.success ? toLocalMediaUrl(resolved.path) : null,
    assetPath: resolved.success ? resolved.path : file,
    // Services tell whole seconds, and a picture would stand still for the rest.
    ...(item.type === 'video' && { duration: registered.metadata.duration ?? item.duration }),
  }
}

/** Brings a hit into the open project. */
export async function importStockAsset(
  item: StockItem,
  projectPath: string | null,
): Promise<ImportedStockAsset> {
  console.log('[StockMediaService] Importing stock asset:', item.title)
  const { source, type, duration, width, height, thumbnail, title: name } = item
  const facts = { name, type, duration, width, height, thumbnail, source, attribution: attributionOf(item) }
  const api = globalThis.desktopApi
  // Without a host no project is needed. The address made here stays valid until someone releases
  // it, which this function leaves to its caller.
  if (!api) {
    const { url } = await downloadStockAsset(item.downloadUrl, name)
    return { ...facts, id: item.id, url }
  }
  if (!projectPath)
    throw new Error(
      'Stock-Medien brauchen ein lokal gespeichertes Projekt. Speichere das Projekt zuerst, dann erneut versuchen.',
    )
  try {
    // The order of the spreads matters: for a video, the measured duration from the host has to
    // replace the one the service told, such as 7.6 instead of 8.
    return { ...facts, ...(await intoProject(api, item, projectPath)) }
  } catch (error) {
    console.error('[StockMediaService] Streaming import error:', error)
    throw error
  }
}

/** The medium that stands for an imported hit. */
export const mediaItemOfStock = (
  { assetPath, ...asset }: ImportedStockAsset,
  more: Partial<MediaItem> = {},
): MediaItem => ({
  ...asset,
  path: assetPath,
  ...(assetPath && { assetUUID: asset.id }),
  ...more,
})
