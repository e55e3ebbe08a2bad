import {
  deleteChatsForProjectPath,
  finishChatMigration,
  followMovedProjects,
  isChatMigrationDone,
  keysOfPage,
  migrateLegacyProjectChat,
  OPEN_TURN_KEY,
  pruneLooseChats,
  pruneProjectChats,
  upsertProjectChatEntries,
} from '@/making/chat/storage'
import { runRegistry } from '@/making/runs'
import { type HomeProjectEntry, PROJECT_RENAMED_EVENT, registerProjectCompanion } from '@/ui/projects'
import { packChat, parkChat, unpackChat } from './deleted'

const chatOf = ({ id, path, name, modifiedAt, createdAt }: HomeProjectEntry) => ({
  projectId: id,
  projectPath: path,
  projectName: name,
  timestamp: modifiedAt ?? createdAt,
})

function migrate(entries: readonly HomeProjectEntry[]): void {
  if (isChatMigrationDone()) return
  for (const { id, path } of entries) if (path) migrateLegacyProjectChat({ projectId: id, projectPath: path })
  finishChatMigration()
}

/** Loaded only when an application that ended in the middle of a run has left one. */
async function takeUpInterruptedTurns(): Promise<void> {
  if (!keysOfPage().some((key) => key.startsWith(OPEN_TURN_KEY))) return
  const { recoverOpenTurns } = await import('@/making/chat/turns')
  await recoverOpenTurns()
}

/** By then nobody waits for the first screen any more. */
const CLEARS_AFTER_MS = 60_000

/** Films and voices that came from another PC go once nothing names them. */
function clearFromPc() {
  const texts = keysOfPage().map((key) => localStorage.getItem(key) ?? '')
  const named = texts.flatMap((text) => text.match(/from-pc[^"]*/g) ?? [])
  globalThis.desktopApi?.remote
    .clearUnnamed(named)
    .catch((error) => console.warn('[chat] files of the PC are not cleared up:', error))
}

let isKept = false

/** A project and its chat are one: they are renamed, deleted and brought back together. */
export function keepChatsWithProjects(): void {
  if (isKept) return
  isKept = true
  // Only now: what is said in a new chat stays in sight when the projects are listed again.
  if (isChatMigrationDone()) pruneLooseChats()
  void takeUpInterruptedTurns()
  setTimeout(clearFromPc, CLEARS_AFTER_MS)
  addEventListener(PROJECT_RENAMED_EVENT, ({ detail: { projectId, projectPath, name } }) =>
    upsertProjectChatEntries([{ projectId, projectPath, projectName: name }]),
  )
  registerProjectCompanion({
    onListed(entries) {
      const local = entries.filter((entry) => !entry.cloudOnly)
      if (local.length > 0) migrate(local)
      const places = local.map(chatOf)
      followMovedProjects(places)
      upsertProjectChatEntries(places)
      pruneProjectChats(entries.map(({ id }) => id))
    },
    onCreated: (entry) => upsertProjectChatEntries([chatOf(entry)]),
    isWorkingIn: runRegistry.hasActiveRunIn,
    onMoved: (from, to) =>
      void import('@/ui/ai/generate').then(({ followMovedProject }) => followMovedProject(from, to)),
    onDeleted({ id, path }) {
      // What waits there must be gone before the chat is free for it.
      if (parkChat(id)) deleteChatsForProjectPath(path)
      return { stoppedRuns: runRegistry.cancelForProject({ projectPath: path, projectId: id }) }
    },
    onLeaving: packChat,
    onReturned: unpackChat,
  })
}
