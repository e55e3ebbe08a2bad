import { copyFile } from 'node:fs/promises'
import { mayFail, replaceFile } from '@/host/ground'
import { cacheManager } from '@/host/media'
import { assetRegistry, timelineManager } from '@/host/projects'
import { findFirstVideo } from './firstVideo'
import { coverPath } from './place'

/** The picture with which the film begins: its file, and the time in it. */
async function firstFrameSource(projectPath: string): Promise<{ video: string; time: number } | null> {
  const loaded = await timelineManager.loadTimeline(projectPath).catch(() => null)
  const tracks = loaded?.success ? (loaded.timeline.tracks ?? []) : []
  const isVideo = ({ type }: { type?: string }) => !type || type === 'video'
  const [first] = tracks
    .filter(isVideo)
    .flatMap(({ clips }) => clips ?? [])
    .filter((clip) => isVideo(clip) && clip.mediaId)
    .toSorted((a, b) => (a.start || 0) - (b.start || 0))
  const asset = first ? await assetRegistry.resolveAssetPath(projectPath, first.mediaId!) : null
  if (asset?.success) return { video: asset.path, time: Math.max(0, first!.inPoint || 0) }
  const video = await findFirstVideo(projectPath)
  return video ? { video, time: 0 } : null
}

/** Gives a project the picture of its first frame. A project without one is still a good project. */
export async function writeProjectCover(projectPath: string): Promise<void> {
  await mayFail('[DuzMaterializer] Could not create project cover:', async () => {
    const source = await firstFrameSource(projectPath)
    if (!source) return
    const { video, time } = source
    const frame = await cacheManager.generateThumbnail(projectPath, 'project_cover', video, time)
    if (frame.success) await replaceFile(coverPath(projectPath), (part) => copyFile(frame.path, part))
  })
}
