import { speaksOfLook, wantsOwnLook } from '@/making/script'
import type { AskJson } from '../transport'

const SYSTEM =
  'Somebody orders a film and gives another film as its reference. Say whether the new film shall LOOK otherwise than the reference: drawn or animated instead of filmed, or the other way round, in black and white, in the style of somebody else. "Like the reference" or "in the same style" is no other look, nor is another subject, or a drawing that only the story speaks of. What is said later replaces what it contradicts. Answer as JSON: {"otherLook": boolean}'

/** Whether a film that is made after a reference has a look of its own: most people say so in passing. */
export async function hasOwnLook(order: string, askJson: AskJson | null): Promise<boolean> {
  const said = wantsOwnLook(order)
  if (said !== null || !askJson || !speaksOfLook(order)) return said ?? false
  const answer = await askJson({ system: SYSTEM, user: order })
  return answer !== null && 'otherLook' in answer && answer.otherLook === true
}
