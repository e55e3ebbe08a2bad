import { mayFail, storeJson } from '@/common/basics'
import {
  deleteProjectChat,
  type ProjectChatSnapshot,
  projectChatId,
  releaseProjectChat,
  restoreProjectChat,
  snapshotProjectChat,
} from '@/making/chat/storage'

interface Place {
  id: string
  path: string | null
}

/** Here the chat of a deleted project waits until the project's folder has it. */
const parkedKey = (projectId: string) => `videoeditor_chat_deleted_${projectId}`
const chatFile = (projectPath: string) => `${projectPath}/metadata/chat.json`

/** Takes a chat out of sight; answers whether it could be kept for the project's return. */
export function parkChat(projectId: string): boolean {
  const chat = snapshotProjectChat(projectId)
  const fits = (copy: ProjectChatSnapshot) => storeJson(parkedKey(projectId), copy)
  // What the assistant remembers gives way to what was said; without room for that the only copy stays where it is.
  if (chat && !fits(chat) && !fits({ ...chat, settings: [] })) return false
  deleteProjectChat(projectId)
  return true
}

export async function packChat({ id, path }: Place): Promise<void> {
  const text = localStorage.getItem(parkedKey(id))
  if (text === null) return
  releaseProjectChat(JSON.parse(text))
  const write = globalThis.desktopApi?.fs.writeFile
  const packed =
    path && write ? await write(chatFile(path), new TextEncoder().encode(text)).catch(() => null) : null
  if (packed?.success || !path) localStorage.removeItem(parkedKey(id))
}

export async function unpackChat({ id, path }: Place): Promise<void> {
  const parked = localStorage.getItem(parkedKey(id))
  if (parked !== null) {
    restoreProjectChat(JSON.parse(parked))
    localStorage.removeItem(parkedKey(id))
    return
  }
  // One that is there never left; what lies in the folder is older then.
  if (!path || snapshotProjectChat(id)?.raw) return
  const file = await globalThis.desktopApi?.fs.readFile(chatFile(path))
  if (!file?.success) return
  mayFail('[chat] The chat of a project from the trash is not readable:', () => {
    const chat: ProjectChatSnapshot | null = JSON.parse(new TextDecoder().decode(file.data))
    // A copied folder has that of the original.
    if (chat?.chatId === projectChatId(id)) restoreProjectChat(chat)
  })
}
