import { useEffect, useState } from 'react'
import { useEditor } from '@/ui/editor/state'
import { paintPreview } from './paint'

const [WIDTH, HEIGHT] = [320, 180]
const SCOPE_INTERVAL_MS = 100
const SCOPE_SETTLE_MS = 180
/** An effect or a new file may take its time to show. */
const SCOPE_LATE_MS = [750, 1500, 3000, 6000]
/** What pictures of the preview say when they show something else. */
const NEW_PICTURE = ['load', 'loadeddata', 'seeked']

let surface: CanvasRenderingContext2D | null = null

/** A small copy of what the preview shows; null while it shows nothing. */
function grabPreviewFrame(): ImageData | null {
  try {
    surface ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
    const { canvas } = surface
    if (canvas.width !== WIDTH) Object.assign(canvas, { width: WIDTH, height: HEIGHT })
    return paintPreview(surface) ? surface.getImageData(0, 0, WIDTH, HEIGHT) : null
  } catch {
    return null
  }
}

/** The preview's picture, often enough to follow the film and soon after every change. */
export function usePreviewFrameGrab(): ImageData | null {
  const { playhead: clock, subscribe } = useEditor()
  const [frame, setFrame] = useState<ImageData | null>(null)
  useEffect(() => {
    let request = 0
    let later: ReturnType<typeof setTimeout>[] = []
    let grabbed = Number.NEGATIVE_INFINITY
    const grab = () => {
      request ||= requestAnimationFrame(() => {
        request = 0
        const next = grabPreviewFrame()
        if (next) setFrame(next)
      })
    }
    const follow = () => {
      for (const timer of later) clearTimeout(timer)
      later = clock.playing ? [] : [SCOPE_SETTLE_MS, ...SCOPE_LATE_MS].map((delay) => setTimeout(grab, delay))
      const now = performance.now()
      if (now - grabbed < SCOPE_INTERVAL_MS) return
      grabbed = now
      grab()
    }
    follow()
    const forget = [clock.subscribeTime(follow), clock.subscribeStatus(follow), subscribe(follow)]
    for (const name of NEW_PICTURE) document.addEventListener(name, follow, true)
    return () => {
      for (const end of forget) end()
      for (const name of NEW_PICTURE) document.removeEventListener(name, follow, true)
      for (const timer of later) clearTimeout(timer)
      cancelAnimationFrame(request)
    }
  }, [clock, subscribe])
  return frame
}
