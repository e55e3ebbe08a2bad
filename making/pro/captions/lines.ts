const lengthOf = (words: readonly string[]) => words.join(' ').length

function filled(words: readonly string[], width: number): string[][] {
  const lines: string[][] = []
  for (const word of words) {
    const line = lines.at(-1)
    if (line && lengthOf([...line, word]) <= width) line.push(word)
    else lines.push([word])
  }
  return lines
}

/** Spreads a caption over no more lines than it needs, all about as long. */
export function cueOverLines(
  text: string,
  wordsPerLine: number,
  lines: number,
  charsPerLine?: number,
): string {
  const words = text.split(/\s+/).filter(Boolean)
  const whole = lengthOf(words)
  const byLetters = charsPerLine && charsPerLine > 0 ? Math.ceil(whole / charsPerLine) : 1
  const needed = Math.max(1, Math.min(lines, Math.max(Math.ceil(words.length / wordsPerLine), byLetters)))
  let width = Math.ceil(whole / needed)
  while (width < whole && filled(words, width).length > needed) width++
  return filled(words, width)
    .map((line) => line.join(' '))
    .join('\n')
}
