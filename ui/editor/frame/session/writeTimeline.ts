import { desktop, sendText } from '@/host/bridge'
import { ownProjectOf } from '@/ui/projects'
import { globalToast } from '@/ui/shell/toast'

const OTHER_KEPT =
  'An einem anderen Computer wurde inzwischen weitergearbeitet. Gespeichert ist jetzt dein Stand, der andere liegt als Sicherung im Projekt.'

/** Saves the work; tells of what others have saved since the project was opened, as after this computer slept. */
export async function writeTimeline(path: string, text: readonly string[], createHistory: boolean) {
  const answer = await sendText(text, (change) => desktop().timelineAPI.saveText(path, change, createHistory))
  if (answer.success && answer.keptOther) {
    const other = { projectPath: path, version: answer.keptOther, kind: 'anderer Stand' } as const
    globalToast.warning(OTHER_KEPT, 0, ownProjectOf(other))
  }
  return answer
}
