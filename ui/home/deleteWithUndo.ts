import { counted } from '@/common/basics'
import { isPlaceholderId, openDeletions, removePlaceholders, type useProjects } from '@/ui/projects'
import type { HomeToasts } from './toasts'

/** How long a deletion can be taken back at once; the toast with the way back lives as long. */
const UNDO_MS = 10_000

const runsText = (count: number) =>
  count === 0 ? '' : ` · ${count === 1 ? 'KI-Lauf' : `${count} KI-Läufe`} gestoppt`

/** Moves projects to the trash, so that it can be undone with a click for a while. */
export function deleteWithUndo(
  ids: readonly string[],
  projects: Pick<ReturnType<typeof useProjects>, 'delete' | 'reload'>,
  toasts: Pick<HomeToasts, 'show' | 'showUndo' | 'dismiss'>,
): void {
  if (ids.length === 0) return
  const deletion = projects.delete(ids.filter((id) => !isPlaceholderId(id)))
  const unimported = removePlaceholders(ids.filter(isPlaceholderId))
  const finish = async () => {
    if (!openDeletions.delete(finish)) return
    clearTimeout(timer)
    toasts.dismiss(toast)
    await Promise.all([deletion.finish(), unimported.finish()])
    // What could not be deleted shows again.
    await projects.reload()
  }
  const undo = () => {
    if (!openDeletions.delete(finish)) return
    clearTimeout(timer)
    deletion.undo()
    unimported.undo()
    void projects.reload()
    toasts.show('Wiederhergestellt', 'success', 2000)
  }
  openDeletions.add(finish)
  const timer = setTimeout(() => void finish(), UNDO_MS)
  const text = `${counted(ids.length, 'Projekt', 'Projekte')} gelöscht${runsText(deletion.stoppedRuns)}`
  const toast = toasts.showUndo(text, undo, UNDO_MS)
}
