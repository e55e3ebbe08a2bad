import { useState } from 'react'
import { storedJson, storedList, storeJson } from '@/common/basics'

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

/** Records of starred hits by their id; services can't be asked for one hit. */
export const favoritesCache = <Item extends { id: string }>(key: string) => ({
  keep: (item: Item) => storeJson(key, { ...storedJson<object>(key), [item.id]: item }),
  find(ids: readonly string[]): Item[] {
    const known = storedJson<Record<string, Item>>(key) ?? {}
    return ids.flatMap((id) => (Object.hasOwn(known, id) ? [known[id]!] : []))
  },
})
