import { PUNCTUATION_CODES } from './shortcutGrammar'

/** What the keys of this keyboard say, by what they say on a US one. */
let printed: ReadonlyMap<string, string> = new Map()

interface LayoutReader {
  keyboard?: { getLayoutMap(): Promise<ReadonlyMap<string, string>> }
}

/** What stands on a key whose place on a US keyboard is that of `key`. */
export const printedOn = (key: string): string => printed.get(key) ?? key

/** What to press for a binding: "[" has no key of its own on a German keyboard, "Ü" lies in its place. */
export function keyToPress(key: string): string {
  const hasOwnKey = !printed.size || [...printed.values()].includes(key)
  return hasOwnKey ? key : printedOn(key)
}

export function takeLayout(layout: ReadonlyMap<string, string>) {
  printed = new Map(
    [...layout].flatMap(([code, said]) => {
      const key = PUNCTUATION_CODES[code] ?? /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase()
      return key && code !== 'IntlBackslash' ? [[key, said] as const] : []
    }),
  )
}

export async function readKeyboard() {
  const { keyboard } = (globalThis.navigator ?? {}) as LayoutReader
  if (keyboard) takeLayout(await keyboard.getLayoutMap())
}
