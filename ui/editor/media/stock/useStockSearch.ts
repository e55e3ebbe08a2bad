/*
 * Turns typed words or a chosen category into the item list of a stock panel. Text that has rested
 * for 500 ms and clicks on a category both act on one `pages` object, while favourites come from
 * the stored list without a search. The returned `frame` joins the lookup's own props with the
 * categories, the error and the paging state, ready for the panel to spread.
 */
import type { StockItem } from '@/making/stock'
import { globalToast } from '@/ui/shell/toast'
import { useLookup } from '../library/Browser'
import { type Found, usePages, useRestedText } from '../library/pages'
import { useStars } from '../library/storedList'
import type { StockCategory } from './categories'

const SEARCH_AFTER_MS = 500

export interface StockSource {
  /** Names the panel in the log. */
  tag: string
  finds: 'videos' | 'images' | 'sounds'
  label: string
  categories: readonly StockCategory[]
  favorites: string
  failed: string
  find(query: string, page: number): Promise<Found<StockItem>>
}

/** The hits of a free collection: for words, or of a category, which may also be found by the words of `usual`. */
export function useStockSearch(source: StockSource, isUsable: boolean, first: string, usual?: string) {
  const { search, category, setCategory, setSearch, frame } = useLookup(source.label, first)
  const stars = useStars(source.favorites)
  const pages = usePages<StockItem, string>(source.find, (message, error) => {
    console.error(`[${source.tag}] Error fetching ${source.finds}:`, error)
    globalToast.error(message || source.failed)
  })
  const onCategory = (id: string) => {
    setCategory(id)
    setSearch('')
    // A category without a query of its own takes `usual`. 'favorites' is tested first, as `usual`
    // would otherwise turn it into a search.
    const query = source.categories.find((entry) => entry.id === id)?.query ?? usual
    if (id === 'favorites') pages.show(stars.list())
    else if (query) pages.search(query)
    else pages.show([])
  }
  // Blank text returns to the current category; other text is sent untrimmed.
  useRestedText(search, SEARCH_AFTER_MS, isUsable, (text) =>
    text.trim() ? pages.search(text) : onCategory(category),
  )
  const { items, error, course } = pages
  const { categories } = source
  return { search, category, items, stars, frame: { ...frame, categories, onCategory, error, ...course } }
}
