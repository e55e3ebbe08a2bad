import { inTime } from '@/common/async'
import { counted } from '@/common/basics'
import type { VideoEngine } from '@/common/generation'
import { ClipFault } from './faults'

type Pace = Pick<VideoEngine, 'maxPollSeconds' | 'latencyFactor'>

export const pollBudgetSeconds = ({ maxPollSeconds, latencyFactor }: Pace, seconds: number): number =>
  Math.max(maxPollSeconds, Math.round(3 * seconds * latencyFactor))

const SOFT_EXTRA_S = 420

/** And after which time without any result it is given up. */
export const softPollBudgetSeconds = (engine: Pace, seconds: number): number =>
  Math.min(
    pollBudgetSeconds(engine, seconds),
    Math.max(SOFT_EXTRA_S, Math.round(seconds * engine.latencyFactor) + SOFT_EXTRA_S),
  )

/** Ends work that gives no sign of life; each one gives it the whole time again. */
export function withStallBudget<Value>(
  work: (signsOfLife: () => void, signal: AbortSignal) => Promise<Value>,
  { budgetMs, label, signal }: { budgetMs: number; label: string; signal: AbortSignal },
): Promise<Value> {
  const own = new AbortController()
  const running = (heard: () => void) => work(heard, AbortSignal.any([signal, own.signal]))
  return inTime(running, budgetMs, () => {
    own.abort()
    const minutes = counted(Math.round(budgetMs / 60_000), 'Minute', 'Minuten')
    throw new ClipFault('stalled', `${label} hat ${minutes} nicht geantwortet — Clip übersprungen.`)
  })
}
