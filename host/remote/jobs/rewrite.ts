import { sep } from 'node:path'
import { isRecord } from '@/common/basics'
import { withSlashes } from '@/common/media'

/** Pairs of a path over there and the same thing's path here. */
export type Moves = readonly (readonly [from: string, to: string])[]

/** As addresses of local media hold them. */
const encoded = (path: string) => encodeURIComponent(withSlashes(path))

/** What lies below a folder of another system is divided here as everywhere here. */
const below = (rest: string, from: string) =>
  from.includes('\\') && sep === '/' ? rest.replaceAll('\\', '/') : rest

/** Names paths where they lie now, also within addresses; the longest way goes first, since one may lie in another. */
export function withPaths<T>(value: T, moves: Moves): T {
  const pairs = moves
    .flatMap(([from, to]) => [[from, to] as const, [encoded(from), encoded(to)] as const])
    .sort(([a], [b]) => b.length - a.length)
  const change = (now: unknown): unknown => {
    if (typeof now === 'string') {
      const move = pairs.find(([from]) => now.includes(from))
      if (!move) return now
      const [from, to] = move
      return now.startsWith(from) ? to + below(now.slice(from.length), from) : now.replaceAll(from, () => to)
    }
    if (Array.isArray(now)) return now.map(change)
    if (!isRecord(now)) return now
    return Object.fromEntries(Object.entries(now).map(([name, entry]) => [name, change(entry)]))
  }
  return change(value) as T
}
