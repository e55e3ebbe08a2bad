import { MOST_BETWEEN } from '../keys/between'
import type { LottieAnimation } from './types'

/** As keys of a graphic, some 200 MB. */
const MOST_KEYS = 1_000_000
/** Written in the file itself; more take longer to read than anybody waits. */
const MOST_WRITTEN = 200_000

const timesIn = (list: readonly unknown[]) =>
  list.flatMap((entry) => {
    const time = (entry as { t?: unknown } | null)?.t
    return typeof time === 'number' ? [time] : []
  })

/** Beyond this no picture of it is drawn in time. */
const MOST_LAYERS = 20_000
const DEEPEST = 50

/** How many layers one picture has: a few compositions that hold each other several times make any number. */
function layersShown({ layers = [], assets = [] }: Partial<LottieAnimation>): number {
  const inside = new Map(assets.map((asset) => [asset.id, asset.layers ?? []]))
  const known = new Map<string, number>()
  const countOf = (list: typeof layers, depth = 0): number => {
    if (depth > DEEPEST) return Number.POSITIVE_INFINITY
    return list.reduce((sum, { refId = '' }) => {
      if (!known.has(refId)) {
        // One that holds itself shows nothing there.
        known.set(refId, 0)
        known.set(refId, countOf(inside.get(refId) ?? [], depth + 1))
      }
      return sum + 1 + known.get(refId)!
    }, 0)
  }
  return countOf(layers)
}

/** Whether an animation could take more than a computer has: a few bytes can ask for any number of keys. */
export function isTooLarge(animation: object): boolean {
  if (layersShown(animation) > MOST_LAYERS) return true
  let [keys, written] = [0, 0]
  const open: unknown[] = [animation]
  while (open.length > 0 && keys <= MOST_KEYS && written <= MOST_WRITTEN) {
    const value = open.pop()
    if (typeof value !== 'object' || value === null) continue
    if (Array.isArray(value)) {
      const times = timesIn(value)
      written += times.length
      for (const [index, time] of times.slice(1).entries())
        keys += Math.min(MOST_BETWEEN, Math.abs(time - times[index]!))
    }
    for (const inner of Object.values(value)) if (typeof inner === 'object') open.push(inner)
  }
  return keys > MOST_KEYS || written > MOST_WRITTEN
}
