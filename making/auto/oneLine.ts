/** Lists as people type them, a line for each thing or " - " between them, as a sentence would have them. */
export const inOneLine = (request: string): string =>
  request.trim().replace(
    /([.,:;!?–—(]?)\s*\n\s*([-–•*·]\s*)?(\p{Lu}?)|\s+[-•·|/+]\s+(\p{Lu}?)/gu,
    (_, mark?: string, bullet?: string, first?: string, next?: string) =>
      // Capitals say nothing there.
      `${!mark || (mark === ':' && bullet) ? ',' : mark} ${(first ?? next ?? '').toLowerCase()}`,
  )
