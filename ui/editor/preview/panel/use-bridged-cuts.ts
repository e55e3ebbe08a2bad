import { useRef } from 'react'
import { type ActiveClip, comingClips, type Timeline } from '@/common/timeline'
import { type Standby, standbyAfter } from '../media/standby'
import type { LayerEntry } from './layer-list'
import type { PreviewElements } from './preview-scope'

/** Seconds before a cut at which its new pictures begin to load. */
const LOAD_AHEAD = 1.5

/** The layers of a moment, with what it takes so that cuts don't flash: the next pictures, and the last one. */
export function useBridgedCuts(
  timeline: Timeline,
  visible: readonly ActiveClip[],
  time: number,
  playing: boolean,
  elements: PreviewElements,
): LayerEntry[] {
  const standby = useRef<Standby | null>(null)
  const previous = useRef<readonly ActiveClip[]>([])
  const isReady = ({ layerKey }: ActiveClip) => {
    const video = elements.videoElements.get(layerKey)
    return Boolean(video && !video.seeking && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA)
  }
  standby.current = playing
    ? standbyAfter(standby.current, {
        visible,
        previous: previous.current,
        isReady,
        now: performance.now(),
      })
    : null
  previous.current = visible

  const entries: LayerEntry[] = visible.map((clip) => ({ clip }))
  const kept = standby.current?.clip
  if (kept) entries.unshift({ clip: kept })
  const mounted = new Set(entries.map(({ clip }) => clip.layerKey))
  for (const clip of comingClips(timeline, time, LOAD_AHEAD))
    if ((clip.type === 'video' || clip.type === 'precomp') && !mounted.has(clip.layerKey))
      entries.push({ clip: { ...clip, isComing: true, sourceRate: 0, level: 0 }, isHidden: true })
  return entries
}
