import { isRecord } from '@/common/basics'

/** Pairs of a path over there and the same thing's path here. */
export type Moves = readonly (readonly [from: string, to: string])[]

/** As addresses of local media hold them. */
const encoded = encodeURIComponent

/** Names paths where they lie now, also within addresses; the longest way goes first, since one may lie in another. */
export function withPaths<T>(value: T, moves: Moves): T {
  const pairs = moves
    .flatMap(([from, to]) => [[from, to] as const, [encoded(from), encoded(to)] as const])
    .sort(([a], [b]) => b.length - a.length)
  const change = (now: unknown): unknown => {
    if (typeof now === 'string') {
      const move = pairs.find(([from]) => now.includes(from))
      return move ? now.replaceAll(move[0], () => move[1]) : now
    }
    if (Array.isArray(now)) return now.map(change)
    if (!isRecord(now)) return now
    return Object.fromEntries(Object.entries(now).map(([name, entry]) => [name, change(entry)]))
  }
  return change(value) as T
}
