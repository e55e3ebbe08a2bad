import { useEffect, useState } from 'react'

/** Milliseconds since something began to play, drawn anew with each frame; 0 while it doesn't. */
export function useElapsed(isPlaying: boolean): number {
  const [elapsed, setElapsed] = useState(0)
  useEffect(() => {
    if (!isPlaying) return
    let first: number | null = null
    const draw = (now: number) => {
      first ??= now
      setElapsed(now - first)
      frame = requestAnimationFrame(draw)
    }
    let frame = requestAnimationFrame(draw)
    return () => {
      cancelAnimationFrame(frame)
      setElapsed(0)
    }
  }, [isPlaying])
  return elapsed
}
