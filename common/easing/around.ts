/**
 * The two entries of a list in time order between which a time lies, and its share of the way from the first of them
 * to the second. Beyond the list's ends both are the nearest one; null where there is none.
 */
export function around<Entry extends { time: number }>(
  list: readonly Entry[],
  time: number,
): [from: Entry, to: Entry, share: number] | null {
  const next = list.findIndex((entry) => entry.time > time)
  const to = list.at(next)
  if (!to) return null
  const from = next > 0 ? list[next - 1]! : to
  return [from, to, from === to ? 0 : (time - from.time) / (to.time - from.time)]
}
