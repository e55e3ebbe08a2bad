import { MOST_BETWEEN } from '../keys/between'

/** As keys of a graphic, some 200 MB. */
const MOST_KEYS = 1_000_000

const timesIn = (list: readonly unknown[]) =>
  list.flatMap((entry) => {
    const time = (entry as { t?: unknown } | null)?.t
    return typeof time === 'number' ? [time] : []
  })

/** Whether reading an animation could take more than a computer has: a few bytes can ask for any number of keys. */
export function isTooLarge(animation: object): boolean {
  let keys = 0
  const open: unknown[] = [animation]
  while (open.length > 0 && keys <= MOST_KEYS) {
    const value = open.pop()
    if (typeof value !== 'object' || value === null) continue
    if (Array.isArray(value)) {
      const times = timesIn(value)
      for (const [index, time] of times.slice(1).entries())
        keys += Math.min(MOST_BETWEEN, Math.abs(time - times[index]!))
    }
    for (const inner of Object.values(value)) if (typeof inner === 'object') open.push(inner)
  }
  return keys > MOST_KEYS
}
