import { useEffect, useSyncExternalStore } from 'react'
import { messageOf } from '@/common/basics'
import type { ListedProjectFolder } from '@/common/project'
import type { Failure } from '@/common/results'
import { createStore } from '@/common/store'
import { projectCompanions } from './companions'

interface FolderState {
  folders: ListedProjectFolder[]
  error: string
  loaded: boolean
}

const store = createStore<FolderState>({ folders: [], error: '', loaded: false })
const merge = (fields: Partial<FolderState>) => store.set({ ...store.get(), ...fields })

const api = () => globalThis.desktopApi?.projectAPI

async function reload(): Promise<ListedProjectFolder[]> {
  const answer = await api()
    ?.folders.list()
    .catch((error) => ({ success: false as const, error: messageOf(error), folders: [] }))
  if (answer?.success) merge({ folders: answer.folders ?? [], loaded: true })
  else if (answer?.error) merge({ error: answer.error })
  return store.get().folders
}

/** Shows what went wrong until the next action, and lists again either way. */
async function act<Answer extends { success: boolean; error?: string }>(
  work: Promise<Answer> | undefined,
): Promise<Answer | Failure> {
  merge({ error: '' })
  const answer = await (work ?? Promise.reject(new Error('Ordner gibt es nur in der Desktop-App.'))).catch(
    (error) => ({ success: false as const, error: messageOf(error) }),
  )
  if (!answer.success) merge({ error: answer.error || 'Aktion fehlgeschlagen' })
  await reload()
  return answer
}

const BUSY = 'Hier entsteht gerade ein Video. Warte, bis es fertig ist, oder stoppe den Lauf.'

/** A run would go on writing into the place that its project has left. */
const whenIdle = <Answer>(folder: string, work: () => Promise<Answer> | undefined) =>
  projectCompanions().some((companion) => companion.isWorkingIn?.(folder))
    ? Promise.reject<Answer>(new Error(BUSY))
    : work()

export const projectFolders = {
  reload,
  /** Another folder is looked at, or the failure is told elsewhere. */
  forgetError: () => merge({ error: '' }),
  create: (name: string, options?: { kind?: 'series' | 'style' }) =>
    act(api()?.folders.create(name, options)),
  rename: (folderPath: string, name: string) =>
    act(whenIdle(folderPath, () => api()?.folders.rename(folderPath, name))),
  remove: (folderPath: string, options?: { force?: boolean }) =>
    act(whenIdle(folderPath, () => api()?.folders.delete(folderPath, options))),
  moveProject: (projectPath: string, folderPath: string | null) =>
    act(whenIdle(projectPath, () => api()?.moveToFolder(projectPath, folderPath))),
}

export function useProjectFolders() {
  const state = useSyncExternalStore(store.subscribe, store.get)
  useEffect(() => {
    const onFocus = () => void reload()
    onFocus()
    addEventListener('focus', onFocus)
    return () => removeEventListener('focus', onFocus)
  }, [])
  return { ...state, ...projectFolders, available: Boolean(api()?.folders) }
}
