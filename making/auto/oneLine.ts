/** Lists as people type them, a line for each thing or " - " between them, as a sentence would have them. */
export const inOneLine = (request: string): string =>
  request
    .trim()
    .replace(
      /([.,:;!?–—(]?)\s*\n\s*([-–•*·]\s*)?|\s+[-•·|/+]\s+/gu,
      (_, mark?: string, bullet?: string) => `${!mark || (mark === ':' && bullet) ? ',' : mark} `,
    )
