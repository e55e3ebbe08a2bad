import { useEffect } from 'react'
import { messageOf } from '@/common/basics'
import type { ListedProjectFolder } from '@/common/project'
import type { Failure } from '@/common/results'
import { createStore } from '@/common/store'
import { useReturns } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { isAtWorkIn } from './atWork'
import { projectCompanions } from './companions'
import { projectList } from './list'
import { finishOpenDeletions, pastDeletions } from './openDeletions'

interface FolderState {
  folders: ListedProjectFolder[]
  error: string
  loaded: boolean
}

const store = createStore<FolderState>({ folders: [], error: '', loaded: false })
const merge = (fields: Partial<FolderState>) => store.set({ ...store.get(), ...fields })

const ONLY_IN_APP = 'Ordner gibt es nur in der Desktop-App.'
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
  const answer = await (work ?? Promise.reject(new Error(ONLY_IN_APP))).catch((error) => ({
    success: false as const,
    error: messageOf(error),
  }))
  if (!answer.success) merge({ error: answer.error || 'Aktion fehlgeschlagen' })
  await reload()
  return answer
}

const BUSY = 'Hier entsteht gerade ein Video. Warte, bis es fertig ist, oder stoppe den Lauf.'
const GETS_MEDIA = 'Für dieses Projekt entsteht gerade etwas. Warte, bis es fertig ist.'

/** What is being made for a project there, in words; it comes to where that lies now. */
export const madeNowIn = (folder: string): string | undefined =>
  projectCompanions().some((companion) => companion.isWorkingIn?.(folder))
    ? BUSY
    : isAtWorkIn(folder)
      ? GETS_MEDIA
      : undefined

/** Moves what lies in a folder. */
async function move<Answer extends { success: boolean }>(
  folder: string,
  work: () => Promise<Answer | undefined> | undefined,
  placeIn: (answer: Extract<Answer, { success: true }>) => string,
): Promise<Answer> {
  const made = madeNowIn(folder)
  if (made) throw new Error(made)
  const answer = await work()
  if (!answer) throw new Error(ONLY_IN_APP)
  if (answer.success) {
    const place = placeIn(answer as Extract<Answer, { success: true }>)
    if (place !== folder) for (const companion of projectCompanions()) companion.onMoved?.(folder, place)
  }
  return answer
}

export const projectFolders = {
  reload,
  /** Another folder is looked at, or the failure is told elsewhere. */
  forgetError: () => merge({ error: '' }),
  create: (name: string, options?: { kind?: 'series' | 'style' }) =>
    act(api()?.folders.create(name, options)),
  rename: (folderPath: string, name: string) =>
    act(
      move(
        folderPath,
        async () => {
          // What was deleted a moment ago would no longer be found, and come back.
          await finishOpenDeletions()
          return api()?.folders.rename(folderPath, name)
        },
        ({ folder }) => folder.path,
      ),
    ),
  remove: (folderPath: string, options?: { force?: boolean }) =>
    act(
      move(
        folderPath,
        () => api() && pastDeletions(() => api()!.folders.delete(folderPath, options)),
        () => folderPath,
      ),
    ),
  /** Whoever asks for it tells what went wrong. */
  moveProject: (projectPath: string, folderPath: string | null) =>
    act(
      move(
        projectPath,
        () => api()?.moveToFolder(projectPath, folderPath),
        (answer) => answer.projectPath,
      ),
    ).finally(projectFolders.forgetError),
}

export function useProjectFolders() {
  const state = useStoreSelector(store)
  const { trouble, formerRoot } = useStoreSelector(projectList)
  const returns = useReturns()
  // biome-ignore lint/correctness/useExhaustiveDependencies: folders are changed in other windows, too, and other ones lie on another disk
  useEffect(() => void reload(), [returns, trouble, formerRoot])
  return { ...state, ...projectFolders, available: Boolean(api()?.folders) }
}
