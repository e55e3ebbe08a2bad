import { useCallback } from 'react'
import { listen } from '@/ui/shell/kit'

const positions = new Map<string, number>()

/** Whoever goes from clip to clip with one property in view keeps it there. */
export const useKeptScroll = (place: string) =>
  useCallback(
    (area: HTMLElement | null) => {
      if (!area) return
      area.scrollTop = positions.get(place) ?? 0
      return listen(area, { scroll: () => positions.set(place, area.scrollTop) }, { passive: true })
    },
    [place],
  )
