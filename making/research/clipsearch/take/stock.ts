/*
 * Wraps an insert's stock photos as search candidates, has the shared first look order them, and
 * unwraps the result. Fewer than two photos, or no vision model, gives back a copy in the order
 * received.
 */
import { unlessStopped } from '@/making/model'
import type { StockItem } from '@/making/stock'
import { stockFound } from '../candidates/sources'
import type { SearchDeps } from '../deps/types'
import { lookAtFirst } from '../look'
import type { ClipCandidate, InsertSlot } from '../types'

/** Orders a library's photos by how well they fit an insert. */
export async function rankStock(
  slot: InsertSlot,
  items: readonly StockItem[],
  deps: SearchDeps,
): Promise<StockItem[]> {
  if (items.length < 2 || !deps.askVision) return [...items]
  const candidates = items.map(
    (stock, at): ClipCandidate => ({
      ...stockFound('picture')(stock),
      key: `c${at + 1}`,
      thumbnail: stock.thumbnail || stock.downloadUrl,
      query: '',
    }),
  )
  // A failed look costs only the ranking.
  const { ordered } = await lookAtFirst(slot, candidates, deps).catch(
    unlessStopped({ ordered: candidates }, '[webClipSearch] stock order not judged, as it came:'),
  )
  return ordered.map((one) => one.stock!)
}
