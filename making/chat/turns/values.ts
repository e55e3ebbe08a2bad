import { isNumber, isRecord, millionths } from '@/common/basics'
import { isEqual } from './flatten'

/** Times in a clip that was cut are worked out anew. */
const written = (value: unknown) =>
  JSON.stringify(value ?? null, (_, part) => (isNumber(part) ? millionths(part) : part))
const isAlike = (one: unknown, other: unknown) => isEqual(one, other) || written(one) === written(other)

/** Something as it was before a turn, right after it, and now. */
export interface Then<Value> {
  old: Value
  made: Value
  here: Value
}

type Item = { id?: unknown; id1?: unknown; id2?: unknown }
/** Links have the ids of both clips. */
const idOf = ({ id, id1, id2 }: Item) => id ?? (id1 && `${id1} ${id2}`)
const isList = (value: unknown): value is Item[] =>
  Array.isArray(value) && value.every((item) => isRecord(item) && idOf(item) !== undefined)

/** Collections: each of their values stands for itself, also where there was none before. */
const COLLECTIONS = new Set(['props', 'audio', 'keyframes'])

/**
 * A value without what a turn has changed of it. What was changed again since is told to `lose`, and goes back as well.
 */
export function takeBack({ old, made, here }: Then<unknown>, lose: () => void, field = ''): unknown {
  if (isAlike(old, made) || isAlike(old, here)) return here
  if (isAlike(made, here)) return old
  const [before, after, now] = [old, made, here].map((value) =>
    COLLECTIONS.has(field) ? (value ?? {}) : value,
  )
  if (isRecord(before) && isRecord(after) && isRecord(now)) {
    const names = Object.keys({ ...before, ...now })
    const values = names.map((name) => [
      name,
      takeBack({ old: before[name], made: after[name], here: now[name] }, lose, name),
    ])
    return Object.fromEntries(values.filter(([, value]) => value !== undefined))
  }
  const lists = [old ?? [], made ?? [], here ?? []]
  if (lists.every(isList)) {
    const [was, then, is] = lists.map((list) => new Map(list.map((item) => [idOf(item), item])))
    return [...new Set([...is!.keys(), ...was!.keys()])].flatMap(
      (id) => takeBack({ old: was!.get(id), made: then!.get(id), here: is!.get(id) }, lose) ?? [],
    )
  }
  lose()
  return old
}
