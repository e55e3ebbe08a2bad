import type { EditorAgent, RunJob } from './types'

/** Where its playhead stands and what is selected, also while it plays. */
export function shownView(editor: EditorAgent): NonNullable<RunJob['view']> {
  const { playheadPosition, selectedClipIds } = editor.state()
  return { playheadPosition: editor.shownTime?.() ?? playheadPosition, selectedClipIds }
}

interface Waiter {
  runId: string
  path: string
  resolve(agent: EditorAgent | null): void
}

/** The open editors by their project, and the runs that wait for one. */
export function createAgents() {
  const agents = new Map<string, EditorAgent>()
  let waiters: readonly Waiter[] = []

  function release(isDue: (waiter: Waiter) => boolean, agent: EditorAgent | null): void {
    const due = waiters.filter(isDue)
    waiters = waiters.filter((waiter) => !isDue(waiter))
    for (const { resolve } of due) resolve(agent)
  }

  return {
    attach(path: string, agent: EditorAgent): void {
      if (!path || !agent) return
      agents.set(path, agent)
      release((waiter) => waiter.path === path, agent)
    },
    detach(path: string, agent: EditorAgent): void {
      if (agents.get(path) === agent) agents.delete(path)
    },
    find: (path?: string | null): EditorAgent | null => (path && agents.get(path)) || null,
    wait: (runId: string, path: string | null): Promise<EditorAgent | null> =>
      new Promise((resolve) => {
        waiters = [...waiters, { runId, path: path ?? '', resolve }]
      }),
    endWaits: (runId: string): void => release((waiter) => waiter.runId === runId, null),
  }
}
