import type { EditorAction, EditorState, HistoryEntry } from '@/common/project'

/** The undo history of an open project, as the window and its screens reach it. */
export interface EditorHistory {
  /** The latest state, also between two renders. For event handlers; screens select. */
  getState(): EditorState
  /** Called after every change of the state or of the steps. */
  subscribe(listener: () => void): () => void
  dispatch(action: EditorAction): void
  undo(): void
  redo(): void
  jumpToHistory(index: number): void
  clearHistory(): void
  readonly canUndo: boolean
  readonly canRedo: boolean
  /** The same list until a step is added or the current one moves. */
  readonly historyStack: HistoryEntry[]
  readonly currentHistoryIndex: number
  /** Ends its timers. */
  dispose(): void
}
