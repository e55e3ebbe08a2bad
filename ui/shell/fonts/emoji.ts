/** The shipped picture of an emoji, beside the pages. */
export function emojiSvgUrl(emoji: string): string {
  const points = Array.from(emoji, (character) => character.codePointAt(0)!.toString(16))
  return `emoji/${points.filter((point) => point !== 'fe0f').join('-')}.svg`
}
