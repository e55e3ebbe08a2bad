import { requestOpenChatTab } from '@/making/chat/handoff'
import { moveChatRun, patchChatRun } from '@/making/chat/records'
import {
  isProjectChatId,
  projectChatId,
  upsertChatListEntry,
  upsertProjectChatEntry,
} from '@/making/chat/storage'
import type { ProjectPlace } from '@/making/pro/plan'
import type { RunWork } from './work'

/** Has the run of a new project speak in that project's chat. */
export function settleInProject(work: RunWork, { projectPath, projectId, projectName }: ProjectPlace): void {
  const own = projectChatId(projectId)
  if (!own || !projectId) return
  const { chat, turn } = work
  const name = projectName ?? ''
  upsertProjectChatEntry({ projectId, projectPath, projectName: name })
  requestOpenChatTab(globalThis.sessionStorage, { chatId: own, projectPath })
  if (!turn.pinned && !isProjectChatId(work.chatId)) {
    chat.io.rebindChat(own)
    moveChatRun(work.chatId, own)
    work.chatId = own
    upsertChatListEntry(own, { preview: turn.promptLabel, provider: 'gateway', model: turn.modelId })
  } else if (own !== work.chatId) chat.io.mirrorTo(own)
  patchChatRun(work.chatId, { detachedProject: { path: projectPath, id: projectId, name } })
}
