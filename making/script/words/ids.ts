let made = 0

export const makeId = (prefix: string): string =>
  `${prefix}_${Date.now().toString(36)}${(++made).toString(36)}`

/** The id, or one with the next number behind it. */
export function freeId(wished: string, taken: ReadonlySet<string>): string {
  if (!taken.has(wished)) return wished
  let number = 2
  while (taken.has(`${wished}_${number}`)) number++
  return `${wished}_${number}`
}

const WRITTEN_OUT: Readonly<Record<string, string>> = { ä: 'ae', ö: 'oe', ü: 'ue', ß: 'ss' }

/** The id of an entity from however its name or id was written. */
export function slugId(value: unknown, fallback = 'x'): string {
  const slug = String(value ?? '')
    .normalize('NFC')
    .toLowerCase()
    .replace(/[äöüß]/g, (letter) => WRITTEN_OUT[letter]!)
    .normalize('NFKD')
    .replace(/\p{M}/gu, '')
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_+|_+$/g, '')
    .slice(0, 40)
  return slug || fallback
}
