/*
 * Keeps an agent attached to runRegistry for the project open in the editor and swaps it when
 * currentProject changes.
 */
import type { OpenProject } from '@/common/editing'
import { type EditorAgent, runRegistry } from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import type { EditorFeature } from '@/ui/editor/features'

/** Runs change the project that the editor shows through the editor. */
export const runsFeature: EditorFeature = {
  id: 'runs',
  follow({ playhead }) {
    let open: OpenProject | null = null
    let agent: EditorAgent | null = null
    const change = (next: OpenProject | null) => {
      if (open === next) return
      // Must run before open and agent are replaced: detaching takes the same path and object that
      // were attached.
      if (agent) runRegistry.detachAgent(agent.path, agent)
      open = next
      agent = next && { ...next, shownTime: () => playhead.getTime() }
      if (!agent) return
      runRegistry.attachAgent(agent.path, agent)
      if (runRegistry.getSnapshot().openRequest?.projectPath === agent.path) runRegistry.clearOpenRequest()
    }
    const stop = currentProject.subscribe(() => change(currentProject.get()))
    change(currentProject.get())
    return () => {
      // Unsubscribing first keeps a later project change from attaching an agent again.
      stop()
      change(null)
    }
  },
}
