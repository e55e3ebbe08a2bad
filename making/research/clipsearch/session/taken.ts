import { type ListInfo, listOf, unique } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'

/** What the film shows already, so that no insert shows it again. */
export interface TakenState {
  /** Addresses that an insert has or is about to have. */
  keys: Set<string>
  /** Of the files. */
  hashes: Set<string>
  shows: Map<string, { text: string; list: ListInfo | null; by: InsertSlot }>
}

export const newTaken = (): TakenState => ({ keys: new Set(), hashes: new Set(), shows: new Map() })

export const copyOfTaken = ({ keys, hashes, shows }: TakenState): TakenState => ({
  keys: new Set(keys),
  hashes: new Set(hashes),
  shows: new Map(shows),
})

export const candidateAddress = ({ mediaUrl, url }: Pick<ClipCandidate, 'mediaUrl' | 'url'>): string =>
  mediaUrl || url || ''

export const isUnused = (taken: TakenState | null, candidate: ClipCandidate): boolean =>
  !taken?.keys.has(candidateAddress(candidate))

/** Those that no insert has come first. */
export const unusedFirst = (
  candidates: readonly ClipCandidate[],
  taken: TakenState | null,
): ClipCandidate[] => [
  ...candidates.filter((one) => isUnused(taken, one)),
  ...candidates.filter((one) => !isUnused(taken, one)),
]

const isSameList = (a: ListInfo | null, b: ListInfo | null) =>
  a !== null && b !== null && (a.id || b.id ? a.id === b.id : a.category === b.category)

/** What other inserts show; those of the same list are meant to be alike. */
export function shownBefore(taken: TakenState | null, slot: InsertSlot): string[] {
  const list = listOf(slot)
  const others = [...(taken?.shows.values() ?? [])].filter(
    (one) => one.by !== slot && !isSameList(one.list, list),
  )
  return unique(others.map(({ text }) => text))
}

export function rememberShown(
  taken: TakenState | null,
  candidate: ClipCandidate,
  text: string,
  slot: InsertSlot,
) {
  if (text) taken?.shows.set(candidateAddress(candidate), { text, list: listOf(slot), by: slot })
}

/** Forgets what a slot only looked at. */
export function settleShown(
  taken: TakenState | null,
  slot: InsertSlot,
  took: { candidate: ClipCandidate; shows: string } | null,
) {
  if (!taken) return
  for (const [address, { by }] of taken.shows) if (by === slot) taken.shows.delete(address)
  if (took) rememberShown(taken, took.candidate, took.shows, slot)
}
