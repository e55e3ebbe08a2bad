import { type ReactNode, useLayoutEffect, useRef } from 'react'

/** Shows a kept picture over the layers, which stand still meanwhile. */
export function KeptFrame({ frame, children }: { frame: ImageBitmap | null; children: ReactNode }) {
  const layers = useRef(children)
  if (!frame) layers.current = children
  const canvas = useRef<HTMLCanvasElement>(null)
  useLayoutEffect(() => {
    const surface = canvas.current
    if (!surface || !frame) return
    if (surface.width !== frame.width) surface.width = frame.width
    if (surface.height !== frame.height) surface.height = frame.height
    surface.getContext('2d')!.drawImage(frame, 0, 0)
  }, [frame])
  return (
    <>
      {layers.current}
      <canvas
        ref={canvas}
        data-testid="ram-preview"
        hidden={!frame}
        className="pointer-events-none absolute inset-0 z-[99980] size-full"
      />
    </>
  )
}
