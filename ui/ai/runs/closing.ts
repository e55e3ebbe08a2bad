import { isActiveRunStatus, runRegistry } from '@/making/runs'
import { lostNow } from '@/ui/projects'
import { listen } from '@/ui/shell/kit'

declare global {
  /** What the window's question says when it is closed on work. */
  var leavingNote: (() => string) | undefined
}

const isRunning = () => runRegistry.getSnapshot().jobs.some(({ status }) => isActiveRunStatus(status))

const note = () =>
  `${lostNow()} ${isRunning() ? 'Die KI arbeitet noch. „weiter“ im Chat macht später dort weiter.' : ''}`.trim()

/** Only people can answer. */
function ask(event: BeforeUnloadEvent) {
  if (event.isTrusted && note()) event.preventDefault()
}

/** The window asks before it closes on a run, an import or whatever else takes its time. */
export function askBeforeClosing(): () => void {
  globalThis.leavingNote = note
  return listen(window, { beforeunload: ask })
}
