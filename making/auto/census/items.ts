/*
 * Finds out which of the things seen in a film are one and the same, by two means. A model gets a
 * list numbered from 1 and answers with those numbers, so its answer has to be read against the
 * same list in the same order. The other means needs no model: it reduces names to a key and joins
 * equal ones.
 */
import { isRecord, oneLine, recordsIn, textIn } from '@/common/basics'
import { ITEM_ROLES, type ReferenceItem } from '@/making/script'

/**
 * Whole words only: "left" goes, "leftover" stays.
 */
const SIDES = /(?<!\p{L})(?:left|right|front|back|large|small|second|first|other)(?!\p{L})/giu
const BRACKETED = /\([^)]*\)/g

/**
 * Sorted as numbers, since the default order would put 10 before 2.
 */
const union = (...lists: readonly (readonly number[])[]) => [...new Set(lists.flat())].sort((a, b) => a - b)

const SYSTEM = 'You keep the property list of a film. Answer as strict JSON only.'

/** Asks which of the things that were seen are one and the same. */
export function itemMergePrompt(
  items: readonly ReferenceItem[],
  opening: string,
): { system: string; user: string } {
  const user = [
    `THE FILM: ${opening}`,
    'THINGS SEEN IN IT, some of them more than once under several names:',
    ...items.map(({ name, what, look, role, usedBy }, index) =>
      [`${index + 1}. ${name}`, what, look, role, usedBy && `used by ${usedBy}`].filter(Boolean).join('; '),
    ),
    'Merge what is one real thing. Give one object for each real thing, with a short name of its own.',
    'Answer as JSON: {"objects": [{"name", "what", "look", "role", "usedBy", "sheet": false for a thing that needs no picture of its own, "from": [the numbers of the things it stands for]}]}',
  ]
  return { system: SYSTEM, user: user.join('\n') }
}

/** The things of a film as a model has merged them, with what was seen of each. */
export function mergedItemsFromAnswer(items: readonly ReferenceItem[], answer: unknown): ReferenceItem[] {
  const objects = isRecord(answer) ? recordsIn(answer.objects) : []
  return objects.flatMap((object) => {
    const name = textIn(object.name)
    if (!name) return []
    const numbers = Array.isArray(object.from) ? object.from.map(Number) : []
    // Numbers that fit nothing vanish: of three things, [1, 9] leaves the first.
    const sources = numbers.flatMap((number) => items[number - 1] ?? [])
    const [first] = sources
    const views = union(...sources.map((source) => source.views))
    // A role that is not on the list gives way to that of the first source, then to "other".
    const role = ITEM_ROLES.find((known) => known === textIn(object.role)) ?? first?.role ?? 'other'
    // The first source with a best view decides, else the earliest view. Compared with undefined,
    // as 0 is a valid view.
    const bestView = sources.find((source) => source.bestView !== undefined)?.bestView ?? views[0]
    return [
      {
        name,
        what: textIn(object.what) || (first?.what ?? ''),
        look: textIn(object.look) || (first?.look ?? ''),
        role,
        usedBy: textIn(object.usedBy) || (first?.usedBy ?? ''),
        where: first?.where ?? '',
        views,
        ...(bestView !== undefined && { bestView }),
        confidence: Math.max(0, ...sources.map(({ confidence }) => confidence)),
        touchesPerson: sources.some(({ touchesPerson }) => touchesPerson),
        sheet: object.sheet !== false,
        merged: sources.map((source) => source.name),
      },
    ]
  })
}

const withoutBrackets = (name: string) => oneLine(name.replace(BRACKETED, ''))

/** "Throne (left)" and "thrones" are one thing. */
const keyOf = (name: string): string =>
  (
    withoutBrackets(name)
      .toLowerCase()
      .replace(SIDES, ' ')
      .match(/[\p{L}\p{N}]+/gu) ?? []
  )
    .map((word) => (word.length > 3 ? word.replace(/(?<!s)s$/, '') : word))
    .join(' ')

export function dedupeItemsByName(items: readonly ReferenceItem[]): ReferenceItem[] {
  const kept: ReferenceItem[] = []
  const places = new Map<string, number>()
  for (const item of items) {
    // "Throne (left)" and "thrones" both give "throne". Short words and a double s keep their
    // ending, as in "gas" and "glass". A name made only of words like "left" gives an empty key
    // and is never joined.
    const key = keyOf(item.name)
    const place = key ? places.get(key) : undefined
    if (place === undefined) {
      if (key) places.set(key, kept.length)
      kept.push({ ...item, name: withoutBrackets(item.name) || item.name })
      continue
    }
    // The first one keeps its name, look and role; later ones add only views, a best view if it
    // has none, and their names.
    const first = kept[place]!
    const bestView = first.bestView ?? item.bestView
    kept[place] = {
      ...first,
      views: union(first.views, item.views),
      ...(bestView !== undefined && { bestView }),
      merged: [...new Set([...(first.merged ?? []), ...(item.merged ?? []), item.name])],
    }
  }
  return kept
}
