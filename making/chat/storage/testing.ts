/*
 * Swaps the global localStorage for one kept in a Map and returns it, so that a test can fill it.
 * Keys and values count by their length against the limit.
 */
import { vi } from 'vitest'

export function stubPageStorage(limit = 5_200_000): Storage {
  const values = new Map<string, string>()
  const size = () => [...values].reduce((sum, [key, value]) => sum + key.length + value.length, 0)
  const storage: Storage = {
    get length() {
      return values.size
    },
    key: (index) => [...values.keys()][index] ?? null,
    getItem: (key) => values.get(key) ?? null,
    removeItem: (key) => void values.delete(key),
    clear: () => values.clear(),
    setItem(key, value) {
      const old = values.get(key)
      values.set(key, String(value))
      if (size() <= limit) return
      // A write that doesn't fit leaves what was there before.
      if (old === undefined) values.delete(key)
      else values.set(key, old)
      throw new DOMException('full', 'QuotaExceededError')
    },
  }
  vi.stubGlobal('localStorage', storage)
  return storage
}
