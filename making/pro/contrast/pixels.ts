import type { MediaItem, TimelineClip } from '@/common/project'
import { clipFile } from '@/common/timeline'
import { type DesktopApi, desktop } from '@/host/bridge'
import { lightOf } from './colours'

export const FRAME = { width: 480, height: 270 }

/** Red, green and blue of a small frame of a clip's source; null when it can't be read. */
export type PixelReader = (
  clip: TimelineClip,
  media: MediaItem | undefined,
  sourceTime: number,
) => Promise<Uint8Array | null>

/** How bright a frame is at a place, 0 to 1 across and down. */
export function pixelLuminance(pixels: ArrayLike<number>, u: number, v: number): number {
  const column = Math.min(FRAME.width - 1, Math.max(0, Math.floor(u * FRAME.width)))
  const row = Math.min(FRAME.height - 1, Math.max(0, Math.floor(v * FRAME.height)))
  const at = (row * FRAME.width + column) * 3
  return lightOf(pixels[at]!, pixels[at + 1]!, pixels[at + 2]!)
}

/** Texts follow each other closely, so the frames of the next moments are read along. */
const STEP_S = 0.1
const AHEAD = 30
const BYTES = FRAME.width * FRAME.height * 3

type Api = { ffmpegEncodeAPI: Pick<DesktopApi['ffmpegEncodeAPI'], 'frameStrip'> }

export function realPixelReader(api: Api = desktop()): PixelReader {
  let last = { path: '', first: 0, count: 0, data: new Uint8Array() as Uint8Array }
  return async (clip, media, sourceTime) => {
    const path = clipFile(clip, media)
    if (!path) return null
    const wanted = Math.floor(sourceTime / STEP_S + 1e-6)
    const isThere = last.path === path && wanted >= last.first && wanted < last.first + last.count
    if (!isThere) {
      const answer = await api.ffmpegEncodeAPI.frameStrip(path, {
        fromS: wanted * STEP_S,
        toS: (wanted + (clip.type === 'image' ? 1 : AHEAD)) * STEP_S,
        everyS: STEP_S,
        ...FRAME,
      })
      if (!answer.success) return null
      last = { path, first: wanted, count: answer.times.length, data: answer.data }
    }
    const frame = wanted - last.first
    return last.data.slice(frame * BYTES, (frame + 1) * BYTES)
  }
}
