import { matchKey } from './normalize'

/** Who is called so; of people also the only one with that first name. */
export function calledSo<Entry extends { name: string }>(
  name: string,
  entries: readonly Entry[],
  { isPerson }: { isPerson: boolean },
): Entry | undefined {
  const key = matchKey(name)
  const alike = entries.filter((entry) => isPerson && matchKey(entry.name).startsWith(`${key} `))
  return entries.find((entry) => matchKey(entry.name) === key) ?? (alike.length === 1 ? alike[0] : undefined)
}
