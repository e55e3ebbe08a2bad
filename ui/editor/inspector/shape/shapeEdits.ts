import { isRecord } from '@/common/basics'
import type { ClipProps, KeyframeMap } from '@/common/project'

/** A record with the value at a path such as `repeater.copies` replaced; records on the way are made. */
function withValueAt(record: unknown, [key, ...rest]: readonly string[], value: unknown): unknown {
  if (key === undefined) return value
  const base = isRecord(record) ? record : {}
  return { ...base, [key]: withValueAt(base[key], rest, value) }
}

export const valueAtPath = (record: unknown, path: string): unknown =>
  path.split('.').reduce<unknown>((value, key) => (isRecord(value) ? value[key] : undefined), record)

/** What changes in a shape's properties when one of them is set. */
export function propsWith(props: ClipProps, path: string, value: unknown): ClipProps {
  const [key, ...rest] = path.split('.') as [string, ...string[]]
  const change: ClipProps = { [key]: withValueAt(props[key], rest, value) }
  // Older edits have left values under the whole path, which would hide the new one.
  return rest.length && path in props ? { ...change, [path]: undefined } : change
}

/** The same for several, one after the other. */
export function propsWithAll(props: ClipProps, values: ClipProps): ClipProps {
  let changes: ClipProps = {}
  for (const [path, value] of Object.entries(values))
    changes = { ...changes, ...propsWith({ ...props, ...changes }, path, value) }
  return changes
}

/** Keyframes under other names; those that get none are gone. */
export function renamedKeyframes(
  keyframes: KeyframeMap = {},
  rename: (property: string) => string | null,
): KeyframeMap {
  const named = Object.entries(keyframes).map(([property, list]) => [rename(property), list] as const)
  return Object.fromEntries(named.filter(([property]) => property !== null))
}

/** Effects are named by their place in the list: those behind a removed one move up. */
export const withoutEffect = (removed: number) => (property: string) => {
  const [, place, name] = /^effects\.(\d+)\.(.+)$/.exec(property) ?? []
  if (place === undefined || Number(place) < removed) return property
  return Number(place) === removed ? null : `effects.${Number(place) - 1}.${name}`
}

/** The list with one entry taken to another's place. */
export function movedTo<Item>(list: readonly Item[], item: Item, target: Item): Item[] {
  const rest = list.filter((entry) => entry !== item)
  const place = list.indexOf(target)
  return place < 0 ? [...list] : rest.toSpliced(place, 0, item)
}

const OPERATORS = ['trimPaths', 'repeater', 'mergePaths'] as const
export type Operator = (typeof OPERATORS)[number]

/** All three operators, in the order that the shape keeps. */
export function operatorOrderOf(stored: readonly string[] | undefined): Operator[] {
  const known = (stored ?? []).filter((name): name is Operator =>
    (OPERATORS as readonly string[]).includes(name),
  )
  return [...new Set([...known, ...OPERATORS])]
}
