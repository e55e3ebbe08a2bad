import {
  type Change,
  changeBetween,
  clipChanges,
  remoteChange,
  sharedContent,
  withEdit,
} from '@/common/collaboration'
import { canvasOf, uncutId } from '@/common/project'
import { inFormat } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'

/**
 * Makes the editor show what others have changed, which is no step of its own; answers whether there was anything to
 * change. Steps of the past that have another format get it in its place there.
 */
export function absorbChange({ absorb, getState }: EditorContextValue, change: Change | null): boolean {
  if (!change) return false
  const present = getState()
  const size = canvasOf(withEdit(sharedContent(present), change))
  const now = inFormat(present, size)
  // Whoever gave the film its format has laid what is in it.
  const laid =
    now === present ? change : changeBetween(sharedContent(now), withEdit(sharedContent(present), change))
  const take = remoteChange(now, laid ?? {})
  // There are many steps, with thousands of clips: only what has changed is laid anew in each.
  const touched = new Set([...clipChanges(change).keys()].map(uncutId))
  const isMeant = (id: string) => touched.has(uncutId(id))
  absorb((state) => {
    if (now !== present) return take(state === present ? now : inFormat(state, size))
    return inFormat(take(inFormat(state, size, isMeant)), canvasOf(state), isMeant)
  })
  return true
}
