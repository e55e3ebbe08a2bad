import {
  type AssetRecord,
  buildMediaItemsFromAssets,
  type MediaItem,
  mediaItemsFromTimeline,
  type TimelineFile,
} from '@/common/project'
import type { DesktopApi } from '@/host/bridge'

interface ProjectMedia {
  mediaItems: MediaItem[]
  /** Media that the timeline knows and the project's list of files had lost. */
  recovered: MediaItem[]
  /** Null when there is no list of files. */
  assets: Record<string, AssetRecord> | null
}

export async function loadProjectMedia(
  api: Pick<DesktopApi, 'assetAPI'>,
  projectPath: string,
  timeline: Partial<TimelineFile>,
): Promise<ProjectMedia> {
  const index = await api.assetAPI
    .list(projectPath)
    .catch((error) => ({ success: false as const, error: String(error) }))
  if (index.success)
    return {
      ...buildMediaItemsFromAssets({ projectPath, assetsIndex: index.assets, timeline }),
      assets: index.assets,
    }
  console.warn('[ProjectAccess] The list of files is unavailable, using the timeline:', index.error)
  return {
    mediaItems: mediaItemsFromTimeline({ projectPath, timelineMedia: timeline.media }),
    recovered: [],
    assets: null,
  }
}
