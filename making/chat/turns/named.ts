import { type AssetRecord, forgottenAssets, type TimelineFile } from '@/common/project'
import { desktop } from '@/host/bridge'
import { loadChatMessages, projectChatId } from '@/making/chat/storage'
import { turnCardsOf } from './cards'
import { openTurnsOf } from './openTurns'
import type { TurnApi } from './snapshot'

interface SavedProject {
  projectId: string
  projectPath: string
  timeline: Partial<TimelineFile>
}

/** Removed assets that a project doesn't need any more, whatever request of its chat is undone. */
export async function assetsForgottenByAll(
  assets: Record<string, AssetRecord>,
  { projectId, projectPath, timeline }: SavedProject,
  api: TurnApi = desktop(),
): Promise<string[]> {
  const chatId = projectChatId(projectId)!
  const open = turnCardsOf(loadChatMessages(chatId)).filter(({ undone }) => !undone)
  const versions = new Set([...openTurnsOf(chatId), ...open].map(({ snapshot }) => snapshot.version))
  let forgotten = forgottenAssets(assets, timeline)
  for (const version of versions) {
    if (forgotten.length === 0) break
    const loaded = await api.timelineAPI.load(projectPath, version)
    if (loaded.success) {
      const byThis = new Set(forgottenAssets(assets, loaded.timeline))
      forgotten = forgotten.filter((uuid) => byThis.has(uuid))
    } else if ((await api.fs.exists(`${projectPath}/timeline/history/${version}.json`)).exists)
      // What it names can't be read now, but perhaps the next time.
      return []
  }
  // The user is about to be asked whether it shall come back, perhaps with these.
  const unsaved = await api.timelineAPI.readJournal(projectPath)
  return unsaved.success && !unsaved.journal ? forgotten : []
}
