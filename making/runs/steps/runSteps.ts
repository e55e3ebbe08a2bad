import { defer, inTime, succeeds, withStop } from '@/common/async'
import { cancelError } from '@/making/model'
import { type Line, takeTurns } from './turns'
import type { Change, Cost, Progress, Step, StepControl } from './types'

/** Writes the newest state, one write after the other; whoever asks waits until what he has is written. */
function createWriter(save: () => Promise<unknown>) {
  let last: Promise<unknown> = Promise.resolve()
  let next: Promise<void> | null = null
  return (): Promise<void> => {
    next ??= last.then(async () => {
      next = null
      last = Promise.resolve(save()).catch((error) => console.error('[runs] not written:', error))
      await last
    })
    return next
  }
}

/** Work that doesn't hear the signal is left alone after this time. */
const ENDS_WITHIN_MS = 2000
/** Prices are rounded to cents. */
const CENT = 0.01

export interface RunOptions<State extends object, World> extends Line {
  steps: readonly Step<State, Partial<State>, World>[]
  state: State
  /** Of a run that is taken up again. */
  progress?: Progress
  world: World
  /** Writes the record whole. */
  save(state: State, progress: Progress): Promise<unknown>
  /** Asks for the costs of everything that is left, once; again only when they have grown. */
  approve(costs: readonly Cost[], state: State): Promise<boolean>
  /** Whether the user is asked also where nothing costs anything. */
  mustAsk?(state: State): boolean
  onStep?: (step: { id: string; label: string }, state: State) => void
}

export interface RunEnd<State> {
  state: State
  /** The user didn't want the costs. */
  declined: boolean
}

const sumOf = (costs: readonly Cost[]) => costs.reduce((sum, { usd }) => sum + usd, 0)

const endsSoon = (work: Promise<unknown>) => inTime(succeeds(work), ENDS_WITHIN_MS, () => false)

/** What some work gives; a stop ends the wait for it. */
async function untilStopped<Value>(work: Promise<Value>, signal: AbortSignal): Promise<Value> {
  const stopped = defer<never>()
  const stop = () => void endsSoon(work).then(() => stopped.reject(cancelError()))
  try {
    return await withStop(signal, stop, () => Promise.race([work, stopped.promise]))
  } catch (error) {
    // Whatever a stopped piece of work complains of, it was stopped.
    throw signal.aborted ? cancelError() : error
  }
}

/**
 * Does a run's steps in order, writes each result at once and pays nothing unasked. Stopped, it ends within 3 s with
 * `cancelError`.
 */
export async function runSteps<State extends object, World>(
  options: RunOptions<State, World>,
): Promise<RunEnd<State>> {
  const { steps, world, signal, approve, onStep } = options
  let { state, progress = { done: [], approvedUsd: 0 } } = options
  const write = createWriter(() => options.save(state, progress))
  const turns = takeTurns(options)

  const throwIfStopped = () => {
    if (signal.aborted) throw cancelError()
  }
  const change = (next: Change<State>) => {
    state = { ...state, ...(typeof next === 'function' ? next(state) : next) }
  }

  /** False when the user doesn't want what is left to be paid. */
  async function isPaid(left: typeof steps): Promise<boolean> {
    const costs = left.flatMap((step) => step.cost?.(state, world) ?? [])
    const usd = sumOf(costs)
    if (usd < progress.approvedUsd + CENT && !options.mustAsk?.(state)) return true
    if (!(await turns.outside(() => untilStopped(approve(costs, state), signal)))) return false
    progress = { ...progress, approvedUsd: usd }
    await write()
    return true
  }

  async function runStep(step: (typeof steps)[number]) {
    let backTo: string | null = null
    const ctl: StepControl<State> = {
      signal,
      throwIfStopped,
      state: () => state,
      keep(next) {
        change(next)
        return write()
      },
      waitForUser: (answer) => turns.outside(() => untilStopped(answer(), signal)),
      goBackTo(id) {
        backTo = id
      },
    }
    const usd = sumOf(step.cost?.(state, world) ?? [])
    onStep?.({ id: step.id, label: step.label(state) }, state)
    change(await untilStopped(step.run(state, world, ctl), signal))
    const from = backTo === null ? -1 : steps.findIndex(({ id }) => id === backTo)
    const again = new Set(from < 0 ? [] : steps.slice(from).map(({ id }) => id))
    progress = {
      done: [...progress.done, step.id].filter((id) => !again.has(id)),
      approvedUsd: Math.max(0, progress.approvedUsd - usd),
    }
    await write()
  }

  try {
    await turns.begin()
    for (;;) {
      throwIfStopped()
      const left = steps.filter(({ id }) => !progress.done.includes(id))
      if (left.length === 0) return { state, declined: false }
      if (!(await isPaid(left))) return { state, declined: true }
      throwIfStopped()
      await runStep(left[0]!)
    }
  } finally {
    turns.end()
  }
}
