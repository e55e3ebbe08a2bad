import { searchable } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { cleaned } from './clean'

const bare = (name: string) =>
  cleaned(name)
    .replace(/^["'[(]+|["'\])]+$/g, '')
    .trim()
const UMLAUTS: Readonly<Record<string, string>> = { ä: 'ae', ö: 'oe', ü: 'ue', ß: 'ss' }

/** Of a file; "Aufnahme 14.05.22" has none. */
const ENDING = /\.(?!v?\d+$)\w{2,4}$/

/** How alike two names have to be, from the strictest on. */
const FORMS: readonly ((name: string) => string)[] = [
  bare,
  (name) => bare(name).toLowerCase(),
  (name) => looseName(name),
  (name) => looseName(name.replace(/^.*[/\\]/, '').replace(ENDING, '')),
  (name) => looseName(name.replace(ENDING, '')).replaceAll(' ', ''),
]

/** What stays the same however people type a name. */
export const looseName = (name: string): string =>
  searchable(bare(name))
    .replace(/[äöüß]/g, (letter) => UMLAUTS[letter]!)
    .replace(/[\s_]+/g, ' ')

/** All of a list that a name means: those that are called just so, else those that are called nearly so. */
export function allNamed<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string | undefined,
  wanted: string | undefined,
): Item[] {
  for (const form of FORMS) {
    const name = form(wanted ?? '')
    const found = name ? items.filter((item) => form(nameOf(item) ?? '') === name) : []
    if (found.length > 0) return found
  }
  return []
}

/** Clips by the name that a plan gave them, else by the one that they have by now, as after another source. */
export function clipsNamed<One extends { clip: Pick<TimelineClip, 'planName' | 'title'> }>(
  all: readonly One[],
  name: string | undefined,
): One[] {
  const found = allNamed(all, ({ clip }) => clip.planName ?? clip.title, name)
  return found.length > 0 ? found : allNamed(all, ({ clip }) => clip.title, name)
}

const isLetter = (sign: string | undefined) => sign !== undefined && /[\p{L}\d]/u.test(sign)

/** Those whose name stands in a text, where something else stands beside it: the longest name that does. */
export function allNamedIn<Item>(
  items: readonly Item[],
  nameOf: (item: Item) => string | undefined,
  text: string,
): Item[] {
  const all = looseName(text)
  const lengthIn = (item: Item) => {
    const whole = looseName(nameOf(item) ?? '')
    // Of several files of one name, "a #2.mp4" is also called "a.mp4 #2".
    const later = whole.replace(/( #\d+)(\.\w+)$/, '$2$1')
    const names = [whole, whole.replace(ENDING, ''), later].filter((name) => name.length > 1)
    return Math.max(
      0,
      ...names.map((name) => {
        const at = all.indexOf(name)
        return at >= 0 && !isLetter(all[at - 1]) && !isLetter(all[at + name.length]) ? name.length : 0
      }),
    )
  }
  const found = items.map((item) => ({ item, length: lengthIn(item) })).filter(({ length }) => length > 0)
  const longest = Math.max(0, ...found.map(({ length }) => length))
  return found.filter(({ length }) => length === longest).map(({ item }) => item)
}
