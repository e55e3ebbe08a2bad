import { isRecord } from '@/common/basics'
import { continued } from './changes'
import { meantBy } from './names'
import { asRecord, type Loose, matchKey } from './normalize'
import { LONGEST_RELATION } from './record'

const SENTENCES = /(?<=[.!?…])\s+/
const ENDINGS = /(?:e[rsnm]?|s|n)$/
const FILLERS = new Set(
  'der die das den dem des ein eine er sie es ihr ihre sein seine hat ist und mit am im an in'.split(' '),
)
const wordsOf = (text: string) =>
  (text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [])
    .filter((word) => !FILLERS.has(word))
    .map((word) => word.replace(ENDINGS, ''))
const isDenied = (sentence: string) => /(?<!\p{L})(?:nicht|nie|kein\p{L}*)(?!\p{L})/iu.test(sentence)

/** A text with what somebody tells beyond it. What stands there stays, and nothing is said twice. */
export function withTold(known: string, told: string): string {
  const before = known.trim()
  if (!before || told.toLowerCase().includes(before.toLowerCase())) return told.trim() || known
  const said = before.split(SENTENCES)
  const isFresh = (sentence: string) => {
    // "Kennt den Täter." is news of somebody who didn't.
    const alike = said.filter((other) => isDenied(other) === isDenied(sentence))
    const known = new Set(alike.flatMap(wordsOf))
    return wordsOf(sentence).some((word) => !known.has(word))
  }
  const fresh = told.trim().split(SENTENCES).filter(isFresh)
  return continued(before, fresh.join(' '))
}

/** Whether a text is another one written anew, in which something is different now. */
export function isRewritten(before: string, now: string): boolean {
  const [old, said] = [wordsOf(before), new Set(wordsOf(now))]
  return old.length > 0 && old.filter((word) => said.has(word)).length >= old.length / 2
}

/** Texts that films go on with; of all others, what stands there holds. */
const GROWING = new Set(
  'appearance wardrobe background personality temper knowledge fears goals speech description society register'.split(
    ' ',
  ),
)

function mergeTexts(name: string, old: string, told: string): string {
  // People get older, and things change hands.
  if (name === 'owner' || (name === 'age' && Number(told) > Number(old))) return told || old
  const isMore = GROWING.has(name) || told.toLowerCase().includes(old.toLowerCase())
  return isMore ? withTold(old, told) : old
}

const named = (people: readonly unknown[]) =>
  people.filter(isRecord).map((one) => ({ id: String(one.with), name: String(one.with), one }))

/** Of people, whoever is meant among all of them: beside "Frau Kern", "Kern" is another one. */
function sameIn(known: readonly unknown[], entry: unknown, patch: readonly unknown[]): unknown {
  if (!isRecord(entry)) return known.find((other) => matchKey(other) === matchKey(entry))
  return meantBy({ name: String(entry.with) }, named(known), { isPerson: true, beside: named(patch) })?.one
}

function mergeLists(old: readonly unknown[], patch: readonly unknown[]): unknown[] {
  const merged = [...old]
  for (const entry of patch) {
    const known = sameIn(merged, entry, patch)
    if (known === undefined) merged.push(entry)
    else if (isRecord(known) && isRecord(entry)) {
      const relation = withTold(String(known.relation), String(entry.relation))
      if (relation.length <= LONGEST_RELATION) merged[merged.indexOf(known)] = { ...known, relation }
    }
  }
  return merged
}

const KEPT = new Set(['id', 'name', 'status', 'newLook', 'measured'])

/** Adds and refines: renames nobody, shortens no text, moves no first appearance and changes no state. */
export function mergeDetailsRecord<Entry extends object>(
  old: Entry,
  patch: object,
  /** Cuts what is too long. */
  shorten: (part: Loose) => object,
): Entry {
  const merged = { ...old } as Loose
  for (const [name, value] of Object.entries(patch)) {
    if (KEPT.has(name)) continue
    const before = merged[name]
    const fitted = (part: unknown) => (shorten({ [name]: part }) as Loose)[name]
    if (Array.isArray(before) && Array.isArray(value)) merged[name] = mergeLists(before, value)
    else if (isRecord(before) && isRecord(value))
      merged[name] = mergeDetailsRecord(before, value, (part) => asRecord(fitted(part)))
    else if (typeof before === 'string' && typeof value === 'string') {
      const told = mergeTexts(name, before, value)
      // What has no room is left out whole.
      if (fitted(told) === told) merged[name] = told
    } else merged[name] = before ?? value
  }
  return merged as Entry
}
