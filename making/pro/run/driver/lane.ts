import { acquireRunLane, type LaneTicket } from '@/making/generation'
import { abortError, type RunChat } from '../progress'

/** An answer that is there already is no wait. */
const AT_ONCE_MS = 50

const heard = (signal: AbortSignal) =>
  new Promise<never>((_, reject) => {
    if (signal.aborted) reject(abortError())
    signal.addEventListener('abort', () => reject(abortError()), { once: true })
  })

/** A run's turn among all background runs of this computer. */
export function createTurn(chat: RunChat) {
  const { signal, watchdog, clock } = chat
  let ticket: LaneTicket | null = null

  async function enter(): Promise<void> {
    const entered = acquireRunLane()
    ticket = entered
    const { ahead, ready } = entered
    if (ahead === 0) return void (await ready)
    const others = ahead === 1 ? '1 davor' : `${ahead} davor`
    chat.notice(`Ein anderer Lauf ist gerade dran — dieser startet, sobald er fertig ist (${others}).`)
    chat.label('Wartet auf den anderen Lauf…')
    await clock.time('Warten auf den anderen Lauf', () =>
      watchdog.whileWaiting(Promise.race([ready, heard(signal)])),
    )
    chat.label('')
    chat.notice('Jetzt an der Reihe.')
  }

  function leave(): void {
    ticket?.abandon()
    ticket = null
  }

  return {
    enter,
    leave,
    /** Others go on while the user thinks. */
    async away<T>(wait: () => Promise<T>): Promise<T> {
      const answer = watchdog.whileWaiting(Promise.race([wait(), heard(signal)]))
      const isThere = await Promise.race([
        answer.then(() => true),
        new Promise<false>((resolve) => setTimeout(() => resolve(false), AT_ONCE_MS)),
      ])
      if (isThere || !ticket) return answer
      leave()
      const given = await answer
      await enter()
      return given
    },
  }
}

export type Turn = ReturnType<typeof createTurn>
