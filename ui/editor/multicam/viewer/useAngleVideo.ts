import { type RefObject, useEffect } from 'react'
import { usePlayheadContext, usePlayheadStatus } from '@/ui/editor/state'
import { listen } from '@/ui/shell/kit'
import { angleTime, type MulticamAngle } from './angles'

/** Seconds that a camera's picture may be off before it is put right. */
const MULTICAM_SYNC_TOLERANCE_S = 0.05
/** Backwards or slower no video plays by itself: it is moved. */
const SLOWEST = 0.0625
/** While playing, a jump costs more than a short delay. */
const CHECKED_EVERY_MS = 250

export function useAngleVideo(video: RefObject<HTMLVideoElement | null>, angle: MulticamAngle) {
  const clock = usePlayheadContext()
  const rate = usePlayheadStatus(({ playing, playbackRate }) => (playing ? playbackRate : 0))
  useEffect(() => {
    const isPlaying = rate >= SLOWEST
    const follow = () => {
      const element = video.current
      if (!element) return
      const time = angleTime(angle, clock.getTime())
      element.style.visibility = time === null ? 'hidden' : 'visible'
      const mayPlay = isPlaying && time !== null
      if (mayPlay && element.paused) void element.play().catch(() => {})
      if (!mayPlay && !element.paused) element.pause()
      if (time === null) return
      const tolerance = isPlaying ? MULTICAM_SYNC_TOLERANCE_S : 0.001
      if (Math.abs(element.currentTime - time) > tolerance && !element.seeking) element.currentTime = time
    }
    if (video.current && isPlaying) video.current.playbackRate = rate
    follow()
    const element = video.current
    // A seek that ends while the playhead has gone on is followed by the next one.
    const stop = element && listen(element, { seeked: follow, loadedmetadata: follow })
    const unsubscribe = isPlaying ? undefined : clock.subscribeTime(follow)
    const timer = isPlaying ? setInterval(follow, CHECKED_EVERY_MS) : undefined
    return () => {
      stop?.()
      unsubscribe?.()
      clearInterval(timer)
    }
  }, [video, angle, clock, rate])
}
