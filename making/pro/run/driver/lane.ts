import { inTime, untilAborted } from '@/common/async'
import { acquireRunLane } from '@/making/generation'
import { takeTurns } from '@/making/runs'
import type { RunChat } from '../progress'

/** An answer that is there already is no wait. */
const AT_ONCE_MS = 50
const STEP = 'Warten auf den anderen Lauf'

/** A run's turn among all background runs of this computer. */
export function createTurn(chat: RunChat) {
  const { signal, watchdog, clock } = chat
  const turns = takeTurns({
    enterLane: acquireRunLane,
    signal,
    onQueue(ahead) {
      if (ahead === 0) {
        clock.end(STEP)
        chat.label('')
        return void chat.notice('Jetzt an der Reihe.')
      }
      const others = ahead === 1 ? '1 davor' : `${ahead} davor`
      chat.notice(`Ein anderer Lauf ist gerade dran — dieser startet, sobald er fertig ist (${others}).`)
      chat.label('Wartet auf den anderen Lauf…')
      clock.start(STEP)
    },
  })
  return {
    enter: () => watchdog.whileWaiting(turns.begin()),
    leave: turns.end,
    /** Others go on while the user thinks. */
    async away<T>(wait: () => Promise<T>): Promise<T> {
      const answer = untilAborted(wait(), signal)
      const isThere = await inTime(
        answer.then(() => true),
        AT_ONCE_MS,
        () => false,
      )
      return isThere ? answer : watchdog.whileWaiting(turns.outside(() => answer))
    },
  }
}
