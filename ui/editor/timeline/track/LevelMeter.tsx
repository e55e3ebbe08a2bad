import { useEffect, useRef } from 'react'

interface AudioLevels {
  levels: Record<string, number>
  playing: boolean
}

/** Written by the preview on every animation frame. */
const audioLevels = () => (globalThis as { __audioLevels?: AudioLevels }).__audioLevels

function nextLevel(shown: number, trackId: string): number {
  const current = audioLevels()
  const target = current?.levels[trackId] ?? 0
  if (!(target > 0)) return shown * 0.85
  return shown + (target - shown) * (current?.playing ? 0.3 : 0.5)
}

type Draw = () => void
const meters = new Set<Draw>()

/** One frame loop serves the meters of all tracks. */
function drawMeters() {
  for (const draw of meters) draw()
  if (meters.size) requestAnimationFrame(drawMeters)
}

const zone = (level: number) => (level > 0.85 ? 'loud' : level > 0.5 ? 'high' : 'low')

export function TrackLevelMeter({ trackId }: { trackId: string }) {
  const bar = useRef<HTMLDivElement>(null)
  useEffect(() => {
    let level = 0
    let drawn = -1
    const draw = () => {
      level = nextLevel(level, trackId)
      const percent = Math.round(Math.min(1, level) * 100)
      if (percent === drawn || !bar.current) return
      drawn = percent
      bar.current.style.height = `${percent}%`
      bar.current.dataset.zone = zone(level)
    }
    if (!meters.size) requestAnimationFrame(drawMeters)
    meters.add(draw)
    return () => void meters.delete(draw)
  }, [trackId])
  return (
    <div title="Audio Level" className="relative h-full w-[3px] shrink-0 bg-surface">
      <div
        ref={bar}
        className="absolute inset-x-0 bottom-0 bg-linear-to-t from-success to-success data-[zone=high]:to-warning data-[zone=loud]:via-warning data-[zone=loud]:to-error"
      />
    </div>
  )
}
