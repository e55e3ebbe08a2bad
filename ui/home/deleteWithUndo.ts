import type { useProjects } from '@/ui/projects'
import type { HomeToasts } from './toasts'

/** How long a deletion can be taken back; the toast with the way back lives as long. */
const UNDO_MS = 10_000

const runsText = (count: number) =>
  count === 0 ? '' : ` · ${count === 1 ? 'KI-Lauf' : `${count} KI-Läufe`} gestoppt`

/** Deletes projects so that it can be undone for a while. */
export function deleteWithUndo(
  ids: readonly string[],
  projects: Pick<ReturnType<typeof useProjects>, 'delete' | 'reload'>,
  toasts: Pick<HomeToasts, 'show' | 'showUndo'>,
): void {
  if (ids.length === 0) return
  const deletion = projects.delete(ids)
  let isOpen = true
  const timer = setTimeout(() => {
    isOpen = false
    // What could not be deleted shows again.
    void deletion.finish().then(() => projects.reload())
  }, UNDO_MS)
  const undo = () => {
    if (!isOpen) return
    isOpen = false
    clearTimeout(timer)
    deletion.undo()
    void projects.reload()
    toasts.show('Wiederhergestellt', 'success', 2000)
  }
  toasts.showUndo(`${ids.length} Projekt(e) gelöscht${runsText(deletion.stoppedRuns)}`, undo, UNDO_MS)
}
