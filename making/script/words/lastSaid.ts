/** What changes an order stands below it: the last line that says something of a matter decides it. */
export const lastSaid = <Said>(
  order: string | null | undefined,
  read: (line: string) => Said | null,
): Said | null =>
  (order ?? '')
    .split('\n')
    .reverse()
    .map(read)
    .find((said) => said !== null) ?? null
