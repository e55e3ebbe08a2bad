import { timelineStateOf } from '@/common/project'
import type { UnsavedWork } from '@/host/bridge'
import { createStore, type EditorContextValue } from '@/ui/editor/state'
import { workText } from './workText'

const WRITE_AFTER_MS = 400
/** Down to each clip of `timeline`. */
const WORK_DEPTH = 5

/** What an application that ended unexpectedly left behind, while its user is asked about it. */
export const foundWork = createStore<UnsavedWork | null>(null)

/** Told when a project was saved, by its path. */
const savers = new Map<string, () => void>()
export const workWasSaved = (projectPath: string) => savers.get(projectPath)?.()

/** Keeps every edit on disk until the project is saved, and offers what the last run could not save. */
export function keepUnsavedWork(editor: EditorContextValue): () => void {
  const api = globalThis.desktopApi
  const folder = editor.view.get().currentProjectPath
  if (!api || !folder) return () => {}
  const { getState, subscribe, view, setShowCrashRecovery } = editor
  const write = (work: UnsavedWork | null) =>
    api.timelineAPI
      .writeJournal(folder, work && new TextEncoder().encode(workText(work, WORK_DEPTH)))
      .then((answer) => answer.success || console.warn('[Journal] Not written:', answer.error))
      .catch((error) => console.warn('[Journal] Not written:', error))

  let savedSteps = view.get().currentHistoryIndex
  let timer: ReturnType<typeof setTimeout> | undefined
  let isKept = false
  const record = () => {
    timer = undefined
    const { historyStack, currentHistoryIndex } = view.get()
    const steps = historyStack.slice(Math.min(savedSteps, currentHistoryIndex) + 1, currentHistoryIndex + 1)
    if (steps.length === 0 || foundWork.get()) return
    isKept = true
    const entries = steps.map(({ timestamp, actionLabel }) => ({ timestamp, label: actionLabel }))
    void write({ entries, timeline: timelineStateOf(getState()) })
  }
  const unsubscribe = subscribe(() => {
    timer ??= setTimeout(record, WRITE_AFTER_MS)
  })
  savers.set(folder, () => {
    savedSteps = view.get().currentHistoryIndex
    if (foundWork.get()) return
    if (isKept) void write(null)
    isKept = false
  })

  void api.timelineAPI.readJournal(folder).then((answer) => {
    if (!answer.success || !answer.journal?.entries.length) return
    foundWork.set(answer.journal)
    setShowCrashRecovery(true)
  })
  return () => {
    unsubscribe()
    clearTimeout(timer)
    savers.delete(folder)
    if (isKept) void write(null)
    foundWork.set(null)
  }
}
