let made = 0

export const makeId = (prefix: string): string =>
  `${prefix}_${Date.now().toString(36)}${(++made).toString(36)}`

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
