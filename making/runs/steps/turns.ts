import { cancelError, untilStopped } from '@/making/model'

export interface Place {
  /** Runs that work or wait before this one. */
  ahead: number
  ready: Promise<unknown>
  abandon(): void
}

export interface Line {
  enterLane?: () => Place
  /** The run has to wait for others, or it is its turn now (0). */
  onQueue?: (ahead: number) => void
  signal: AbortSignal
}

/** One run works at a time; whoever waits for the user lets others pass. */
export function takeTurns({ enterLane, onQueue, signal }: Line) {
  let place: Place | null = null

  async function begin(): Promise<void> {
    place = enterLane?.() ?? null
    if (!place) return
    const { ahead, ready } = place
    if (ahead > 0) onQueue?.(ahead)
    await untilStopped(ready, signal)
    if (signal.aborted) throw cancelError()
    if (ahead > 0) onQueue?.(0)
  }

  const end = () => {
    place?.abandon()
    place = null
  }

  return {
    begin,
    end,
    async outside<Answer>(wait: () => Promise<Answer>): Promise<Answer> {
      end()
      const answer = await wait()
      await begin()
      return answer
    },
  }
}
