import { type EditorAgent, runRegistry } from '@/making/runs'
import { currentProject } from '@/making/world/projects'
import type { EditorFeature } from '@/ui/editor/features'

/** Runs change the project that the editor shows through the editor. */
export const runsFeature: EditorFeature = {
  id: 'runs',
  follow() {
    let open: EditorAgent | null = null
    const change = (next: EditorAgent | null) => {
      if (open === next) return
      if (open) runRegistry.detachAgent(open.path, open)
      open = next
      if (!next) return
      runRegistry.attachAgent(next.path, next)
      if (runRegistry.getSnapshot().openRequest?.projectPath === next.path) runRegistry.clearOpenRequest()
    }
    const stop = currentProject.subscribe(() => change(currentProject.get()))
    change(currentProject.get())
    return () => {
      stop()
      change(null)
    }
  },
}
