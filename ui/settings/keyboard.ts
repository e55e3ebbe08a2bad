import { PUNCTUATION_CODES, parseShortcut, type ShortcutValue } from './shortcutGrammar'

/** What the keys of this keyboard say, by what they say on a US one. */
let printed: ReadonlyMap<string, string> = new Map()

interface LayoutReader {
  keyboard?: { getLayoutMap(): Promise<ReadonlyMap<string, string>> }
}

/** What stands on a key whose place on a US keyboard is that of `key`. */
export const printedOn = (key: string): string => printed.get(key) ?? key

/** As it stands on the key; "ß" has no capital there. */
export const onKeyCap = (key: string): string => {
  const capital = key.toUpperCase()
  return capital.length === key.length ? capital : key
}

/** What to press for a binding: "[" has no key of its own on a German keyboard, "Ü" lies in its place. */
export const keyToPress = (key: string): string =>
  [...printed.values()].includes(key) ? key : printedOn(key)

const isPlace = (key: string) => /^\d$/.test(key) || Object.values(PUNCTUATION_CODES).includes(key)

/** The keys that a binding answers to, by what they say on a US keyboard: what stands on them, or their place. */
function placesOf(key: string): string[] {
  const places = [...printed].flatMap(([place, said]) => (said === key ? [place] : []))
  return places.length === 0 || isPlace(key) ? [...places, key] : places
}

/** Whether one press would mean both bindings: on a German keyboard "Ö" and ";" are one key. */
export function meetOnKeyboard(a: ShortcutValue, b: ShortcutValue): boolean {
  const [one, other] = [parseShortcut(a), parseShortcut(b)]
  if (!one || !other || one.modifiers.join() !== other.modifiers.join()) return false
  const places = placesOf(other.key)
  return placesOf(one.key).some((place) => places.includes(place))
}

export function takeLayout(layout: ReadonlyMap<string, string>) {
  printed = new Map(
    [...layout].flatMap(([code, said]) => {
      const key = PUNCTUATION_CODES[code] ?? /^(?:Key|Digit)(\w)$/.exec(code)?.[1]?.toLowerCase()
      if (!key || code === 'IntlBackslash') return []
      // The system calls the accent that waits for its letter an apostrophe.
      const isAccent = said === "'" && code in PUNCTUATION_CODES && key !== said
      return [[key, isAccent ? '´' : said] as const]
    }),
  )
}

export async function readKeyboard() {
  const { keyboard } = (globalThis.navigator ?? {}) as LayoutReader
  if (keyboard) takeLayout(await keyboard.getLayoutMap())
}
