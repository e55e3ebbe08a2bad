import { useEffect, useState } from 'react'

const SHOWN_MS = 1500

function formatPlaybackRate(rate: number): string {
  const speed = Math.abs(rate)
  const arrows = speed >= 8 ? 4 : speed >= 4 ? 3 : speed >= 2 ? 2 : 1
  return `${(rate > 0 ? '▶' : '◀').repeat(arrows)} ${speed}x`
}

/** Says for a moment how fast the film runs after its rate has changed. */
export function PlaybackRateBadge({ playbackRate = 1 }: { playbackRate?: number }) {
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    setShown(playbackRate !== 1)
    const timer = setTimeout(() => setShown(false), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [playbackRate])
  if (!isShown || playbackRate === 1) return null
  return (
    <div className="pointer-events-none absolute top-12 right-3 z-30 rounded bg-scrim px-2 py-1 font-bold font-mono text-[13px]">
      {formatPlaybackRate(playbackRate)}
    </div>
  )
}
