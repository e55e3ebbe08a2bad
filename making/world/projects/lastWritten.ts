import type { EditorState } from '@/common/project'
import { createStore } from '@/common/store'

/** What a run has written last into a project that no editor has open. */
export const lastWritten = createStore<{ projectPath: string; state: EditorState } | null>(null)
