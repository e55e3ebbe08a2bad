import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { takeUnlessOver } from '@/ui/shell/store'
import { animationFrames } from '../frames/presented'
import { setSize } from '../layers/screenSize'
import { hasPicture } from '../media/hasPicture'
import type { PreviewScope } from '../panel/previewScope'

interface Props {
  frame: ImageBitmap | null
  playing: boolean
  scope: PreviewScope
  /** Those that the layers show. */
  clips: readonly ActiveClip[]
  children: ReactNode
}

/** A film that runs on must not be hidden for longer by a picture that doesn't come. */
const LONGEST_WAIT_MS = 2000

/** Shows a kept picture over the layers, which stand still meanwhile. */
export function KeptFrame({ frame, playing, scope, clips, children }: Props) {
  const { late, elements } = scope
  const hasPictures = useEffectEvent(() => clips.every((clip) => hasPicture(clip, scope)))
  const layers = useRef(children)
  if (!frame) layers.current = children
  const canvas = useRef<HTMLCanvasElement>(null)
  const below = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const surface = canvas.current!
    // The browser would go on mixing layers that nobody sees.
    below.current!.style.visibility = frame ? 'hidden' : ''
    elements.isCovered = Boolean(frame)
    if (frame) {
      setSize(surface, frame.width, frame.height)
      surface.getContext('2d')!.drawImage(frame, 0, 0)
      surface.hidden = false
      return
    }
    if (surface.hidden) return
    if (playing) {
      // The players stood still below it, and have to find their place first.
      const since = performance.now()
      const look = () => {
        surface.hidden = hasPictures() || performance.now() - since > LONGEST_WAIT_MS
        if (!surface.hidden) request = requestAnimationFrame(look)
      }
      let request = requestAnimationFrame(look)
      return () => cancelAnimationFrame(request)
    }
    // The layers still show where the kept stretch began.
    const settled = late.settle().then(() => animationFrames(2))
    return takeUnlessOver(Promise.allSettled([settled]), () => {
      surface.hidden = true
    })
  }, [frame, playing, late, elements])
  return (
    <>
      <div ref={below} className="contents">
        {layers.current}
      </div>
      <canvas
        ref={canvas}
        data-testid="ram-preview"
        hidden
        className="pointer-events-none absolute inset-0 z-[99980] size-full"
      />
    </>
  )
}
