import { useLayoutEffect, useRef } from 'react'

interface PaintedProps {
  /** Of the film. */
  frame: { width: number; height: number }
  /** Pixels of the film that one drawn pixel covers. */
  coarseness: number
  paint: (context: CanvasRenderingContext2D, width: number, height: number) => void
}

/** Many marks on one canvas: the page then mixes a single layer with the film instead of each of them. */
export function Painted({ frame, coarseness, paint }: PaintedProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  const width = Math.max(1, Math.round(frame.width / coarseness))
  const height = Math.max(1, Math.round(frame.height / coarseness))
  useLayoutEffect(() => {
    // A small picture that changes with every frame: without a graphics card, pretending to have one is far slower.
    const context = canvas.current!.getContext('2d', { willReadFrequently: true })!
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.globalAlpha = 1
    context.globalCompositeOperation = 'source-over'
    context.clearRect(0, 0, width, height)
    paint(context, width, height)
  })
  return <canvas ref={canvas} width={width} height={height} className="absolute inset-0 size-full" />
}

/** Darkens towards the edges, from a share of the way on. */
export function paintVignette(context: CanvasRenderingContext2D, from: number, alpha: number) {
  const { width, height } = context.canvas
  const around = context.createRadialGradient(0, 0, from, 0, 0, 1)
  around.addColorStop(0, 'rgb(0 0 0 / 0%)')
  around.addColorStop(1, `rgb(0 0 0 / ${alpha})`)
  context.save()
  // An ellipse that reaches the corners.
  context.setTransform(width / Math.SQRT2, 0, 0, height / Math.SQRT2, width / 2, height / 2)
  context.fillStyle = around
  context.fillRect(-1, -1, 2, 2)
  context.restore()
}
