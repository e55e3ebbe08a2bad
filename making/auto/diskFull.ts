import { messageOf } from '@/common/basics'
import { RunFault } from './events'

/** Nothing more can be kept, whoever makes it. */
export const isDiskFull = (error: unknown): boolean =>
  /ENOSPC|No space left|Datenträger ist (voll|zu wenig Platz)/.test(messageOf(error))

/** Ends a run whose work finds no room, before more of it is paid for and lost. Anything else passes as it is. */
export const orDiskFull = (error: unknown): unknown =>
  isDiskFull(error)
    ? new RunFault(
        'Der Datenträger ist voll: Was der Lauf macht, lässt sich nicht speichern. Schaffe Platz, dann macht „weiter“ dort weiter.',
        { faultCode: 'disk' },
      )
    : error
