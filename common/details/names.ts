import { matchKey, slugId } from './normalize'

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

/** Whom somebody has renamed since. Who came with a film has their first name as id, too. */
export const onceCalled = <Entry extends { id: string; formerNames: readonly string[] }>(
  name: string,
  entries: readonly Entry[],
): Entry | undefined =>
  entries.find(
    ({ id, formerNames }) =>
      id === slugId(name) || formerNames.some((former) => matchKey(former) === matchKey(name)),
  )
