import { isDiskFull } from '@/common/reasons'
import { RunFault } from './events'

/** Ends a run whose work finds no room, before more of it is paid for and lost. Anything else passes as it is. */
export const orDiskFull = (error: unknown): unknown =>
  isDiskFull(error)
    ? new RunFault(
        'Der Datenträger ist voll: Was der Lauf macht, lässt sich nicht speichern. Schaffe Platz, dann macht „weiter“ dort weiter.',
        { faultCode: 'disk' },
      )
    : error
