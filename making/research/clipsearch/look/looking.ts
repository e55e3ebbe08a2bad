import type { SearchDeps } from '../deps/types'
import type { TakenState } from '../session'
import type { ClipCandidate, InsertSlot, Look } from '../types'
import type { LookClock } from './clock'

/** What is known while the candidates of one slot are looked at. */
export const lookingFor = (
  slot: InsertSlot,
  deps: SearchDeps,
  { clock, taken }: { clock: LookClock; taken: TakenState | null },
) => ({
  slot,
  deps,
  clock,
  taken,
  shownBefore: [] as string[],
  /** In the order in which they were looked at. */
  seen: [] as ClipCandidate[],
  looks: new Map<ClipCandidate, Look>(),
  /** Those whose places are known, or can't be. */
  closed: new Set<ClipCandidate>(),
  /** As the model takes them. */
  pictures: new Map<ClipCandidate, string[]>(),
  usedSheets: false,
})
export type Looking = ReturnType<typeof lookingFor>

/** Waits for the models' turn. */
export function inTurn<T>({ deps, clock }: Looking, ask: () => Promise<T>): Promise<T> {
  const asked = Date.now()
  return deps.line(() => {
    clock.waitMs += Date.now() - asked
    deps.signal?.throwIfAborted()
    return ask()
  })
}
