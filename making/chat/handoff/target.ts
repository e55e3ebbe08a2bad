import type { MessageOf } from '@/making/chat/messages'
import type { ChatModeId } from '../modes'
import type { ChatListEntry } from '../storage'

type RunTarget = { kind: 'existing'; chatId: string; projectPath: string } | { kind: 'new' }

interface TargetFacts {
  chatId?: string | null
  draft?: boolean
  projectId?: string | null
  chatList?: readonly Pick<ChatListEntry, 'id' | 'projectPath'>[]
  projects?: readonly { id?: string | null; path?: string | null; projectPath?: string | null }[]
}

export function runTargetFor(facts: TargetFacts): RunTarget {
  const { chatId, draft, projectId, chatList = [], projects = [] } = facts
  if (draft || !chatId || !projectId) return { kind: 'new' }
  const project = projects.find(({ id }) => id === projectId)
  const projectPath =
    project?.path || project?.projectPath || chatList.find(({ id }) => id === chatId)?.projectPath
  return projectPath ? { kind: 'existing', chatId, projectPath } : { kind: 'new' }
}

interface HandoffFacts {
  mode: ChatModeId
  nextId: () => string
  now?: number
}

/** What the chat says that took over a request. */
export const handoffMessages = ({ mode, nextId, now = Date.now() }: HandoffFacts): MessageOf<'model'>[] => [
  {
    id: nextId(),
    role: 'model',
    createdAt: now,
    text:
      mode === 'auto'
        ? 'Der Auto-Lauf läuft hier im Chat — du musst dafür nichts öffnen.'
        : 'Ich setze das hier im Chat um — du musst dafür nichts öffnen.',
  },
]
