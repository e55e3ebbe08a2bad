export interface ReadableStore<T> {
  get(): T
  subscribe(listener: () => void): () => void
}

export interface Store<T> extends ReadableStore<T> {
  set(next: T | ((current: T) => T)): void
}

/** Whoever wants to hear of something, and how they are told. One that fails ends the telling, unless `failed` takes it. */
export function createListeners<Told extends unknown[] = []>(
  failed: (error: unknown) => void = (error) => {
    throw error
  },
) {
  const listeners = new Set<(...told: Told) => void>()
  return {
    subscribe(listener: (...told: Told) => void): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    tell(...told: Told) {
      for (const listener of [...listeners])
        try {
          listener(...told)
        } catch (error) {
          failed(error)
        }
    },
  }
}

/** What was offered last, until whoever did so takes it away. */
export function createOffer<T>() {
  let current: T | null = null
  return {
    get: () => current,
    offer(own: T): () => void {
      current = own
      return () => {
        if (current === own) current = null
      }
    },
  }
}

/** Ends several things at once. */
export const endingAll =
  (...ends: readonly (() => void)[]) =>
  () => {
    for (const end of ends) end()
  }

/** Hears of several things at once. */
export const listenToAll =
  (...sources: readonly ReadableStore<unknown>['subscribe'][]): ReadableStore<unknown>['subscribe'] =>
  (listener) =>
    endingAll(...sources.map((subscribe) => subscribe(listener)))

export function createStore<T>(initial: T): Store<T> {
  let value = initial
  const { subscribe, tell } = createListeners()
  return {
    subscribe,
    get: () => value,
    set(next) {
      const changed = typeof next === 'function' ? (next as (current: T) => T)(value) : next
      if (Object.is(changed, value)) return
      value = changed
      tell()
    },
  }
}

/** For selectors that answer a fresh record or list of unchanged members. */
export function shallowEqual<T>(a: T, b: T): boolean {
  if (Object.is(a, b)) return true
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false
  const keys = Object.keys(a) as (keyof T)[]
  return keys.length === Object.keys(b).length && keys.every((key) => Object.is(a[key], b[key]))
}
