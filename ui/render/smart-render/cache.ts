/*
 * Keeps rendered results in memory and the hashes of an export in localStorage. Results live in a
 * map limited by number and by age, and reading one renews its age, so what is in use stays.
 * Hashes outlast the page, since they are compared with those of a later export. Trouble with the
 * storage leads to a warning or is passed over, and a caller then gets null, as if nothing had
 * been kept.
 */
import type { SegmentHashes } from './segments'

type Payload = { size?: number; byteLength?: number }

interface Entry {
  payload: Payload
  /** Milliseconds since the epoch of the last time it was stored or read. */
  timestamp: number
}

const MINUTE = 60_000
const HASHES_KEPT = 7 * 24 * 60 * MINUTE
const MEGABYTE = 1024 ** 2
const storageKey = (projectId: string) => `smart_render_hashes_${projectId}`
/**
 * A payload that names neither size counts as 0 in the statistics.
 */
const sizeOf = ({ size, byteLength }: Payload) => size ?? byteLength ?? 0

/** Results of renders by the hash of what they show, and the hashes of each project's last export. */
export class SmartRenderCache {
  private readonly entries = new Map<string, Entry>()
  readonly maxEntries = 200
  readonly maxAge = 30 * MINUTE

  /**
   * Drops an entry that is too old as it is asked for, but does not renew one that is still good.
   */
  has = (key: string): boolean => {
    const entry = this.entries.get(key)
    if (!entry) return false
    if (!this.isTooOld(entry)) return true
    this.entries.delete(key)
    return false
  }

  get = (key: string): Payload | null => {
    if (!this.has(key)) return null
    const entry = this.entries.get(key)!
    // Makes the entry the youngest, for its age and for the choice of what put throws out.
    entry.timestamp = Date.now()
    return entry.payload
  }

  put = (key: string, payload: Payload): void => {
    if (this.entries.size >= this.maxEntries) {
      // Goes through the whole map, since reading changes an entry's time but not its place in it.
      // Of equally old ones the first stored goes.
      const [oldest] = [...this.entries].reduce((one, other) =>
        other[1].timestamp < one[1].timestamp ? other : one,
      )
      this.entries.delete(oldest)
    }
    this.entries.set(key, { payload, timestamp: Date.now() })
  }

  invalidate = (key: string) => void this.entries.delete(key)
  clear = () => this.entries.clear()

  cleanup = () => {
    for (const [key, entry] of this.entries) if (this.isTooOld(entry)) this.entries.delete(key)
  }

  getStats = () => {
    const size = [...this.entries.values()].reduce((sum, { payload }) => sum + sizeOf(payload), 0)
    return { entries: this.entries.size, size, sizeMB: (size / MEGABYTE).toFixed(1) }
  }

  persistHashes = async (projectId: string, hashes: SegmentHashes): Promise<void> => {
    try {
      const record = { hashes, timestamp: Date.now(), version: 1 }
      localStorage.setItem(storageKey(projectId), JSON.stringify(record))
    } catch (error) {
      console.warn('[SmartRenderCache] Failed to persist hashes:', error)
    }
  }

  loadHashes = (projectId: string): SegmentHashes | null => {
    try {
      const text = localStorage.getItem(storageKey(projectId))
      if (!text) return null
      const { hashes, timestamp } = JSON.parse(text)
      // Hashes past their week are removed from the storage as well, below.
      if (Date.now() - timestamp <= HASHES_KEPT) return hashes ?? null
      localStorage.removeItem(storageKey(projectId))
    } catch (error) {
      console.warn('[SmartRenderCache] Failed to load hashes:', error)
    }
    return null
  }

  clearPersistedHashes = (projectId: string): void => {
    try {
      localStorage.removeItem(storageKey(projectId))
    } catch {
      // A closed storage holds nothing.
    }
  }

  private isTooOld = ({ timestamp }: Entry) => Date.now() - timestamp > this.maxAge
}

export const smartRenderCache = new SmartRenderCache()
