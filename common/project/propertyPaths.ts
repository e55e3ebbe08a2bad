import { isRecord, recordIn } from '../basics'
import type { ClipProps } from './clip'

/** A record with the value at a path such as `repeater.copies` replaced; records on the way are made. */
function withValueAt(record: unknown, [key, ...rest]: readonly string[], value: unknown): unknown {
  if (key === undefined) return value
  const base = recordIn(record)
  return { ...base, [key]: withValueAt(base[key], rest, value) }
}

export const valueAtPath = (record: unknown, path: string): unknown =>
  path.split('.').reduce<unknown>((value, key) => (isRecord(value) ? value[key] : undefined), record)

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
