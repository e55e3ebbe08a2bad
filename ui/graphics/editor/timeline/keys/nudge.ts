import type { KeyboardEvent } from 'react'
import { keyRefsOf } from '@/common/graphics'
import { frameToTicks } from '@/common/time'
import { consume } from '@/ui/shell/kit'
import { graphicViewStore } from '../../view'
import type { TimelineDesk } from '../desk'
import { keyMoveCheck } from './refs'

type NudgeDesk = Pick<TimelineDesk, 'run' | 'compId' | 'fps' | 'getComp'>

/** Alt and the arrows step the selected keys; without Alt these step the playhead. */
export function nudgeKeys(event: KeyboardEvent, { compId, fps, getComp, run }: NudgeDesk) {
  const direction = event.altKey ? { ArrowLeft: -1, ArrowRight: 1 }[event.key] : undefined
  const comp = getComp()
  if (!direction || !comp) return
  consume(event)
  const { selectedKeyIds } = graphicViewStore.get()
  const keyRefs = keyRefsOf(comp, selectedKeyIds)
  const deltaTicks = frameToTicks(direction * (event.shiftKey ? 10 : 1), fps)
  if (keyRefs.length > 0 && keyMoveCheck(comp, keyRefs, fps)(deltaTicks))
    run(
      'keys.move',
      { compId, keyRefs, deltaTicks },
      // Steps of the same keys go back together.
      { coalesceKey: `keys-nudged:${selectedKeyIds.join()}` },
    )
}
