import type { ActiveClip } from '@/common/timeline'

/** The clips that cut this one out, each where it is to be seen. */
export function matteIdsOf({
  trackMatteSource: source,
  trackMatteType,
}: Pick<ActiveClip, 'trackMatteSource' | 'trackMatteType'>): readonly string[] {
  if (!trackMatteType) return []
  return typeof source === 'string' ? [source] : Array.isArray(source) ? source : []
}

/** What a clip is cut out by at this moment. */
export function matteOf(clip: ActiveClip, others: readonly ActiveClip[]): ActiveClip | undefined {
  const ids = matteIdsOf(clip)
  return ids.length > 0 ? others.find(({ id }) => ids.includes(id)) : undefined
}
