/*
 * Keeps a line of leases in memory in which the first one holds the card. Entering gives an id,
 * waiting lasts until that id is first or the wait ends, and leaving wakes those who wait. Taking
 * somebody out of the line must be announced, or the next one notices it late.
 */
import { createNews } from './waiting'

interface Lease {
  id: string
  label: string
  seenAt: number
}

const LAPSES_AFTER_MS = 90_000

/** Hands out the graphics card, to one after another. */
export function createLeases() {
  const news = createNews()
  let line: Lease[] = []
  const isFirst = (id: string) => line[0]?.id === id

  function forgetSilent() {
    const now = Date.now()
    const left = line.filter(({ seenAt }) => now - seenAt < LAPSES_AFTER_MS)
    // The same length means nobody lapsed, so nobody is woken for nothing.
    if (left.length === line.length) return
    line = left
    news.announce()
  }

  return {
    /** Everybody who ever had it, in order. */
    granted: [] as string[],
    holder: () => line[0]?.label ?? null,
    waiting: () => line.slice(1).map(({ label }) => label),
    enter(label: string) {
      forgetSilent()
      const lease = { id: crypto.randomUUID(), label, seenAt: Date.now() }
      line.push(lease)
      const granted = isFirst(lease.id)
      if (granted) this.granted.push(label)
      return { id: lease.id, granted }
    },
    async wait(id: string, signal: AbortSignal) {
      const lease = line.find((one) => one.id === id)
      if (!lease) return null
      lease.seenAt = Date.now()
      await news.until(() => isFirst(id), signal)
      // A long wait counts as a sign of life up to its end, not just its start.
      lease.seenAt = Date.now()
      if (isFirst(id)) this.granted.push(lease.label)
      return { id, granted: isFirst(id) }
    },
    beat(id: string): boolean {
      const lease = line.find((one) => one.id === id)
      if (lease) lease.seenAt = Date.now()
      return lease !== undefined
    },
    leave(id: string) {
      line = line.filter((one) => one.id !== id)
      news.announce()
    },
  }
}
