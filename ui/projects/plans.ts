import { storedList, storeJson } from '@/common/basics'
import type { HomeProjectEntry } from './entries'

/** A deleted project whose folder still stands; kept until it has gone, over a restart too. */
export type Removal = Pick<HomeProjectEntry, 'id' | 'name' | 'path'>

const PENDING = 'zq_pending_removals_v1'

export const pendingRemovals = (): Removal[] => storedList(PENDING)

export function planRemovals(removals: readonly Removal[]): void {
  const known = pendingRemovals()
  const fresh = removals.filter(({ id }) => !known.some((removal) => removal.id === id))
  if (fresh.length > 0)
    storeJson(PENDING, [...known, ...fresh.map(({ id, name, path }) => ({ id, name, path }))])
}

/** Deleted, but the deletion may still be taken back or goes on at the next start. */
export const isRemovalPending = (id: string): boolean =>
  pendingRemovals().some((removal) => removal.id === id)

export function dropRemovals(ids: readonly string[]): void {
  const known = pendingRemovals()
  const left = known.filter(({ id }) => !ids.includes(id))
  if (left.length < known.length) storeJson(PENDING, left)
}
