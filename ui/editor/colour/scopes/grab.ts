import { useEffect, useState } from 'react'
import { usePlayheadContext } from '@/ui/editor/state'
import { paintPreview } from './paint'

const SCOPE_GRAB_WIDTH = 320
const SCOPE_GRAB_HEIGHT = 180
const SCOPE_PLAY_INTERVAL_MS = 100
const SCOPE_SETTLE_MS = 180
const SCOPE_IDLE_POLL_MS = 750

let surface: CanvasRenderingContext2D | null = null

/** A small copy of what the preview shows; null while it shows nothing. */
export function grabPreviewFrame(
  width = SCOPE_GRAB_WIDTH,
  height = SCOPE_GRAB_HEIGHT,
  root: ParentNode = document,
): ImageData | null {
  try {
    surface ??= document.createElement('canvas').getContext('2d', { willReadFrequently: true })!
    const { canvas } = surface
    if (canvas.width !== width) canvas.width = width
    if (canvas.height !== height) canvas.height = height
    return paintPreview(surface, root) ? surface.getImageData(0, 0, width, height) : null
  } catch {
    return null
  }
}

/** The preview's picture, often enough to follow the film and soon after every change. */
export function usePreviewFrameGrab(): ImageData | null {
  const clock = usePlayheadContext()
  const [frame, setFrame] = useState<ImageData | null>(null)
  useEffect(() => {
    let request = 0
    let settling: ReturnType<typeof setTimeout> | undefined
    let lastPlayed = 0
    const grab = () => {
      request ||= requestAnimationFrame(() => {
        request = 0
        const next = grabPreviewFrame()
        if (next) setFrame(next)
      })
    }
    const follow = () => {
      clearTimeout(settling)
      if (clock.playing) {
        const now = performance.now()
        if (now - lastPlayed < SCOPE_PLAY_INTERVAL_MS) return
        lastPlayed = now
      } else settling = setTimeout(grab, SCOPE_SETTLE_MS)
      grab()
    }
    grab()
    const stop = clock.subscribeTime(follow)
    const poll = setInterval(() => {
      if (!clock.playing && !document.hidden) grab()
    }, SCOPE_IDLE_POLL_MS)
    return () => {
      stop()
      clearInterval(poll)
      clearTimeout(settling)
      cancelAnimationFrame(request)
    }
  }, [clock])
  return frame
}
