import { isActiveRunStatus, runRegistry } from '@/making/runs'

declare global {
  /** What the window's question says when it is closed on a run. */
  var leavingNote: (() => string) | undefined
}

const isWorking = () => runRegistry.getSnapshot().jobs.some(({ status }) => isActiveRunStatus(status))

/** The window asks before it closes on a run. Only people can answer. */
function ask(event: BeforeUnloadEvent) {
  if (event.isTrusted && isWorking()) event.preventDefault()
}

export function askBeforeClosingOnRuns(): () => void {
  addEventListener('beforeunload', ask)
  globalThis.leavingNote = () =>
    isWorking() ? 'Die KI arbeitet noch. „weiter“ im Chat macht später dort weiter.' : ''
  return () => removeEventListener('beforeunload', ask)
}
