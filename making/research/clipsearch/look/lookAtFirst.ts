import type { SearchDeps } from '../deps/types'
import { isUnused, rememberShown, shownBefore, type TakenState } from '../session'
import { slotWant } from '../slot'
import type { ClipCandidate, InsertSlot } from '../types'
import { isBlind, type LookClock, lookClock } from './clock'
import { inTurn, type Looking, lookingFor } from './looking'
import { finalOrder, recordOf, showsItem, someFits, sortedLooks, wishedFirst } from './order'
import { prepare } from './prepare'
import { compare, lookClosely, overview } from './questions'

/** Candidates in the first question, and in each one while an item of a list is missing. */
const LOOK_AT = 3
/** Looked at once more together. */
const LOOK_AGAIN = 3

/** Compares the best, then asks for the places in the one that will be taken. */
async function settle(looking: Looking): Promise<void> {
  const { clock, closed, looks, pictures, slot, taken, usedSheets } = looking
  const best = sortedLooks(looking)
    .map(({ c }) => c)
    .filter((one) => looks.has(one))
    .slice(0, LOOK_AGAIN)
  if (usedSheets && best.length > 1 && !isBlind(clock)) await compare(best, looking)
  for (;;) {
    const order = sortedLooks(looking)
    const next = order.find(({ c }) => isUnused(taken, c)) ?? order[0]
    if (!next) return
    const { c, shows } = next
    if (!closed.has(c) && pictures.get(c)?.length && !isBlind(clock)) {
      await lookClosely(c, looking)
      continue
    }
    rememberShown(taken, c, shows, slot)
    return
  }
}

/** Looks at the first candidates, then at further ones until one fits. */
export async function lookAtFirst(
  slot: InsertSlot,
  candidates: readonly ClipCandidate[],
  deps: SearchDeps,
  { taken = null, clock = lookClock() }: { taken?: TakenState | null; clock?: LookClock } = {},
) {
  const want = slotWant(slot)
  const list = wishedFirst(candidates, want)
  if (!deps.askVision || list.length === 0)
    return { ordered: list, looked: [], closeLook: async () => undefined, canSee: () => false }
  const looking = lookingFor(slot, deps, { clock, taken })
  const rest = [...list]
  const wantsMore = () => {
    if (rest.length === 0 || isBlind(clock) || someFits(looking)) return 0
    return !showsItem(looking) && rest[0]!.kind === want ? LOOK_AT : 1
  }
  for (let count = LOOK_AT; count > 0; count = wantsMore()) {
    const next = rest.splice(0, count)
    const batch = await prepare(next, looking)
    await inTurn(looking, async () => {
      if (looking.seen.length === 0) looking.shownBefore = shownBefore(taken, slot)
      looking.seen.push(...next)
      await overview(batch, looking)
      // Side by side the best may turn out worse: then the look goes on.
      if (wantsMore() === 0) await settle(looking)
    })
  }

  const looked = sortedLooks(looking)
  return {
    /** The order in which the slot tries them. */
    ordered: finalOrder(looking, rest),
    looked,
    /** There is a model that sees. */
    canSee: () => !isBlind(clock),
    /** Has a candidate looked at, also one that nobody has seen yet, and answers what is known of it. */
    async closeLook(candidate: ClipCandidate) {
      const known = () => looked.find(({ c }) => c === candidate)
      const isKnown = looking.closed.has(candidate) && looking.looks.get(candidate)?.fit != null
      if (isKnown || isBlind(clock)) return known()
      const batch = looking.looks.get(candidate)?.fit == null ? await prepare([candidate], looking) : null
      await inTurn(looking, async () => {
        looking.shownBefore = shownBefore(taken, slot)
        if (batch) await overview(batch, looking)
        await lookClosely(candidate, looking)
      })
      const record = recordOf(looking, candidate)
      const at = looked.findIndex(({ c }) => c === candidate)
      looked.splice(at < 0 ? looked.length : at, 1, record)
      return record
    },
  }
}

export type Looked = Awaited<ReturnType<typeof lookAtFirst>>
