import { useCallback, useEffect, useRef } from 'react'
import { answerNewProjectRuns } from '@/making/chat/handoff'
import { isJobRunner } from '@/making/chat/remote'
import { runSnapshots } from '@/ui/ai/runs'
import { importDuzProject, loadProjects, projectList } from '@/ui/projects'
import { useStoreSelector } from '@/ui/shell/store'
import { globalToast } from '@/ui/shell/toast'
import type { ProjectHandoff } from '../hook'
import { AIChatSection } from '../panel'
import { chatPrompt, savedForChat } from './chatPrompt'
import { RemoteJobPoller } from './pcRunner'
import { QueueRunner } from './QueueRunner'
import { type RunRequest, startRunForPrompt } from './startRun'

/** What a part of the home screen gets that has a screen of its own. */
export interface HomeScreenProps {
  active: boolean
  visible: boolean
  onOpenProject: (path: string) => void
  /** Brings it to the front. */
  onShow: () => void
  /** Deletes projects so that it can be undone; false while the user is asked first. */
  onDeleteProjects: (ids: readonly string[]) => boolean
}

/** Films that only the editing backend has are named by its id. */
const isPath = (pathOrId: string) => /[/\\]/.test(pathOrId)

/** Chats outlive projects that were removed or moved outside of the application. */
async function isThere(path: string): Promise<boolean> {
  const answer = await globalThis.desktopApi?.fs.exists(path).catch(() => null)
  if (answer?.exists !== false) return true
  globalToast.error('Dieses Projekt gibt es nicht mehr — der Ordner wurde gelöscht oder verschoben.')
  void loadProjects()
  return false
}

export function HomeChat({ active, visible, onOpenProject, onShow, onDeleteProjects }: HomeScreenProps) {
  const prompt = useStoreSelector(chatPrompt)
  const latest = useRef({ visible, onOpenProject })
  latest.current = { visible, onOpenProject }
  const start = useCallback(
    (request: RunRequest) =>
      startRunForPrompt(request, {
        projects: projectList.get().projects,
        openProject: latest.current.onOpenProject,
        notifyError: globalToast.error,
      }),
    [],
  )
  const handOff: ProjectHandoff = useCallback(
    (prompt, mode, options) => start({ prompt, mode, ...options }),
    [start],
  )
  // Runs that need a project of their own ask the home page for it.
  useEffect(() => answerNewProjectRuns(start), [start])
  const wanted = useStoreSelector(runSnapshots, ({ openRequest }) => openRequest?.chatId)
  const saved = useStoreSelector(savedForChat)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a chat or an item is brought once
  useEffect(() => {
    if (wanted || saved) onShow()
  }, [wanted, saved])
  const forgetSaved = useCallback(() => savedForChat.set(null), [])
  const forgetPrompt = useCallback(() => chatPrompt.set(''), [])
  return (
    <>
      <AIChatSection
        isActive={active && visible}
        incomingPrompt={prompt}
        onPromptConsumed={forgetPrompt}
        incomingItem={saved}
        onItemConsumed={forgetSaved}
        onOpenProject={async (pathOrId) => {
          const path = isPath(pathOrId) ? pathOrId : (await importDuzProject(pathOrId))?.projectPath
          // An import takes long: whoever works on something else by now stays there.
          if (path && (await isThere(path)) && latest.current.visible) onOpenProject(path)
        }}
        onStartRunInProject={handOff}
        onDeleteProjectChat={({ projectId }) => !projectId || onDeleteProjects([projectId])}
      />
      <QueueRunner onProjectHandoff={handOff} />
      {isJobRunner() && <RemoteJobPoller onProjectHandoff={handOff} />}
    </>
  )
}
