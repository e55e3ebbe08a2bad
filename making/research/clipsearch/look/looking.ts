import type { SearchDeps } from '../deps/types'
import type { TakenState } from '../session'
import type { ClipCandidate, InsertSlot, Look } from '../types'
import type { LookClock } from './clock'

/** What is known while the candidates of one slot are looked at. */
export interface Looking {
  slot: InsertSlot
  deps: SearchDeps
  clock: LookClock
  taken: TakenState | null
  shownBefore: string[]
  /** In the order in which they were looked at. */
  seen: ClipCandidate[]
  looks: Map<ClipCandidate, Look>
  /** Those whose places are known, or can't be. */
  closed: Set<ClipCandidate>
  /** As the model takes them. */
  pictures: Map<ClipCandidate, string[]>
  usedSheets: boolean
}

/** Waits for the models' turn. */
export function inTurn<T>({ deps, clock }: Looking, ask: () => Promise<T>): Promise<T> {
  const asked = Date.now()
  return deps.line(() => {
    clock.waitMs += Date.now() - asked
    deps.signal?.throwIfAborted()
    return ask()
  })
}
