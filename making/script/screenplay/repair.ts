import { unlessStopped } from '@/making/model'
import { type ScreenplayCheckOptions, screenplaySpeechFaults } from './check'
import type { Screenplay } from './records'

/** A screenplay with what its own check finds in it. */
export interface Draft {
  screenplay: Screenplay
  faults: string[]
}

interface Objections {
  flow: string[]
  facts: string[]
}

/** There is no limit: every round has to leave fewer objections. */
const SCREENPLAY_REPAIR_ROUNDS = Number.POSITIVE_INFINITY

interface Repair {
  result: Draft
  findFaults: (screenplay: Screenplay) => Promise<Objections>
  ask: (previous: Screenplay, faults: string[]) => Promise<Draft>
  speechOpts: ScreenplayCheckOptions
  throwIfCancelled?: () => void
  rounds?: number
  /** Hears which round begins and how many objections are left. */
  onRound?: (round: number, objections: number) => void
}

const countOf = ({ flow, facts }: Objections) => flow.length + facts.length

/** Has a screenplay rewritten as long as the judges object to less and nothing else gets worse. */
export async function repairScreenplay(
  repair: Repair,
): Promise<{ result: Draft; left: Objections; rounds: number }> {
  const { findFaults, ask, speechOpts, throwIfCancelled, onRound } = repair
  const { rounds: most = SCREENPLAY_REPAIR_ROUNDS } = repair
  const speechFaults = ({ screenplay }: Draft) => screenplaySpeechFaults(screenplay, speechOpts).length
  let { result } = repair
  let left = await findFaults(result.screenplay)
  let rounds = 0
  while (countOf(left) > 0 && rounds < most) {
    onRound?.(rounds + 1, countOf(left))
    const faults = [...result.faults, ...left.facts, ...left.flow]
    const next = await ask(result.screenplay, faults).catch(unlessStopped(null))
    if (!next) break
    rounds++
    throwIfCancelled?.()
    // What broke off leaves the judges less to object to.
    if (next.screenplay.scenes.length < result.screenplay.scenes.length) break
    if (next.faults.length > result.faults.length || speechFaults(next) > speechFaults(result)) break
    const found = await findFaults(next.screenplay)
    if (countOf(found) >= countOf(left)) break
    result = next
    left = found
  }
  return { result, left, rounds }
}
