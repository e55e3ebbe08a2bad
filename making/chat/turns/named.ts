import { desktop } from '@/host/bridge'
import { loadChatMessages, projectChatId } from '@/making/chat/storage'
import { turnCardsOf } from './cards'
import { openTurnOf } from './openTurns'
import type { TurnApi } from './snapshot'

interface Project {
  projectId: string
  projectPath: string
}

/** Of some media those that would not come back whatever request of the project's chat is undone. */
export async function unnamedByTurns(
  mediaIds: readonly string[],
  { projectId, projectPath }: Project,
  api: TurnApi = desktop(),
): Promise<readonly string[]> {
  const chatId = projectChatId(projectId)!
  const open = turnCardsOf(loadChatMessages(chatId)).filter(({ undone }) => !undone)
  const versions = new Set([openTurnOf(chatId), ...open].flatMap((turn) => turn?.snapshot.version ?? []))
  let unnamed = mediaIds
  for (const version of versions) {
    if (unnamed.length === 0) break
    const loaded = await api.timelineAPI.load(projectPath, version)
    if (loaded.success) {
      const text = JSON.stringify(loaded.timeline)
      unnamed = unnamed.filter((id) => !text.includes(id))
    } else if ((await api.fs.exists(`${projectPath}/timeline/history/${version}.json`)).exists)
      // What it names can't be read now, but perhaps the next time.
      return []
  }
  return unnamed
}
