import { searchable } from '@/common/basics'
import { type MediaBin, type MediaItem, ROOT_BIN_ID, type SmartBin } from '@/common/project'
import { stretchOfMedium } from '@/common/timeline'

export interface SmartBinCriteria {
  type?: 'all' | MediaItem['type']
  /** Seconds. */
  durationMin?: number | null
  durationMax?: number | null
  namePattern?: string
}

export interface SmartBinRecord extends SmartBin {
  name: string
  color: string
  criteria: SmartBinCriteria
  isSmart: true
}

export const SMART_BIN_COLORS = [
  'var(--m3-primary-container)',
  'var(--m3-secondary-container)',
  'var(--m3-tertiary-container)',
  'var(--m3-error-container)',
]

export function filterBySmartBin(media: readonly MediaItem[], criteria: SmartBinCriteria): MediaItem[] {
  const { type, durationMin, durationMax, namePattern } = criteria
  const wanted = namePattern && searchable(namePattern)
  return media.filter((item) => {
    const duration = stretchOfMedium(item).length ?? 0
    // The path of an import says nothing of its name.
    const name = searchable(item.title || item.name || item.path || '')
    return (
      (!type || type === 'all' || item.type === type) &&
      (durationMin == null || duration >= durationMin) &&
      (durationMax == null || duration <= durationMax) &&
      (!wanted || name.includes(wanted))
    )
  })
}

/** What the chosen bin shows; the whole pool when it is gone. */
export function mediaOfBin(
  media: readonly MediaItem[],
  bins: readonly MediaBin[],
  smartBins: readonly SmartBin[],
  activeBinId: string | null | undefined,
): readonly MediaItem[] {
  if (!activeBinId || activeBinId === ROOT_BIN_ID) return media
  const smart = smartBins.find(({ id }) => id === activeBinId) as SmartBinRecord | undefined
  if (smart) return filterBySmartBin(media, smart.criteria ?? {})
  const bin = bins.find(({ id }) => id === activeBinId)
  if (!bin) return media
  const ids = new Set(bin.mediaIds)
  return media.filter(({ id }) => ids.has(id))
}
