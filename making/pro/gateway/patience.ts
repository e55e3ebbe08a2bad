import { withPatience } from '@/common/async'

const BUSY = 429
const PAUSES_MS = [5000, 15_000, 30_000, 60_000]
/** Others' films take their time: whoever sees what a run waits for can stop it. */
const TOLD_PAUSES_MS = [...PAUSES_MS, 120_000, ...Array<number>(5).fill(300_000)]

export const GATEWAY_BUSY = 'Das Gateway ist gerade ausgelastet, es geht gleich weiter…'

export interface Waiting {
  signal?: AbortSignal
  /** Tells the user that the gateway has too much to do. */
  onBusy?: () => void
}

/** A busy gateway has done nothing yet: it is asked the same again. The last answer counts, whatever it is. */
export const whileBusy = <Answer extends { status: number }>(
  ask: () => Promise<Answer>,
  { signal, onBusy }: Waiting,
): Promise<Answer> =>
  withPatience(ask, {
    pauses: onBusy ? TOLD_PAUSES_MS : PAUSES_MS,
    isBusy: ({ status }) => status === BUSY,
    signal,
    onPause: onBusy,
  })
