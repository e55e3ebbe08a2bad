import { askAgain } from './askAgain'

export const POLL_MS = 5000

interface PollOptions<Result> {
  /** Looks once; the result ends the wait, a failure is raised. */
  look: (index: number) => Promise<Result | undefined>
  looks: number
  everyMs?: number
  timedOut: () => Error
}

/** Waits for a job of a service, with a pause before every look. */
export async function pollJob<Result>(options: PollOptions<Result>): Promise<Result> {
  const { look, looks, everyMs = POLL_MS, timedOut } = options
  for (let index = 0; index < looks; index++) {
    await new Promise((resolve) => setTimeout(resolve, everyMs))
    const result = await askAgain(() => look(index))
    if (result !== undefined) return result
  }
  throw timedOut()
}
