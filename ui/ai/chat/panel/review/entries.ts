/*
 * Flattens review items into the list that the large view pages through, and finds where an item's
 * media begin in it. Items without a usable address add nothing, so positions in this list differ
 * from positions among the items.
 */
import { toLocalMediaUrl } from '@/common/media'
import type { ReviewItem, ReviewMedium } from '@/making/chat/messages'

/** One picture, clip or voice of a round, as the large view pages through them. */
export interface ReviewEntry {
  kind: 'video' | 'image' | 'audio'
  address: string
  label: string
  /** The item's title. */
  group: string
  itemId: string
}

export const VOICE_SAMPLE = 'Hörprobe'

export const addressOf = (medium?: ReviewMedium | null): string | null => toLocalMediaUrl(medium?.url) || null

export const hasMedia = ({ images, audio, video }: ReviewItem): boolean =>
  [...(images ?? []), audio, video].some(addressOf)

export const reviewEntries = (items: readonly ReviewItem[]): ReviewEntry[] =>
  items.flatMap(({ id, title = '', text = '', images = [], audio, video }) => {
    // Gives a list of one or none, so a missing medium vanishes when spread; a medium's own label
    // goes before the fallback.
    const entry = (kind: ReviewEntry['kind'], medium: ReviewMedium | undefined, label: string) => {
      const address = addressOf(medium)
      return address ? [{ kind, address, label: medium?.label || label, group: title, itemId: id }] : []
    }
    return [
      ...entry('video', video, text),
      ...images.flatMap((image) => entry('image', image, '')),
      ...entry('audio', audio, VOICE_SAMPLE),
    ]
  })

/** The place of an item's picture among all of them. */
export function entryIndex(entries: readonly ReviewEntry[], itemId: string, address?: string): number {
  // An outdated address falls back to the item's first entry, and an item without entries to 0,
  // which is also the result for an empty list.
  const own = entries.findIndex((entry) => entry.itemId === itemId && entry.address === address)
  return Math.max(0, own < 0 ? entries.findIndex((entry) => entry.itemId === itemId) : own)
}
