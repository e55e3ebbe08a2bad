import { type Picture, pictureOf } from '@/common/media'
import { type DesktopApi, desktop } from '@/host/bridge'

type Wish = Parameters<DesktopApi['ffmpegEncodeAPI']['extractFrame']>[1]

/** A frame of a film on this computer; null where it has none. */
export async function frameOf(path: string, wish: Wish): Promise<Picture | null> {
  const frame = await desktop().ffmpegEncodeAPI.extractFrame(path, wish)
  return frame.success && frame.base64 ? pictureOf(frame.base64, frame.mimeType) : null
}
