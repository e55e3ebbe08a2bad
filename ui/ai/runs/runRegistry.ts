import { currentProject } from '@/ui/editor/state'
import { createRunRegistry } from './registry'
import type { EditorAgent } from './types'

/** The application has one. Who does the runs of a kind registers with it. */
export const runRegistry = createRunRegistry()

let open: EditorAgent | null = null

/** Runs edit the project that the editor shows through the editor. */
function followEditor(): void {
  const next = currentProject.get()
  if (open === next) return
  if (open) runRegistry.detachAgent(open.path, open)
  if (next) runRegistry.attachAgent(next.path, next)
  open = next
}

currentProject.subscribe(followEditor)
followEditor()
