import { sep } from 'node:path'
import { isRecord, mapValues } from '@/common/basics'
import { withSlashes } from '@/common/media'

/** Pairs of a path over there and the same thing's path here. */
export type Moves = readonly (readonly [from: string, to: string])[]

/** As addresses of local media hold them. */
const encoded = (path: string) => encodeURIComponent(withSlashes(path))

/** What lies below a folder of another system is divided here as everywhere here. */
const below = (rest: string, from: string) =>
  from.includes('\\') && sep === '/' ? rest.replaceAll('\\', '/') : rest

/** What comes behind a whole name, also in a sentence: "Film" is not the beginning of "Film 2". */
const ENDS = String.raw`(?=$|[/\\?#"',;:!]|%2F|%5C|\.(?:\s|$))`
const wholly = (path: string) => new RegExp(path.replace(/[.*+?^${}()|[\]\\]/g, '\\$&') + ENDS, 'g')

/** Names paths where they lie now, also within addresses; the longest way goes first, since one may lie in another. */
export function withPaths<T>(value: T, moves: Moves): T {
  const pairs = moves
    .flatMap(([from, to]) => [[from, to] as const, [encoded(from), encoded(to)] as const])
    .sort(([a], [b]) => b.length - a.length)
    .map(([from, to]) => ({ from, to, name: wholly(from) }))
  const change = (now: unknown): unknown => {
    if (typeof now === 'string') {
      const move = pairs.find(({ name }) => now.search(name) >= 0)
      if (!move) return now
      const { from, to, name } = move
      return now.search(name) === 0 ? to + below(now.slice(from.length), from) : now.replace(name, () => to)
    }
    if (Array.isArray(now)) return now.map(change)
    if (!isRecord(now)) return now
    return mapValues(now, (entry) => change(entry))
  }
  return change(value) as T
}
