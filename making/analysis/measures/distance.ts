/** How differently two words are written: 0 for the same, 1 for nothing in common. */
export function editDistance(one: string, other: string): number {
  if (one === other) return 0
  if (!one || !other) return 1
  let row = Array.from({ length: other.length + 1 }, (_, at) => at)
  for (const [line, letter] of [...one].entries()) {
    const next = [line + 1]
    for (const [at, against] of [...other].entries())
      next.push(Math.min(row[at + 1]! + 1, next[at]! + 1, row[at]! + Number(letter !== against)))
    row = next
  }
  return row.at(-1)! / Math.max(one.length, other.length)
}
