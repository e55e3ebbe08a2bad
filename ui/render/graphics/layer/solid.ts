/*
 * Draws a rectangle centred on the origin, filled with a colour or covered by a picture, with
 * corners that may be rounded. A picture that is still loading leaves the place empty, while one
 * that has failed throws.
 */
import { clamp } from '@/common/basics'
import type { SolidSource } from '@/common/graphics'
import type { DrawContext } from '../canvas'
import { hasImageFailed, readyImage } from './images'

export function drawSolid(context: DrawContext, { size, color, image, radius = 0 }: SolidSource): void {
  const [w, h] = size
  // A radius of 50 on 100 by 40 becomes 20, half the shorter side.
  const corner = clamp(radius, 0, Math.min(w, h) / 2)
  context.save()
  if (corner > 0) {
    context.beginPath()
    context.roundRect(-w / 2, -h / 2, w, h, corner)
    context.clip()
  }
  if (image) {
    const picture = readyImage(image)
    if (!picture && hasImageFailed(image)) throw new Error('Das Bild konnte nicht geladen werden.')
    if (picture?.naturalWidth && picture.naturalHeight) {
      const { naturalWidth, naturalHeight } = picture
      // The larger factor covers the whole rectangle: a 200 by 100 picture on 100 by 100 keeps its
      // size and loses 50 on the left and right. This clip adds to that of the corners.
      const factor = Math.max(w / naturalWidth, h / naturalHeight)
      const [wide, high] = [naturalWidth * factor, naturalHeight * factor]
      context.beginPath()
      context.rect(-w / 2, -h / 2, w, h)
      context.clip()
      context.drawImage(picture, -wide / 2, -high / 2, wide, high)
    }
  } else {
    context.fillStyle = color
    context.fillRect(-w / 2, -h / 2, w, h)
  }
  context.restore()
}
