import { type ActiveClip, matteIdsOf } from '@/common/timeline'

/** What a clip is cut out by at this moment. */
export function matteOf(clip: ActiveClip, others: readonly ActiveClip[]): ActiveClip | undefined {
  const ids = matteIdsOf(clip)
  return ids.length > 0 ? [...others, ...(clip.beside ?? [])].find(({ id }) => ids.includes(id)) : undefined
}
