import { availableParallelism, loadavg } from 'node:os'
import { inTime, succeeds } from '@/common/async'
import { codeOf, messageOf } from '@/host/ground'

/** The user stopped it. */
export class AbortedError extends Error {
  override name = 'AbortedError'
  readonly code = 'ABORTED'

  constructor() {
    super('capture aborted')
  }
}

export function throwIfAborted(signal: AbortSignal | undefined) {
  if (signal?.aborted) throw new AbortedError()
}

/** One whose message is for the person who waits for the film. */
export class ShownError extends Error {
  override name = 'ShownError'

  constructor(
    message: string,
    readonly code: string,
    options?: ErrorOptions,
  ) {
    super(message, options)
  }
}

export const withCode = (error: unknown, code: string): Error =>
  Object.assign(new Error(messageOf(error), { cause: error }), { code })

export const codeOrElse = (error: unknown, code: string) => codeOf(error) ?? code

/** Fails when the work takes longer; the work itself is not ended. */
export const withTimeout = <T>(work: Promise<T>, ms: number, what: string): Promise<T> =>
  inTime(work, ms, () => {
    throw new Error(`${what} timed out after ${ms}ms`)
  })

/** Who uses less of a processor only looks whether something has come; on a busy one nobody gets more than a part. */
const workingShare = () => 0.2 * Math.min(1, availableParallelism() / (loadavg()[0] || 1))
export const LONGEST_WORK_MS = 15 * 60_000

/** Fails when the work takes longer and whoever does it works no more: slow computers get there as well. */
export async function whileWorking<T>(
  work: Promise<T>,
  ms: number,
  what: string,
  workedSeconds: () => Promise<number>,
): Promise<T> {
  const ended = succeeds(work).then(() => true)
  const look = ms / 2
  let before: number | undefined
  for (let waited = look; ; waited += look) {
    if (await inTime(ended, look, () => false)) return work
    const worked = await workedSeconds()
    const isWorking = before === undefined || worked - before >= (workingShare() * look) / 1000
    if (!isWorking || waited >= LONGEST_WORK_MS) throw new Error(`${what} timed out after ${waited}ms`)
    before = worked
  }
}
