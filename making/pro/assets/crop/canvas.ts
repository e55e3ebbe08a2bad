import type { Box } from '@/common/plan'
import { saveFile } from '@/making/world/media'

const QUALITY = 0.92
const BLUR_PX = 24
const BACKDROP = `blur(${BLUR_PX}px) brightness(0.6)`

/** Of the shorter side: a box may fill the frame. */
const SHORT_SIDE = 1080

/** How large an insert of a shape is at most. */
export const fullSize = (aspect: number) =>
  aspect < 1
    ? { width: SHORT_SIDE, height: Math.round(SHORT_SIDE / aspect) }
    : { width: Math.round(SHORT_SIDE * aspect), height: SHORT_SIDE }

/** A picture as large as it has to be for its blurred edge to lie outside. */
export function backdropRect(
  pictureW: number,
  pictureH: number,
  width: number,
  height: number,
  blur = BLUR_PX,
) {
  const scale = Math.max((width + 4 * blur) / pictureW, (height + 4 * blur) / pictureH)
  const [w, h] = [pictureW * scale, pictureH * scale]
  return { x: (width - w) / 2, y: (height - h) / 2, w, h }
}

export function drawBackdrop(context: OffscreenCanvasRenderingContext2D, picture: ImageBitmap, part: Box) {
  const { width, height } = context.canvas
  const { x, y, w, h } = backdropRect(part.w, part.h, width, height)
  context.filter = BACKDROP
  context.drawImage(picture, part.x, part.y, part.w, part.h, x, y, w, h)
  context.filter = 'none'
}

export const saveCanvas = async (projectPath: string, canvas: OffscreenCanvas) =>
  saveFile(projectPath, await canvas.convertToBlob({ type: 'image/jpeg', quality: QUALITY }), 'image')
