import { useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { usePreviewScope } from '../panel/previewScope'
import { isDrawable, sizeOfPicture } from './effectFrame'
import { missingColoursOf } from './screenColours'
import { useRedraw } from './useRedraw'

/** A second view of a clip's video, without a second player for its file. */
export function PictureCopy({ clip, className }: { clip: ActiveClip; className?: string }) {
  const { elements } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  useRedraw(clip.id, clip.layerKey, () => {
    const source = elements.pictures.get(clip.layerKey)
    const surface = canvas.current
    if (!surface || !isDrawable(source)) return
    const [width, height] = sizeOfPicture(source)
    if (surface.width !== width) surface.width = width
    if (surface.height !== height) surface.height = height
    const context = surface.getContext('2d')!
    context.clearRect(0, 0, width, height)
    context.drawImage(source, 0, 0)
    missingColoursOf(source)?.(context)
  })
  return <canvas ref={canvas} className={className} />
}
