import type { Rect } from '@/common/geometry'
import type { BoxPicture, PictureBox } from '@/common/media'
import { extractFrame } from '../extract'
import { getVideoMetadata } from '../probe'
import { answer } from '../run/answer'
import { capture, positive } from './capture'
import { measure } from './thread'

const CROP_WIDTH = 512

export const measurePictureBox = (
  videoPath: string,
  options: { fps?: number; width?: number; crops?: boolean } = {},
) =>
  answer('measurePictureBox', async (): Promise<{ box: PictureBox | null; reason?: string }> => {
    if (!videoPath || typeof videoPath !== 'string') throw new Error('videoPath required')
    const video = await getVideoMetadata(videoPath)
    if (!video.success || !video.width || !video.height) throw new Error('video size unknown')
    const fps = positive(options.fps, 2)
    const width = positive(options.width, 270)
    const height = Math.max(2, 2 * Math.round((width * video.height) / video.width / 2))
    const decode = ['-i', videoPath, '-an', '-vf', `fps=${fps},scale=${width}:${height}`]
    const bytes = await capture([...decode, '-f', 'rawvideo', '-pix_fmt', 'gray'])
    const { found, why } = await measure('pictureBox', bytes, width, height, fps)
    if (!found) return { box: null, reason: why.reason ?? '' }

    const [x, y] = [video.width / width, video.height / height]
    const rect: Rect = {
      x: Math.round(found.rect.x * x),
      y: Math.round(found.rect.y * y),
      w: Math.round(found.rect.w * x),
      h: Math.round(found.rect.h * y),
    }
    const pictures: PictureBox['pictures'] = []
    for (const picture of found.pictures)
      pictures.push({ ...picture, ...(options.crops !== false && (await cropOf(videoPath, rect, picture))) })
    const frame = { w: video.width, h: video.height }
    return { box: { rect, frame, pictures, score: found.score, ...(found.split && { split: true }) } }
  })

async function cropOf(path: string, rect: Rect, { start_s, end_s }: BoxPicture) {
  const width = Math.min(CROP_WIDTH, rect.w)
  const taken = await extractFrame(path, {
    atS: (start_s + end_s) / 2,
    box: [rect.x, rect.y, rect.x + rect.w, rect.y + rect.h],
    width,
    height: Math.max(2, Math.round((width * rect.h) / rect.w)),
  })
  return taken.success && taken.base64 ? { crop_b64: taken.base64 } : {}
}
