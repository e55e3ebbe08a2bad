/**
 * Wraps one IndexedDB object store as a map from keys to texts, where a removed key stays as a
 * null entry. Opening races against a timer; after that, each read or write starts its own
 * transaction.
 */
const STORE = 'texts'
/** Nobody waits longer for the first screen. */
const OPENS_WITHIN_MS = 2000

const settled = <T>(request: IDBRequest<T>) =>
  new Promise<T>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })

export interface KeptTexts {
  get(key: string): Promise<string | null | undefined>
  all(): Promise<[key: string, text: string | null][]>
  /** Null stands for what was removed. */
  write(changes: ReadonlyMap<string, string | null>): void
}

/** A store whose changes are on the disk at once. */
export async function openKeptTexts(name: string): Promise<KeptTexts> {
  const opening = indexedDB.open(name, 1)
  // Runs only when the database is new. The store has no key path, so `put` must be given the key.
  opening.onupgradeneeded = () => opening.result.createObjectStore(STORE)
  const tooLate = new Promise<never>((_, reject) => {
    setTimeout(() => reject(new Error('the database does not open')), OPENS_WITHIN_MS)
  })
  const database = await Promise.race([settled(opening), tooLate])
  const reading = () => database.transaction(STORE).objectStore(STORE)
  return {
    get: (key) => settled(reading().get(key)),
    async all() {
      const store = reading()
      // Both lists come from one transaction and in key order, so equal positions belong together.
      const [keys, texts] = await Promise.all([settled(store.getAllKeys()), settled(store.getAll())])
      return keys.map((key, i) => [String(key), texts[i]])
    },
    write(changes) {
      const store = database.transaction(STORE, 'readwrite').objectStore(STORE)
      // One transaction holds all changes: they land together or not at all.
      for (const [key, text] of changes) store.put(text, key)
    },
  }
}
