import type { PictureMove } from '@/ui/render/transitions'
import type { Scene } from '../layers/scene'
import type { FilmPicture } from './picture'

const STEP = /^(?:translate([XY])\((-?[\d.]+)%\)|scale\(([\d.]+)\))$/

function movedBox([x, y, ...size]: FilmPicture['box'], transform: string, { width, height }: Scene) {
  const [step, axis, share, scale = 1] = STEP.exec(transform) ?? []
  if (!step) return null
  // Between two pixels, what lies behind both pictures would shine through.
  const along = (side: number) => Math.round((Number(share) / 100) * side)
  const [dx, dy] = [axis === 'X' ? along(width) : 0, axis === 'Y' ? along(height) : 0]
  const by = Number(scale)
  return [
    width / 2 + (x - width / 2) * by + dx,
    height / 2 + (y - height / 2) * by + dy,
    size[0] * by,
    size[1] * by,
  ] as const
}

/** A picture where a transition moves the frame's layer, as far as that shows it; null when it does more. */
export function movedPicture(
  picture: FilmPicture,
  { transform, clipPath, opacity = 1 }: PictureMove,
  scene: Scene,
): FilmPicture | null {
  const box = transform ? movedBox(picture.box, transform, scene) : picture.box
  if (!box) return null
  const [x, y, width, height] = picture.box
  const isLarger = x < 0 || y < 0 || x + width > scene.width || y + height > scene.height
  // Of a picture larger than the frame no more comes than lay in it; it reaches a little over the other one's edge.
  const frame = transform && isLarger ? { transform, inset: -2 } : {}
  const isCut = Boolean(clipPath || frame.transform)
  const cover = isCut && {
    name: `${clipPath} ${frame.transform}`,
    element: <div className="absolute inset-0 bg-white" style={{ clipPath, ...frame }} />,
  }
  return { ...picture, box, opacity: Number(opacity), ...(cover && { cover }) }
}
