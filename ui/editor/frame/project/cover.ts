/*
 * Takes a frame of the first video that has an address, encodes it as JPEG and stores it as the
 * project's thumbnail. A project whose thumbnail can be read is left alone, and without a video or
 * a picture nothing is written.
 */
import { mayFail } from '@/common/basics'
import type { MediaItem } from '@/common/project'
import type { DesktopApi } from '@/host/bridge'
import { toJpeg, withVideoFrame } from '@/ui/pictures'

const MAX_WIDTH = 640
const QUALITY = 0.85

/** Gives a project without a cover the first frame of its first video. */
export async function ensureCover(api: DesktopApi, path: string, media: readonly MediaItem[]) {
  await mayFail('[EditorLayout] Auto-thumbnail generation skipped:', async () => {
    if ((await api.projectAPI.getThumbnail(path)).success) return
    const address = media.find(({ type, url }) => type === 'video' && url)?.url
    if (!address) return
    const picture = await withVideoFrame(
      address,
      (video) => {
        // Only ever scales down, and the height follows the width: 1920 by 1080 becomes 640 by
        // 360, while a film 480 wide keeps its size.
        const width = Math.min(video.videoWidth, MAX_WIDTH)
        return toJpeg(video, width, Math.round((width * video.videoHeight) / video.videoWidth), QUALITY)
      },
      { timeoutMs: 5000 },
    )
    if (!picture) return
    const answer = await api.projectAPI.setThumbnail(path, picture)
    if (answer.success) console.log('[EditorLayout] Auto-generated project thumbnail from first video frame')
    else console.warn('[EditorLayout] Auto-thumbnail generation skipped:', answer.error)
  })
}
