const MAX_NAME_LEN = 80
const RESERVED_NAMES = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i

/** Makes any text a folder name that every system accepts; what can't be saved becomes "KI-Projekt". */
export function sanitizeName(raw: unknown): string {
  const name = String(raw ?? '')
    // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what has to go
    .replace(/[<>:"/\\|?*\u0000-\u001f]/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[. ]+$/, '')
    .slice(0, MAX_NAME_LEN)
    .trim()
    // Names with a dot in front are hidden, and cutting can uncover a new last dot.
    .replace(/^[. ]+|[. ]+$/g, '')
  return !name || RESERVED_NAMES.test(name) ? 'KI-Projekt' : name
}
