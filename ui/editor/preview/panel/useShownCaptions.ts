import { useEffect, useReducer, useRef } from 'react'
import type { ActiveClip } from '@/common/timeline'
import { LONGEST_WAIT_MS } from '../media/wholeFrames'

/** The captions of the picture that is on the screen: those of a new place wait until its pictures are there. */
export function useShownCaptions(captions: readonly ActiveClip[], isThere: () => boolean) {
  const shown = useRef(captions)
  const since = useRef<number | null>(null)
  const [, drawAgain] = useReducer((count: number) => count + 1, 0)
  const isDue = () => isThere() || performance.now() - (since.current ?? performance.now()) > LONGEST_WAIT_MS
  const waits = (captions.length > 0 || shown.current.length > 0) && !isDue()
  if (waits) since.current ??= performance.now()
  else {
    since.current = null
    shown.current = captions
  }
  useEffect(() => {
    if (!waits) return
    let request = requestAnimationFrame(function look() {
      if (isDue()) drawAgain()
      else request = requestAnimationFrame(look)
    })
    return () => cancelAnimationFrame(request)
  })
  return shown.current
}
