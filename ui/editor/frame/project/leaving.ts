import { askConfirm } from '@/ui/editor/kit'
import { lastingWork } from '@/ui/editor/state'
import { leaveField } from '../keys/focus'
import type { ProjectSaver } from './saver'

/** What could not be saved, or is still at work, is only in this window: leaving it is the user's decision. */
export async function mayLeaveWork(saver: ProjectSaver<unknown>): Promise<boolean> {
  leaveField()
  const confirmLabel = 'Trotzdem verlassen'
  if (saver.isDirty() && !(await saver.save(true)))
    return askConfirm({
      title: 'Nicht gespeichert',
      text: `${saver.status.get().failure ?? ''} Wenn du das Projekt jetzt verlässt, können die letzten Änderungen verloren gehen. „Datei“ › „Speichern unter…“ legt es an einem anderen Ort ab.`,
      confirmLabel,
    })
  const text = 'An einem Clip wird noch gearbeitet. Wenn du das Projekt jetzt verlässt, geht das verloren.'
  const isAtWork = Object.keys(lastingWork.get()).length > 0
  return !isAtWork || askConfirm({ title: 'Noch nicht fertig', text, confirmLabel })
}
