import type { TimelineTrack } from '@/common/project'
import type { Lane } from './targets'

/** A panel's track lanes with their places on screen, from the top. */
export function lanesOnScreen(panel: HTMLElement | null, tracks: readonly TimelineTrack[]): Lane[] {
  const byId = new Map(tracks.map((track) => [track.id, track]))
  return [...(panel?.querySelectorAll<HTMLElement>('[data-track-id]') ?? [])]
    .flatMap((lane) => {
      const track = byId.get(lane.dataset.trackId ?? '')
      if (!track) return []
      const { top, bottom } = lane.getBoundingClientRect()
      return [{ track, top, bottom }]
    })
    .sort((a, b) => a.top - b.top)
}
