import type { EditorAction, EditorState, HistoryEntry } from '@/common/project'
import { editorInitialState, syncedReducer } from '../reducer/reducer'
import { definitionOf } from '../reducer/table'
import type { EditorHistory } from './editorHistory'
import { isSameWork, restoreState } from './kept'
import { historyActionLabel, historyCoalesceKey, INITIAL_HISTORY_LABEL } from './labels'

export const HISTORY_CAP = 500
export const HISTORY_MERGE_MS = 500
export const TRANSACTION_TIMEOUT_MS = 30_000

/** Changes that will make one step together. */
interface OpenStep {
  preState: EditorState
  /** The latest change; it names the step. */
  action: EditorAction | undefined
  /** Names the step when only silent actions ran. */
  fallbackType: string
  /** Set for a run of merging actions, missing for a transaction. */
  coalesceKey?: string
  timer: ReturnType<typeof setTimeout>
}

/** A step, with the state that it began from: selection and In and Out points may have changed since the last one. */
type Step = HistoryEntry & { before?: EditorState }

/** Keeps the open project and every step of its work. */
export function createEditorHistory(
  initialState: EditorState = editorInitialState,
  reduce: (state: EditorState, action: EditorAction) => EditorState = syncedReducer,
): EditorHistory {
  const firstEntry = (): Step => ({
    state,
    actionType: 'INIT',
    actionLabel: INITIAL_HISTORY_LABEL,
    timestamp: Date.now(),
  })
  const listeners = new Set<() => void>()
  let state = initialState
  let entries = [firstEntry()]
  let index = 0
  let open: OpenStep | undefined
  let shown: HistoryEntry[] | undefined

  function notify() {
    for (const listener of [...listeners]) listener()
  }

  function record(action: EditorAction, before: EditorState) {
    const entry: Step = {
      state,
      before,
      actionType: action.type || 'EDIT',
      actionLabel: historyActionLabel(action, state, before),
      timestamp: Date.now(),
    }
    entries = [...entries.slice(0, index + 1), entry].slice(-HISTORY_CAP)
    index = entries.length - 1
    shown = undefined
  }

  function forgetOpen(): OpenStep | undefined {
    const step = open
    if (step) clearTimeout(step.timer)
    open = undefined
    return step
  }

  function closeOpen() {
    const step = forgetOpen()
    if (step && !isSameWork(step.preState, state))
      record(step.action ?? { type: step.fallbackType }, step.preState)
  }

  const closeLater = (ms: number) =>
    setTimeout(() => {
      closeOpen()
      notify()
    }, ms)

  function openStep(step: Omit<OpenStep, 'preState' | 'timer'>, ms: number) {
    open = { ...step, preState: state, timer: closeLater(ms) }
  }

  function mergeInto(key: string, action: EditorAction) {
    if (open?.coalesceKey !== key) closeOpen()
    if (!open) openStep({ action, coalesceKey: key, fallbackType: action.type }, HISTORY_MERGE_MS)
    else {
      clearTimeout(open.timer)
      open.timer = closeLater(HISTORY_MERGE_MS)
      open.action = action
    }
  }

  function apply(action: EditorAction) {
    const before = state
    const definition = definitionOf(action.type)
    if (definition?.undo === 'none') {
      state = reduce(before, action)
      return
    }
    if (open && open.coalesceKey === undefined) {
      state = reduce(before, action)
      open.action = action
      return
    }
    const key = historyCoalesceKey(action)
    if (key) {
      // Reduced first: a change that fails must leave no half-open step.
      const after = reduce(before, action)
      mergeInto(key, action)
      state = after
      return
    }
    closeOpen()
    state = reduce(before, action)
    if (!(definition?.onlyWhenChanged && state === before)) record(action, before)
  }

  function dispatch(action: EditorAction) {
    const { type, payload } = action
    if (type === 'UNDO' || type === 'REDO') return
    if (type === 'BEGIN_TRANSACTION') {
      closeOpen()
      openStep(
        { action: undefined, fallbackType: payload?.actionType || 'EDIT' },
        payload?.timeoutMs || TRANSACTION_TIMEOUT_MS,
      )
    } else if (type === 'END_TRANSACTION') {
      if (open?.coalesceKey === undefined) closeOpen()
    } else apply(action)
    notify()
  }

  function goTo(target: number) {
    const undone = target < index ? entries[target + 1]?.before : undefined
    index = target
    state = restoreState(undone ?? entries[target]!.state, state)
    shown = undefined
  }

  return {
    getState: () => state,
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    dispatch,
    undo() {
      const step = forgetOpen()
      if (step && !isSameWork(step.preState, state)) state = restoreState(step.preState, state)
      else if (index > 0) goTo(index - 1)
      notify()
    },
    redo() {
      forgetOpen()
      if (index < entries.length - 1) goTo(index + 1)
      notify()
    },
    jumpToHistory(target) {
      const entry = entries[target]
      closeOpen()
      // Closing a step may have dropped or moved the entry.
      const now = entry ? entries.indexOf(entry) : -1
      if (now >= 0 && now !== index) goTo(now)
      notify()
    },
    clearHistory() {
      forgetOpen()
      entries = [firstEntry()]
      index = 0
      shown = undefined
      notify()
    },
    get canUndo() {
      return index > 0 || open !== undefined
    },
    get canRedo() {
      return index < entries.length - 1
    },
    get historyStack() {
      shown ??= entries.map((entry, at) =>
        at === index ? { ...entry, isCurrent: true } : at > index ? { ...entry, isFuture: true } : entry,
      )
      return shown
    },
    get currentHistoryIndex() {
      return index
    },
    dispose() {
      forgetOpen()
      listeners.clear()
    },
  }
}
