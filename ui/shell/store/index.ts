import { useCallback, useRef, useSyncExternalStore } from 'react'

export interface ReadableStore<T> {
  get(): T
  subscribe(listener: () => void): () => void
}

export interface Store<T> extends ReadableStore<T> {
  set(next: T | ((current: T) => T)): void
}

export function createStore<T>(initial: T): Store<T> {
  let value = initial
  const listeners = new Set<() => void>()
  return {
    get: () => value,
    set(next) {
      const changed = typeof next === 'function' ? (next as (current: T) => T)(value) : next
      if (Object.is(changed, value)) return
      value = changed
      for (const listener of [...listeners]) listener()
    },
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

/** Re-renders the caller only when what it selected changed. */
export function useStoreSelector<T, R>(
  store: ReadableStore<T>,
  selector: (value: T) => R,
  isEqual: (a: R, b: R) => boolean = Object.is,
): R {
  const last = useRef<{ of: T; by: (value: T) => R; value: R } | null>(null)
  const getSnapshot = () => {
    const current = store.get()
    const kept = last.current
    if (kept && Object.is(kept.of, current) && kept.by === selector) return kept.value
    const selected = selector(current)
    // A selector may build a new list or record each time; the old one stays while it says the same.
    const value = kept && isEqual(kept.value, selected) ? kept.value : selected
    last.current = { of: current, by: selector, value }
    return value
  }
  const subscribe = useCallback((listener: () => void) => store.subscribe(listener), [store])
  return useSyncExternalStore(subscribe, getSnapshot)
}

/** For selectors that answer a fresh record or list of unchanged members. */
export function shallowEqual<T>(a: T, b: T): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  const keys = Object.keys(a) as (keyof T)[]
  return keys.length === Object.keys(b).length && keys.every((key) => Object.is(a[key], b[key]))
}
