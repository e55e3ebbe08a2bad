import { ServiceError } from '@/making/world/services'

const MOST_TRIES = 5
const PAUSE_MS = 5000

const isPassing = (error: unknown) =>
  error instanceof ServiceError && (error.status === 429 || error.status >= 500)

/** Bridges a moment without connection: what a service works on goes on there, and is paid for already. */
export async function askAgain<Answer>(ask: () => Promise<Answer>, pauseMs = PAUSE_MS): Promise<Answer> {
  for (let attempt = 1; ; attempt++)
    try {
      return await ask()
    } catch (error) {
      if (attempt >= MOST_TRIES || !isPassing(error)) throw error
      await new Promise((resolve) => setTimeout(resolve, pauseMs))
    }
}
