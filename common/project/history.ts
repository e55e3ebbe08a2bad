import type { EditorState } from './state'

/** One change of the open project. The payload's form belongs to each type. */
export interface EditorAction {
  type: string
  // biome-ignore lint/suspicious/noExplicitAny: each type has its own payload; the action table knows them all
  payload?: any
}

/** A step of the undo history. */
export interface HistoryEntry {
  state: EditorState
  actionType: string
  actionLabel: string
  /** Milliseconds since the epoch. */
  timestamp: number
  isCurrent?: boolean
  isFuture?: boolean
}
