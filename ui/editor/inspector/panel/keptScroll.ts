import { useCallback } from 'react'

const positions = new Map<string, number>()

/** Whoever goes from clip to clip with one property in view keeps it there. */
export const useKeptScroll = (place: string) =>
  useCallback(
    (area: HTMLElement | null) => {
      if (!area) return
      area.scrollTop = positions.get(place) ?? 0
      const keep = () => positions.set(place, area.scrollTop)
      area.addEventListener('scroll', keep, { passive: true })
      return () => area.removeEventListener('scroll', keep)
    },
    [place],
  )
