import { isRecord, searchable } from '@/common/basics'
import { actionWith, type EditorAction } from '@/common/editing'
import type { MediaItem } from '@/common/project'
import type { Slot } from '../types'

/** The shape that a file is cut to; one of another shape would lose more at its edges. */
function shapeOf(box: unknown): string {
  const sides = isRecord(box) ? [box.w, box.h] : []
  const [w, h] = sides.map(Number)
  return w && h ? `box ${(w / h).toFixed(1)}` : box ? 'box' : ''
}

/** Finds the same insert again in a later plan, also under another name. */
export function queryKey({ query, kind, box }: Slot): string {
  const words = searchable(String(query ?? ''))
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
  return [words, kind, shapeOf(box)].filter(Boolean).join('|')
}

/** A clip was cut to the length that it was first shown for. */
const SHORTER_S = 0.3
const isLongEnough = ({ type, duration }: MediaItem, { seconds }: { seconds?: unknown }) =>
  type !== 'video' || !duration || !(Number(seconds) > duration + SHORTER_S)

interface Reused {
  item: MediaItem
  /** A further medium with the slot's name, when the found one has another. */
  actions: EditorAction[]
}

/**
 * What the project has for a slot already; a name alone says little, since another plan or the user may have meant
 * something else.
 */
export function alreadyInProject<Wanted extends Pick<Slot, 'name'> & { seconds?: unknown }>(
  slots: readonly Wanted[],
  existing: readonly MediaItem[],
  keyOf: (slot: Wanted) => string,
): Map<string, Reused> {
  const reused = new Map<string, Reused>()
  const used = new Set<string>()
  const known = existing.filter(({ outsideQuery, standInFor }) => outsideQuery && !standInFor)
  const take = (slot: Wanted, item: MediaItem | undefined) => {
    if (!item || reused.has(slot.name!)) return
    used.add(item.id)
    // Of two media with one name the newer counts.
    const isFound = existing.findLast(({ name }) => name === slot.name)?.id === item.id
    const alias = { ...item, id: `${item.id}_as_${slot.name}`, name: slot.name! }
    reused.set(slot.name!, { item, actions: isFound ? [] : [actionWith('ADD_MEDIA', alias)] })
  }
  const isFor = (item: MediaItem, slot: Wanted) =>
    item.outsideQuery === keyOf(slot) && isLongEnough(item, slot)
  for (const slot of slots)
    take(
      slot,
      known.findLast((item) => item.name === slot.name && isFor(item, slot)),
    )
  for (const slot of slots)
    take(
      slot,
      known.find((item) => isFor(item, slot) && !used.has(item.id)),
    )
  return reused
}

/**
 * What the user has taken out between two plans of a run doesn't come back; a plan that was never applied says nothing
 * of that.
 */
export function createRemovals() {
  const laid: { id: string; key: string }[][] = []
  const seen = new Set<string>()
  return {
    add(media: readonly MediaItem[]) {
      laid.push(media.map(({ id, outsideQuery = '' }) => ({ id, key: outsideQuery })))
    },
    keys(existing: readonly MediaItem[]): Set<string> {
      const there = new Set(existing.map(({ id }) => id))
      const gone = laid.flatMap((plan) => {
        const isApplied = plan.some(({ id }) => there.has(id) || seen.has(id))
        return isApplied ? plan.filter(({ id }) => !there.has(id)).map(({ key }) => key) : []
      })
      for (const { id } of laid.flat()) if (there.has(id)) seen.add(id)
      return new Set(gone)
    },
  }
}

export type Removals = ReturnType<typeof createRemovals>
