/*
 * Passes a wish to show a chat from one view to an editor opened later, through a single storage
 * entry. A newer wish replaces the older one, and taking a matching wish removes it, so it is met
 * once at most.
 */
import { attempt, isRecord, jsonOrNull } from '@/common/basics'
import { withSlashes } from '@/common/media'

type KeyValues = Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>

const KEY = 'zq_open_chat_tab'
const VALID_MS = 86_400_000

interface OpenChatTabRequest {
  chatId?: string | null
  projectPath?: string | null
}

/**
 * "/a//" becomes "/a"; anything but a string becomes empty.
 */
const normalized = (path: unknown) => (typeof path === 'string' ? withSlashes(path).replace(/\/+$/, '') : '')

/** Asks the next editor that opens this project to show its chat. */
export function requestOpenChatTab(
  storage: KeyValues | null | undefined,
  { chatId = null, projectPath = null, at = Date.now() }: OpenChatTabRequest & { at?: number },
): boolean {
  if (!storage || !(chatId || projectPath)) return false
  return attempt(() => {
    storage.setItem(KEY, JSON.stringify({ chatId, projectPath, at }))
    return true
  }, false)
}

export function takeOpenChatTabRequest(
  storage: KeyValues | null | undefined,
  { chatId, projectPath }: OpenChatTabRequest,
  now = Date.now(),
): Required<OpenChatTabRequest> | null {
  if (!storage || !(chatId || projectPath)) return null
  try {
    const text = storage.getItem(KEY)
    if (!text) return null
    const asked = jsonOrNull(text)
    if (isRecord(asked)) {
      const isMeant =
        (chatId && asked.chatId === chatId) ||
        (projectPath && normalized(asked.projectPath) === normalized(projectPath))
      // Leaves the entry in place for the editor it is meant for.
      if (!isMeant) return null
    }
    // Removed before its age is checked, so outdated and unreadable entries go as well.
    storage.removeItem(KEY)
    if (!isRecord(asked)) return null
    // A missing time counts as 0 and is thus long outdated. An age of exactly 86,400,000 ms, one
    // day, is still valid.
    const age = now - (Number(asked.at) || 0)
    if (age < 0 || age > VALID_MS) return null
    return {
      chatId: (asked.chatId as string) || null,
      projectPath: (asked.projectPath as string) || null,
    }
  } catch {
    return null
  }
}
