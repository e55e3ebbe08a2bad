const plain = (name: unknown) =>
  String(name ?? '')
    .toLowerCase()
    .replace(/\s+/g, ' ')
    .trim()

const isLetter = (character = '') => /[\p{L}\p{N}]/u.test(character)

/** Whether words stand in a text as they are, not as a part of others: "Staffel 1" is not in "Staffel 10". */
function holds(text: string, words: string): boolean {
  for (let at = text.indexOf(words); at >= 0; at = text.indexOf(words, at + 1))
    if (!isLetter(text[at - 1]) && !isLetter(text[at + words.length])) return true
  return false
}

/** What is called exactly so; else all whose names hold the words. */
export function allNamed<Item extends { name: string }>(items: readonly Item[], wanted: unknown): Item[] {
  const words = plain(wanted)
  if (!words) return []
  const exact = items.filter(({ name }) => plain(name) === words)
  return exact.length > 0 ? exact : items.filter(({ name }) => holds(plain(name), words))
}

/** Likewise the first one, or one whose name the words hold. */
export function findNamed<Item extends { name: string }>(items: readonly Item[], wanted: unknown) {
  const [found] = allNamed(items, wanted)
  if (found) return found
  const words = plain(wanted)
  return items.find(({ name }) => plain(name) && holds(words, plain(name))) ?? null
}
