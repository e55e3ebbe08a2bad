import type { EditorState } from '@/common/project'
import type { EditorAction } from '../reducer/table'

/** Who edits: the user's hand, or somebody whose edits must survive what the hand is doing. */
type EditAuthor = 'user' | 'assistant' | 'run' | 'collaborator'

export interface EditOptions {
  /** Names the step; without one the last change in it does. */
  label?: string
  by?: EditAuthor
  /**
   * Comes by itself, whatever the hand is at: never part of that, which may be given up. It leaves what was undone to
   * be done again.
   */
  apart?: boolean
  /** Joins the step before when that has the same key and is fresh: typing, the drag of a slider. */
  merge?: string
  /** What such a run has done is done anew from its beginning, so that the way to the last value leaves no trace. */
  anew?: boolean
  /** Joins the latest step when that has the same mark, however long ago: work that waits for answers in between. */
  partOf?: string
  /**
   * When the work began (milliseconds since the epoch) whose step it is part of: that lies below all that was done
   * since, which then has it, too. For what no edit can be in the way of.
   */
  begunAt?: number
  /** Called when the user takes such a step back, and when they do it again. */
  onUndone?: (isUndone: boolean) => void
  /** Belongs to a merging step, but would be wrong on the way: done once, when the step ends. */
  settle?: readonly EditorAction[]
}

/** Edits under way by hand, from press to release; one step however long it lasts. */
export interface Gesture {
  /** Keeps the edits as one step. */
  end(): void
  /** Takes back what was edited so far and goes on, so that the way to the last edit leaves no trace. */
  restart(): void
  /** Takes the edits back, and nothing else. */
  cancel(): void
}

/** A step of the undo history. */
export interface HistoryEntry {
  actionType: string
  actionLabel: string
  /** Milliseconds since the epoch. */
  timestamp: number
  isCurrent?: boolean
  isFuture?: boolean
}

/** The undo history of an open project, as the window and its screens reach it. */
export interface EditorHistory {
  /** The latest state, also between two renders. For event handlers; screens select. */
  getState(): EditorState
  /** Called after every change of the state or of the steps. */
  subscribe(listener: () => void): () => void
  dispatch(action: EditorAction): void
  /** One step, whole or not at all; inside of a gesture or of another plan it joins that one. */
  apply(actions: readonly EditorAction[], options?: EditOptions): void
  /** Like `apply`, for edits that look at the state on the way. */
  inOneStep(work: () => void, options?: EditOptions): void
  /** A user has one pointer: a gesture that was never ended gives way to the next one. */
  beginGesture(label?: string): Gesture
  /**
   * Takes in what somebody else did to the project as if it had always been there: undo and redo bring back the
   * user's own steps alone.
   */
  absorb(change: (state: EditorState) => EditorState): void
  /** The last change that undo could take back, or "UNDO" and "REDO" themselves. */
  latestEdit(): { type: string; by?: EditAuthor }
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
