import { isActiveRunStatus, runRegistry } from '@/making/runs'

/** The window asks before it closes on a run. Only people can answer. */
function ask(event: BeforeUnloadEvent) {
  const works = runRegistry.getSnapshot().jobs.some(({ status }) => isActiveRunStatus(status))
  if (event.isTrusted && works) event.preventDefault()
}

export function askBeforeClosingOnRuns(): () => void {
  addEventListener('beforeunload', ask)
  return () => removeEventListener('beforeunload', ask)
}
