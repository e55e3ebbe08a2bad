import { type SetStateAction, useCallback, useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { storedJson, storeJson } from '@/common/basics'
import { createListeners, type ReadableStore } from '@/common/store'

const itself = (value: unknown) => value

/** Re-renders the caller only when what it selected changed; without a selector, with each change. */
export function useStoreSelector<T, R = T>(
  store: ReadableStore<T>,
  selector: (value: T) => R = itself as (value: T) => R,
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

/** What people have begun or set, by its place and field. */
export const kept = new Map<string, unknown>()
const { subscribe, tell } = createListeners()

/** Like useState, but it is still there for who has looked elsewhere meanwhile, and the same wherever it is shown. */
export function useKept<Value>(id: string, first: Value | (() => Value)) {
  const [begun] = useState(first)
  const value = useSyncExternalStore(subscribe, () => (kept.has(id) ? (kept.get(id) as Value) : begun))
  useEffect(() => void kept.set(id, value), [id, value])
  const change = useCallback(
    (next: SetStateAction<Value>) => {
      kept.set(id, next instanceof Function ? next(kept.get(id) as Value) : next)
      tell()
    },
    [id],
  )
  return [value, change] as const
}

/** The same for what people write: it also outlives the application. */
export function useWritten<Value>(id: string, first: Value) {
  const key = `zq_written ${id}`
  if (!kept.has(id)) kept.set(id, storedJson<Value>(key) ?? first)
  const [value, change] = useKept(id, first)
  const write = (next: SetStateAction<Value>) => {
    change(next)
    storeJson(key, kept.get(id))
  }
  return [value, write] as const
}

/** For effects: takes what they wait for unless they are over by then. Gives what ends them. */
export function takeUnlessOver<Value>(found: Promise<Value>, take: (value: Value) => void) {
  const over = new AbortController()
  void found.then((value) => over.signal.aborted || take(value))
  return () => over.abort()
}
