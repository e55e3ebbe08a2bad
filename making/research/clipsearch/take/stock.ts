import { unlessStopped } from '@/making/model'
import type { StockItem } from '@/making/stock'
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
      key: `c${at + 1}`,
      kind: 'picture',
      source: stock.source === 'pixabay' ? 'Pixabay' : 'Pexels',
      title: stock.title,
      description: '',
      url: stock.sourceUrl || stock.downloadUrl,
      mediaUrl: stock.downloadUrl,
      thumbnail: stock.thumbnail || stock.downloadUrl,
      width: stock.width,
      height: stock.height,
      stock,
      query: '',
    }),
  )
  const { ordered } = await lookAtFirst(slot, candidates, deps).catch(
    unlessStopped({ ordered: candidates }, '[webClipSearch] stock order not judged, as it came:'),
  )
  return ordered.map((one) => one.stock!)
}
