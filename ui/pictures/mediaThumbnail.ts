import { filePathOf, isDrawing, smallPictureUrl } from '@/common/media'
import type { MediaItem } from '@/common/project'
import { latestFirst } from './latestFirst'
import { createImageThumbnailFromUrl, createVideoThumbnailFromUrl } from './thumbnails'

const AT_SECONDS = 0.1
const inTurn = latestFirst(6)

/**
 * A small picture of a medium. The host keeps it beside the project and reads every codec; the page helps itself where
 * there is no host or no project, and for drawings.
 */
export const mediaThumbnail = (item: MediaItem, projectPath: string | null) =>
  inTurn(() => makeThumbnail(item, projectPath))

async function makeThumbnail(item: MediaItem, projectPath: string | null): Promise<string | null> {
  const address = item.displayUrl || item.url
  if (!address || item.type === 'audio') return null
  const api = globalThis.desktopApi
  const isImage = item.type === 'image'
  const path = isImage ? filePathOf(item.displayUrl || item.path) : item.path
  // Other programs leave out words and colours of drawings.
  if (api && projectPath && path && !isDrawing(path)) {
    const time = isImage ? 0 : Math.min(AT_SECONDS, (item.duration ?? 0) / 2)
    const answer = await api.cacheAPI.getThumbnail(projectPath, item.id, path, time).catch(() => null)
    if (answer?.success) return smallPictureUrl(answer.path)
  }
  return (isImage ? createImageThumbnailFromUrl : createVideoThumbnailFromUrl)(address)
}
