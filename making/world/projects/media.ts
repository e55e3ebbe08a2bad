/*
 * Gathers a project's media from its list of files, or from what its timeline has noted when that
 * list cannot be had.
 */
import { buildMediaItemsFromAssets, mediaItemsFromTimeline, type TimelineFile } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'

/** Recovered are media that the timeline knows and the project's list of files had lost. */
export async function loadProjectMedia(
  api: Pick<DesktopApi, 'assetAPI'>,
  projectPath: string,
  timeline: Partial<TimelineFile>,
) {
  // A call that throws takes the shape of a refused one, so both reach the same fallback.
  const index = await api.assetAPI
    .list(projectPath)
    .catch((error) => ({ success: false as const, error: String(error) }))
  if (index.success)
    return {
      ...buildMediaItemsFromAssets({ projectPath, assetsIndex: index.assets, timeline }),
      assets: index.assets,
    }
  console.warn('[ProjectAccess] The list of files is unavailable, using the timeline:', index.error)
  // With null instead of an empty index, callers can tell that the list was unavailable.
  return {
    mediaItems: mediaItemsFromTimeline({ projectPath, timelineMedia: timeline.media }),
    recovered: [],
    assets: null,
  }
}
