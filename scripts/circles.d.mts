/**
 * Only the keys of an inner Map count, as a Set's members do.
 */
export function circlesIn(
  ways: ReadonlyMap<string, ReadonlySet<string> | ReadonlyMap<string, unknown>>,
): string[][]
