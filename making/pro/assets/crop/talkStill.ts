import { filePathOf } from '@/common/media'
import { desktop } from '@/host/bridge'
import { world } from '@/making/world'
import type { OutsideDeps } from '../types'
import { drawBackdrop, fullSize, saveCanvas } from './canvas'

/** A blurred moment of a film, in the shape of a box. */
export const talkStill: OutsideDeps['talkStill'] = async ({ file, atS, aspect = 1, projectPath }) => {
  const path = filePathOf(file)
  const frame = path ? await desktop().ffmpegEncodeAPI.extractFrame(path, { atS }) : null
  if (!frame?.success || !frame.base64) return null
  const data = await fetch(`data:${frame.mimeType || 'image/jpeg'};base64,${frame.base64}`)
  const picture = await world.media.decode(await data.blob())
  if (!picture) throw new Error('frame not readable')
  const size = fullSize(Number(aspect) || 1)
  const canvas = new OffscreenCanvas(size.width, size.height)
  drawBackdrop(canvas.getContext('2d')!, picture, { x: 0, y: 0, w: picture.width, h: picture.height })
  picture.close()
  const saved = await saveCanvas(projectPath, canvas)
  return { ...saved, type: 'image', ...size, title: 'Standbild aus dem Gespräch' }
}
