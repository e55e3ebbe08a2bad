import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { createOffer } from '@/common/store'
import type { Timeline } from '@/common/timeline'
import type { ClockAnchor } from '@/ui/editor/state'
import { AudioClipScheduler } from '../audio/ahead'
import { listen } from '../audio/graph'

const PREFETCH_AFTER_MS = 300

const heard = createOffer<AudioClipScheduler>()

/** Lets a moment of the open timeline be heard while it stands still. */
export const touchSound = (time: number, seconds: number) => heard.get()?.touch(time, seconds)

interface PreviewAudioOptions {
  enabled: boolean
  timeline: Timeline
  playing: boolean
  currentTime: number
  getClockAnchor?: () => ClockAnchor | null
}

/** Plays the timeline's sound ahead of its elements, and tells which of them keep silent for it. */
export function usePreviewAudio(options: PreviewAudioOptions): (layerKey: string) => boolean {
  const { enabled, timeline, playing, currentTime, getClockAnchor } = options
  const [scheduler] = useState(() => new AudioClipScheduler())
  const time = useRef(currentTime)
  time.current = currentTime

  // Before the elements are told to play, so that those which are not needed never begin.
  useLayoutEffect(() => scheduler.setTimeline(timeline), [scheduler, timeline])
  useLayoutEffect(() => {
    if (enabled) return heard.offer(scheduler)
  }, [scheduler, enabled])
  useLayoutEffect(() => {
    if (!enabled || !playing || !getClockAnchor) return
    scheduler.start(getClockAnchor)
    return () => scheduler.stop()
  }, [scheduler, enabled, playing, getClockAnchor])

  const second = Math.floor(currentTime)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another second or timeline has other sounds
  useEffect(() => {
    if (!enabled || playing) return
    const timer = setTimeout(() => scheduler.prefetch(time.current), PREFETCH_AFTER_MS)
    return () => clearTimeout(timer)
  }, [scheduler, enabled, playing, timeline, second])

  // Whoever moves the playhead will probably play next: the graph is awake by then. A change of the timeline may come
  // from work in the background, which nobody wants to hear.
  // biome-ignore lint/correctness/useExhaustiveDependencies: every second that it moves
  useEffect(() => {
    if (!enabled || playing) return
    const timer = setTimeout(() => listen()(), PREFETCH_AFTER_MS)
    return () => clearTimeout(timer)
  }, [enabled, playing, second])

  return useCallback((layerKey) => scheduler.plays(layerKey, time.current), [scheduler])
}
