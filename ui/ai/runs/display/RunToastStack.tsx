/*
 * Shows cards in the lower right corner for the runs that isJobInFocus does not count as in view.
 * RunToastStack reads the registry's snapshot and filters; Column places the cards.
 */
import { isJobInFocus, type RunJob, runRegistry } from '@/making/runs'
import { useStoreSelector } from '@/ui/shell/store'
import { RunToast } from './RunToast'
import { useRoomTaken } from './useRoomTaken'

export const runSnapshots = { get: runRegistry.getSnapshot, subscribe: runRegistry.subscribe }

function Column({
  jobs,
  isHigh,
  onOpen,
}: {
  jobs: RunJob[]
  isHigh: boolean
  onOpen: (job: RunJob) => void
}) {
  // With a window 800 high and the column's top at 600, --run-toasts becomes 184px.
  const column = useRoomTaken('--run-toasts', -16)
  return (
    <aside
      ref={column}
      role="status"
      aria-label="Läufe im Hintergrund"
      className="pointer-events-none fixed right-4 z-90 flex w-80 flex-col gap-2"
      // A chat's field stays free.
      style={{ bottom: `max(${isHigh ? 96 : 16}px, var(--chat-field, 0px))` }}
    >
      {jobs.map((job) => (
        <RunToast key={job.id} job={job} onOpen={onOpen} />
      ))}
    </aside>
  )
}

/** Follows the runs whose chats the user doesn't see right now. */
export function RunToastStack({ onOpen }: { onOpen: (job: RunJob) => void }) {
  const { jobs, focus, overlay } = useStoreSelector(runSnapshots)
  const shown = jobs.filter((job) => !isJobInFocus(job, focus))
  // Leaving Column unmounted lets the hook's cleanup remove --run-toasts after the last card.
  if (shown.length === 0) return null
  return <Column jobs={shown} isHigh={overlay.editorExport} onOpen={onOpen} />
}
