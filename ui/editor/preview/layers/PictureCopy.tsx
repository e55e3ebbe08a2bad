import { useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { usePreviewScope } from '../panel/previewScope'
import { isDrawable } from './effectFrame'
import { missingColoursOf } from './screenColours'
import { show } from './screenSize'
import { useRedraw } from './useRedraw'

/** A second view of a clip's video, without a second player for its file. */
export function PictureCopy({ clip, className }: { clip: ActiveClip; className?: string }) {
  const { elements } = usePreviewScope()
  const canvas = useRef<HTMLCanvasElement>(null)
  useRedraw(clip.id, clip.layerKey, () => {
    const source = elements.pictures.get(clip.layerKey)
    const surface = canvas.current
    if (!surface || !isDrawable(source)) return
    show(source, surface)
    missingColoursOf(source)?.(surface.getContext('2d')!)
  })
  return <canvas ref={canvas} className={className} />
}
