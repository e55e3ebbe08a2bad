/*
 * Finds one stock item for a slot by asking with ever fewer words until a usable hit turns up. For
 * each wording the first library with hits answers; several pictures are ranked against the slot
 * first, and points decide where that gives nothing. The caller's set of used ids is checked and
 * filled without an await in between, so slots that search at once don't take the same id.
 */
import { unlessStopped } from '@/making/model'
import type { StockItem } from '@/making/stock'
import type { Slot, StockDeps } from '../types'

const HITS = 15

/** A library finds little for many words: they become fewer from the end. */
export function queryVariants(query: string | undefined): string[] {
  // "red old car" gives "red old car", "red old" and "red". An empty query gives no wording, so no
  // library is asked.
  const words = (query ?? '').split(/\s+/).filter(Boolean)
  return words.map((_, at) => words.slice(0, words.length - at).join(' '))
}

/** Long enough counts most, then the shape. */
export function pickClip(
  hits: readonly StockItem[],
  { seconds, portrait, used }: { seconds: number; portrait: boolean; used?: ReadonlySet<string> },
): StockItem | null {
  // For 5 upright seconds, an 8-second wide clip gets 2 and a 3-second upright one gets 1. A
  // square counts as wide.
  const points = ({ duration, width, height }: StockItem) =>
    (duration !== undefined && duration >= seconds ? 2 : 0) +
    (width && height && height > width === portrait ? 1 : 0)
  return (
    hits
      .filter(({ id, downloadUrl }) => downloadUrl && !used?.has(id))
      .sort((a, b) => points(b) - points(a))[0] ?? null
  )
}

async function hitsOf(query: string, kind: 'image' | 'video', deps: StockDeps): Promise<StockItem[]> {
  const libraries =
    kind === 'image'
      ? [deps.searchPexelsImages, deps.searchPixabayImages]
      : [deps.searchPexelsVideos, deps.searchPixabayVideos]
  // The second library is asked only when the first brought no hits.
  for (const search of libraries) {
    const found = await search(query, 1, HITS).catch(
      unlessStopped({ images: [] }, `[proOutsideClips] search for ${query} failed:`),
    )
    const hits = 'images' in found ? found.images : found.videos
    if (hits.length > 0) return hits
  }
  return []
}

/** The hit that a slot takes; no other slot gets it. */
export async function stockPick(
  slot: Slot,
  deps: StockDeps,
  { kind, portrait, used }: { kind: 'image' | 'video'; portrait: boolean; used: Set<string> },
): Promise<StockItem | null> {
  for (const query of queryVariants(slot.query)) {
    const hits = await hitsOf(query, kind, deps)
    const ranked = kind === 'image' && hits.length > 1 ? await deps.rankStock(slot, hits) : null
    const seconds = kind === 'image' ? 0 : Number(slot.seconds) || 0
    const pick =
      ranked?.find(({ id, downloadUrl }) => downloadUrl && !used.has(id)) ??
      pickClip(hits, { seconds, portrait, used })
    // Hits that are all taken or can't be downloaded lead to the shorter wording.
    if (!pick) continue
    used.add(pick.id)
    return pick
  }
  return null
}
