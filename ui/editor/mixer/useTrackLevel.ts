import { useEffect, useState } from 'react'
import { usePlayheadContext } from '@/ui/editor/state'

export const FLOOR_DB = -60
const REFRESH_MS = 50

const decibelsOf = (level: number) =>
  level > 0 ? Math.max(FLOOR_DB, Math.round(20 * Math.log10(level))) : FLOOR_DB

/** What the preview plays at the moment; levels of tracks already contain their faders. */
function levelNow(trackId: string | null): number {
  const published = globalThis.__audioLevels
  return (trackId === null ? published?.master : published?.levels[trackId]) ?? 0
}

/** Level of a track, or of all together, in whole decibels. It costs nothing while nothing plays. */
export function useTrackLevel(trackId: string | null, gain: number): number {
  const playhead = usePlayheadContext()
  const [level, setLevel] = useState(FLOOR_DB)
  useEffect(() => {
    let timer: ReturnType<typeof setInterval> | undefined
    const follow = () => {
      if (playhead.playing) {
        timer ??= setInterval(() => setLevel(decibelsOf(levelNow(trackId) * gain)), REFRESH_MS)
        return
      }
      clearInterval(timer)
      timer = undefined
      setLevel(FLOOR_DB)
    }
    follow()
    const forget = playhead.subscribeStatus(follow)
    return () => {
      clearInterval(timer)
      forget()
    }
  }, [playhead, trackId, gain])
  return level
}
