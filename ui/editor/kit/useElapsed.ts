import { useEffect, useState } from 'react'

/** Milliseconds since something began to play, in steps of some of them; 0 while it doesn't. */
export function useElapsed(isPlaying: boolean, step = 1): number {
  const [elapsed, setElapsed] = useState(0)
  useEffect(() => {
    if (!isPlaying) return
    let first: number | null = null
    const draw = (now: number) => {
      first ??= now
      setElapsed(Math.floor((now - first) / step) * step)
      frame = requestAnimationFrame(draw)
    }
    let frame = requestAnimationFrame(draw)
    return () => {
      cancelAnimationFrame(frame)
      setElapsed(0)
    }
  }, [isPlaying, step])
  return elapsed
}
