/*
 * Sends the text through the bridge to the desktop's saveText. keptOther is passed on only after a
 * success, but the caller gets the answer either way.
 */
import { desktop, sendText } from '@/host/bridge'
import { tellOtherKept } from '@/ui/projects'

export async function writeTimeline(path: string, text: readonly string[], createHistory: boolean) {
  const answer = await sendText(text, (change) => desktop().timelineAPI.saveText(path, change, createHistory))
  if (answer.success) tellOtherKept(path, answer.keptOther)
  return answer
}
