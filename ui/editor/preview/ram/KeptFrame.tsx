import { type ReactNode, useLayoutEffect, useRef } from 'react'
import type { LatePictures } from '../frames/latePictures'
import { animationFrames } from '../frames/presented'

interface Props {
  frame: ImageBitmap | null
  playing: boolean
  late: LatePictures
  children: ReactNode
}

/** Shows a kept picture over the layers, which stand still meanwhile. */
export function KeptFrame({ frame, playing, late, children }: Props) {
  const layers = useRef(children)
  if (!frame) layers.current = children
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const surface = canvas.current!
    if (frame) {
      if (surface.width !== frame.width) surface.width = frame.width
      if (surface.height !== frame.height) surface.height = frame.height
      surface.getContext('2d')!.drawImage(frame, 0, 0)
      surface.hidden = false
      return
    }
    if (surface.hidden) return
    if (playing) {
      surface.hidden = true
      return
    }
    // The layers still show where the kept stretch began.
    let isOver = false
    const uncover = () => {
      if (!isOver) surface.hidden = true
    }
    late
      .settle()
      .then(() => animationFrames(2))
      .then(uncover, uncover)
    return () => {
      isOver = true
    }
  }, [frame, playing, late])
  return (
    <>
      {layers.current}
      <canvas
        ref={canvas}
        data-testid="ram-preview"
        hidden
        className="pointer-events-none absolute inset-0 z-[99980] size-full"
      />
    </>
  )
}
