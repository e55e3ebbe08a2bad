export const clamp = (value: number, min: number, max: number): number => Math.min(max, Math.max(min, value))

export const clamp01 = (value: number): number => clamp(value, 0, 1)

export const commonDivisor = (a: number, b: number): number => (b === 0 ? a : commonDivisor(b, a % b))

/** A stored setting as a number, however it was written. */
export const numberOr = (value: unknown, fallback = 0): number =>
  value == null || !Number.isFinite(Number(value)) ? fallback : Number(value)

export const isNumber = (value: unknown): value is number =>
  typeof value === 'number' && Number.isFinite(value)

/** Never −0, which people would see as "-0". */
const inParts = (parts: number) => (value: number) => Math.round(value * parts) / parts + 0
export const tenths = inParts(10)
export const hundredths = inParts(100)
export const thousandths = inParts(1000)
export const millionths = inParts(1e6)

/** With at most so many decimals. */
export const rounded = (value: number, digits: number): number => Number(value.toFixed(digits))
export const toEven = (value: number): number => Math.round(value / 2) * 2
export const fraction = (value: number): number => value - Math.floor(value)

export const sum = (values: readonly number[]): number => values.reduce((all, value) => all + value, 0)
export const mean = (values: readonly number[]): number => sum(values) / values.length

/** The middle value, or the mean of the two in the middle; NaN of none. */
export function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b)
  const middle = sorted.length / 2
  return (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle) - 1]!) / 2
}

/** The middle value, the upper one of two; 0 of none. */
export const upperMedian = (values: readonly number[]): number =>
  values.toSorted((a, b) => a - b)[values.length >> 1] ?? 0

/** The least and the largest; unlike arguments of a function, there may be any number of values. */
export function extentOf(values: readonly number[]): [least: number, largest: number] {
  let least = Number.POSITIVE_INFINITY
  let largest = Number.NEGATIVE_INFINITY
  for (const value of values) {
    if (value < least) least = value
    if (value > largest) largest = value
  }
  return [least, largest]
}

/** How many entries at the beginning of a list pass, where behind the first that doesn't none does. */
export function countPassing<T>(list: readonly T[], passes: (entry: T) => boolean): number {
  let [passed, end] = [0, list.length]
  while (passed < end) {
    const middle = (passed + end) >> 1
    if (passes(list[middle]!)) passed = middle + 1
    else end = middle
  }
  return passed
}

/** Of the last entry that passes, when all before it do; 0 where none does. */
export const lastPassing = <T>(list: readonly T[], passes: (entry: T) => boolean): number =>
  Math.max(1, countPassing(list, passes)) - 1

/** Some of a list, evenly over all of it. */
export const someOf = <Item>(items: readonly Item[], most: number): Item[] =>
  items.length <= most
    ? [...items]
    : Array.from({ length: most }, (_, at) => items[Math.floor(((at + 0.5) * items.length) / most)]!)

/** Entries that follow each other, together: a new run begins with each that doesn't go on with the one before. */
export function inRuns<T>(list: readonly T[], goesOn: (run: readonly T[], next: T) => boolean): T[][] {
  const runs: T[][] = []
  for (const next of list) {
    const run = runs.at(-1)
    if (run && goesOn(run, next)) run.push(next)
    else runs.push([next])
  }
  return runs
}

/** Stretches in their order, as one where they overlap or lie no further apart than `gap`. */
export function joinedSpans(spans: readonly (readonly [from: number, to: number])[], gap = 0) {
  const joined: [from: number, to: number][] = []
  for (const [from, to] of spans.toSorted(([one], [other]) => one - other)) {
    const last = joined.at(-1)
    if (last && from - last[1] <= gap) last[1] = Math.max(last[1], to)
    else joined.push([from, to])
  }
  return joined
}

export const fileNameOf = (path: string): string => path.split(/[/\\]/).at(-1)!

/** With zeros in front: 07. */
export const padded = (value: number, digits = 2): string => String(value).padStart(digits, '0')

/** With the comma that people write: 2,5. */
export const withComma = (value: number, digits: number): string => value.toFixed(digits).replace('.', ',')

export function formatEuro(value?: number | null): string {
  const amount = value ?? 0
  return amount > 0 && amount < 0.01 ? '< 0,01 €' : `${withComma(amount, 2)} €`
}

/** What somebody typed, without the blanks, quotes and unseen signs that copying puts around it. */
export const pasted = (text: string): string =>
  text.replace(/^[\s\p{Cf}]+|[\s\p{Cf}]+$/gu, '').replace(/^["'„“](.*)["'“”]$/, '$1')

/** One of a thing, or so many: "1 Clip", "3 Clips". */
export const counted = (count: number, one: string, many: string): string =>
  `${count} ${count === 1 ? one : many}`

/** "Anna, Ben und 3 weitere". */
export function firstOf(texts: readonly string[], most = 12, separator = ', '): string {
  const more = texts.length - most
  return texts.slice(0, most).join(separator) + (more > 0 ? ` und ${more} weitere` : '')
}

export const oneLine = (text: unknown): string =>
  String(text ?? '')
    .replace(/\s+/g, ' ')
    .trim()

/** A text in one line, shortened to so many letters. Half an emoji would be none. */
export function clipText(text: unknown, length: number): string {
  const line = oneLine(text)
  return line.length > length ? `${line.slice(0, length - 1).replace(/[\uD800-\uDBFF]$/, '')}…` : line
}

/** The texts without those that say the same again. */
export function distinct(texts: readonly string[]): string[] {
  const seen = new Set<string>()
  return texts.filter((text) => {
    const key = text.toLowerCase()
    if (!text || seen.has(key)) return false
    seen.add(key)
    return true
  })
}

/** A long text without its middle: people add at its end what matters to them. */
export function withBothEnds(text: string, length: number): string {
  const line = oneLine(text)
  return line.length > length ? `${line.slice(0, length * 0.7)} … ${line.slice(-length * 0.3)}` : line
}

/** A text as searches compare it: some computers store "ü" as two signs, and keyboards have another "µ" than Greek. */
export const searchable = (text: string): string =>
  text.normalize('NFKC').toLowerCase().replaceAll('i\u0307', 'i')

/** "wordsPerLine" as `words_per_line`. */
export const snakeCase = (name: string): string =>
  name.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)

const UNITS = ['B', 'KB', 'MB', 'GB', 'TB']

/** A size for people: 1,5 KB. */
export function formatBytes(bytes?: number | null, mark = ','): string {
  if (!bytes) return '0 B'
  const index = clamp(Math.floor(Math.log2(bytes) / 10), 0, UNITS.length - 1)
  return `${String(Number((bytes / 1024 ** index).toFixed(1))).replace('.', mark)} ${UNITS[index]}`
}

let seeded: { seed: string; made: number } | undefined

const freshEnd = () =>
  seeded ? `${seeded.seed}_${seeded.made++}` : `${Date.now()}_${Math.random().toString(36).slice(2, 11)}`

export const generateId = (prefix = 'id'): string => `${prefix}_${freshEnd()}`

/** Work that makes the same ids each time it is done with the same seed; answers how many, too. */
export function withIdsFrom<Value>(seed: string, work: () => Value): { value: Value; made: number } {
  const outer = seeded
  const own = { seed, made: 0 }
  seeded = own
  try {
    return { value: work(), made: own.made }
  } finally {
    seeded = outer
  }
}

/** Whether ids have to be the same each time. */
export const isSeeded = (): boolean => seeded !== undefined

/** What some work gives; something else, or nothing, where it fails. */
export function attempt<Value, Other = undefined>(work: () => Value, otherwise?: Other): Value | Other {
  try {
    return work()
  } catch {
    return otherwise as Other
  }
}

/** What some work gives; null where it fails, which only the log tells. */
export function mayFail<Value>(failure: string, work: () => Promise<Value>): Promise<Value | null>
export function mayFail<Value>(failure: string, work: () => Value): Value | null
export function mayFail(failure: string, work: () => unknown): unknown {
  const told = (error: unknown) => {
    console.warn(failure, error)
    return null
  }
  try {
    const value = work()
    return value instanceof Promise ? value.catch(told) : value
  } catch (error) {
    return told(error)
  }
}

/** What a text holds as JSON, and null where it is none. */
export function jsonOrNull<Value = unknown>(text: string | null | undefined): Value | null {
  try {
    return JSON.parse(text ?? 'null')
  } catch {
    return null
  }
}

/** What this computer keeps for the pages, as it was stored. */
export const storedJson = <Value = unknown>(key: string): Value | null =>
  jsonOrNull<Value>(globalThis.localStorage?.getItem(key))

export function storedList<Item>(key: string): Item[] {
  const list = storedJson(key)
  return Array.isArray(list) ? list : []
}

/** Keeps it in the page's storage; false where that is full or refused. */
export const storeJson = (key: string, value: unknown): boolean =>
  attempt(() => {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  }, false)

/** The words of a failure, whatever was thrown. */
export const messageOf = (error: unknown): string => (error instanceof Error ? error.message : String(error))

/** A plain object, as a model, a file or another program may have written it. */
export const isRecord = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** A table of words for the same things: each row has all words for one, and each of them leads to it. */
export const byWord = <Meaning extends string>(
  rows: Readonly<Record<Meaning, string>>,
): Readonly<Record<string, Meaning>> =>
  Object.fromEntries(
    Object.entries<string>(rows).flatMap(([meaning, words]) =>
      words.split(' ').map((word) => [word, meaning]),
    ),
  ) as Record<string, Meaning>

/** Only what a table lists itself: a name may be "constructor". */
export const lookUp = <Value>(table: Readonly<Record<string, Value>>, name: string): Value | undefined =>
  Object.hasOwn(table, name) ? table[name] : undefined

/** The same record with each value changed. */
export const mapValues = <Key extends string, Value, Other>(
  record: Readonly<Record<Key, Value>>,
  change: (value: Value, name: Key) => Other,
) =>
  Object.fromEntries(
    Object.entries<Value>(record).map(([name, value]) => [name, change(value, name as Key)]),
  ) as Record<Key, Other>

/** Only those of its values that pass. */
export const filterValues = <From extends object>(
  record: From | undefined,
  passes: (value: From[keyof From], name: string) => boolean,
) => {
  const entries = Object.entries(record ?? {}) as [string, From[keyof From]][]
  return Object.fromEntries(entries.filter(([name, value]) => passes(value, name)))
}

/** A table without some of its rows. */
export function without<Value>(table: Readonly<Record<string, Value>> = {}, names: Iterable<string>) {
  const gone = new Set(names)
  return filterValues(table, (_, name) => !gone.has(name))
}

/** Those of its fields that it has, as they are. */
export const pick = <From extends object, Key extends keyof From>(record: From, keys: readonly Key[]) =>
  Object.fromEntries(keys.flatMap((key) => (key in record ? [[key, record[key]]] : []))) as Pick<From, Key>

/** What is text in an answer of a model or another program; nothing for all else. */
export const textIn = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

/** Likewise a number, also one that was written as text. */
export const numberIn = (value: unknown): number | null =>
  value == null || value === '' || !Number.isFinite(Number(value)) ? null : Number(value)

/** What should be a record or a list, as a model or another program may have written it. */
export const recordIn = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
export const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
export const recordsIn = (value: unknown): Record<string, unknown>[] => listIn(value).filter(isRecord)

/** Addresses come with and without a slash at their end. */
export const withoutSlashes = (address: string): string => address.replace(/\/+$/, '')

export const sleep = (ms: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, ms))

/** Browsers write long texts into room that is there several times as fast as by `encode`. */
export function textBytes(text: string): Uint8Array<ArrayBuffer> {
  const room = new Uint8Array(text.length * 3)
  return room.subarray(0, new TextEncoder().encodeInto(text, room).written)
}

export const byId = <Item extends { id?: string }>(items: readonly Item[] = []): Map<Item['id'], Item> =>
  new Map(items.map((item) => [item.id, item]))

/** What a map holds under a key, made when it is missing. */
export function getOrMake<Key, Value>(
  map: { get(key: Key): Value | undefined; set(key: Key, value: Value): unknown },
  key: Key,
  make: () => NoInfer<Value>,
): Value {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = make()))
  return value
}

/** Works something out once for each record, for as long as that is the same. */
export function keptFor<Of extends object, Value>(work: (of: Of) => Value): (of: Of) => Value {
  const known = new WeakMap<Of, Value>()
  return (of) => getOrMake(known, of, () => work(of))
}

/** The items by a key, in the order in which the keys first appear. */
export function groupedBy<Key, Item>(items: Iterable<Item>, keyOf: (item: Item) => Key): Map<Key, Item[]> {
  const groups = new Map<Key, Item[]>()
  for (const item of items) getOrMake(groups, keyOf(item), () => []).push(item)
  return groups
}

/** What a list has most often; of several, the first. */
export function mostOf<Value>(values: readonly Value[]): Value | undefined {
  const alike = [...groupedBy(values, (value) => JSON.stringify(value)).values()]
  return alike.toSorted((a, b) => b.length - a.length)[0]?.[0]
}

/** Keeps what was used last, up to a number of entries. */
export class Lru<Value> {
  private readonly entries = new Map<string, Value>()

  constructor(private readonly most: number) {}

  get(key: string, make: () => Value): Value {
    const known = this.peek(key)
    return known === undefined ? this.keep(key, make()) : known
  }

  /** What is there already. */
  peek(key: string): Value | undefined {
    const value = this.entries.get(key)
    return value === undefined ? undefined : this.keep(key, value)
  }

  keep(key: string, value: Value): Value {
    this.entries.delete(key)
    this.entries.set(key, value)
    if (this.entries.size > this.most) this.entries.delete(this.entries.keys().next().value!)
    return value
  }

  clear() {
    this.entries.clear()
  }
}

/** Units such as "µm": with a large M it is another one, and a large µ is an M. */
const MICRO = /((?<!\p{L})[µμ](?:[a-z]{1,3}(?!\p{L})|(?!\p{Script=Greek})))/u
/** Where nobody writes Greek words, its letters are signs: a large η is an H, and a large σ a sum. */
const SIGNS = /((?<!\p{L})[µμ][a-z]{1,3}(?!\p{L})|[µα-ω])/u
const GREEK_WORD = /[ά-ώ]{2}/u

/** A text in parts, each second of which stays small in capitals. */
export const capitalParts = (text: string): string[] => text.split(GREEK_WORD.test(text) ? MICRO : SIGNS)

/** In Turkish an "i" keeps its dot. */
export const inCapitals = (text: string, language = ''): string =>
  capitalParts(text)
    .map((part, i) => (i % 2 ? part : part.toLocaleUpperCase(/^(?:tr|az)/i.test(language) ? 'tr' : 'en')))
    .join('')

/**
 * Which entries of a row shape it: its ends, and those farther than a tolerance from the way between their kept neighbours
 * (Ramer–Douglas–Peucker).
 */
export function shapingEntries<Entry>(
  row: readonly Entry[],
  tolerance: number,
  awayFrom: (from: Entry, to: Entry) => (entry: Entry) => number,
): number[] {
  if (row.length < 3) return row.map((_, index) => index)
  const kept = new Set([0, row.length - 1])
  // A stack instead of recursion: a long sketch has thousands of points.
  const open: [from: number, to: number][] = [[0, row.length - 1]]
  for (let stretch = open.pop(); stretch; stretch = open.pop()) {
    const [from, to] = stretch
    const distanceOf = awayFrom(row[from]!, row[to]!)
    let [farthest, most] = [-1, tolerance]
    for (let i = from + 1; i < to; i++) {
      const distance = distanceOf(row[i]!)
      if (distance > most) [farthest, most] = [i, distance]
    }
    if (farthest < 0) continue
    kept.add(farthest)
    open.push([from, farthest], [farthest, to])
  }
  return [...kept].sort((a, b) => a - b)
}
