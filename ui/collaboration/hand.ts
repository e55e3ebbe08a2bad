import { type Change, canHoldClips, clipsInWork } from '@/common/collaboration'
import { uncutId } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import type { CollaborationService } from './service'

/** Much less than it takes until a clip in hand counts as left. */
const HOLDS_ANEW_MS = 60_000

/** Others see where one is, and the clip in hand is one's own. */
export function createHand({ getState, playhead }: EditorContextValue, service: CollaborationService) {
  let held: string | null = null
  return {
    isElsewhere: () => getState().selectedClipId !== held,
    /** What was in hand before the connection broke is nobody's since then. */
    forget: () => void (held = null),
    tellPlace() {
      const { selectedClipId } = getState()
      service.sendPresence(playhead.getTime(), selectedClipId)
      if (selectedClipId === held) return
      const former = held
      held = selectedClipId
      // What others have cut stays chosen in pieces, but in their hands.
      const isCut = former && selectedClipId && uncutId(former) === uncutId(selectedClipId)
      const isTheirs = isCut && service.getClipLockInfo(former)?.userId !== service.userId
      if (former) service.unlockClip(former)
      if (selectedClipId && !isTheirs && canHoldClips(service.getRole())) service.lockClip(selectedClipId)
    },
    /** Whoever goes on working on a clip keeps it, also when somebody else selects it after a while. */
    holdOn(change: Change) {
      if (!held || !clipsInWork(change).includes(held)) return
      const heldAt = service.getClipLockInfo(held)?.timestamp ?? 0
      if (Date.now() - heldAt > HOLDS_ANEW_MS) service.lockClip(held)
    },
  }
}
