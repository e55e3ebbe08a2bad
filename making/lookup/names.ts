/** Words that say nothing of what a picture shows. */
const PICTURE_WORDS = new Set('file jpg jpeg png webp photo image picture crop cropped img dsc'.split(' '))

export const withoutFile = (title: string) => title.replace(/^(File|Datei):/i, '')

const tokensOf = (text: string): string[] =>
  text
    .replace(/^File:/i, '')
    .replace(/\.(jpe?g|png|webp|gif|tiff?)$/i, '')
    .replace(/\([^)]*\)/g, ' ')
    .toLowerCase()
    .split(/[^\p{L}\p{N}]+/u)
    .filter((token) => token && !/^\d+$/.test(token) && !PICTURE_WORDS.has(token))

/** Whether a text, or one part of a list, names exactly this; it may say more unless the whole is asked for. */
export function namesMatch(name: string, text: string, { whole = true } = {}): boolean {
  const wanted = tokensOf(name)
  if (wanted.length === 0) return false
  return text.split(/[,;/|]+/).some((part) => {
    const said = tokensOf(part)
    if (said.length === 0) return false
    if (said.join('') === wanted.join('')) return true
    return whole
      ? said.length === wanted.length && said.every((token) => wanted.includes(token))
      : wanted.every((token) => said.includes(token))
  })
}
