import { useState } from 'react'
import { storedJson, storedList, storeJson } from '@/common/basics'
import type { StockItem } from '@/making/stock'
import { FavoritesManager } from '../favorites'

const MOST_RECENT = 40

/** Things that were starred or used, kept whole: no service is asked for them again. */
export function useStoredList<Item>(key: string, idOf: (item: Item) => string) {
  const [items, setItems] = useState<readonly Item[]>(() => storedList(key))
  const has = (item: Item) => items.some((other) => idOf(other) === idOf(item))
  const change = (next: readonly Item[]) => {
    setItems(next)
    storeJson(key, next)
  }
  const without = (item: Item) => items.filter((other) => idOf(other) !== idOf(item))
  return {
    items,
    has,
    toggle: (item: Item) => change(has(item) ? without(item) : [...items, item]),
    use: (item: Item) => change([item, ...without(item)].slice(0, MOST_RECENT)),
  }
}

/** The starred hits of a service. They are kept whole by their id, since it can't be asked for one hit. */
export function useStars(kind: string, key = `${kind}_favorites_cache`) {
  const [, redraw] = useState(0)
  return {
    list(): StockItem[] {
      const known = storedJson<Record<string, StockItem>>(key) ?? {}
      return FavoritesManager.getFavorites(kind).flatMap((id) =>
        Object.hasOwn(known, id) ? [known[id]!] : [],
      )
    },
    /** What a hit's card shows of it. */
    of: (item: StockItem) => ({
      isFavorite: FavoritesManager.isFavorite(item.id, kind),
      onStar() {
        if (FavoritesManager.toggleFavorite(item.id, kind))
          storeJson(key, { ...storedJson<object>(key), [item.id]: item })
        redraw((count) => count + 1)
      },
    }),
  }
}
