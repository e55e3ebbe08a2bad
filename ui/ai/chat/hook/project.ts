import { projectIdFromChatId } from '@/making/chat/storage'
import type { AIChatInputs, AIChatState } from './types'

type Shown = Pick<AIChatState, 'chatId' | 'chatList' | 'isDraft'>

/** An editor's panel can also show the chat of another project, which is changed where it lies. */
export const inputsOf = ({ chatId }: Pick<Shown, 'chatId'>, inputs: AIChatInputs): AIChatInputs =>
  !inputs.pinnedChatId || inputs.pinnedChatId === chatId ? inputs : { ...inputs, agent: null }

export function projectOf({ chatId, chatList }: Shown, { agent }: AIChatInputs) {
  const entry = chatList.find(({ id }) => id === chatId)
  return {
    projectId: projectIdFromChatId(chatId),
    projectPath: agent?.path ?? entry?.projectPath ?? null,
    projectName: entry?.projectName ?? entry?.title ?? '',
  }
}

export function activeChatMeta({ chatId, chatList, isDraft }: Shown) {
  const entry = chatList.find(({ id }) => id === chatId)
  const ownId = projectIdFromChatId(chatId)
  return {
    isProject: ownId !== null,
    isDraft,
    projectId: entry?.projectId ?? ownId,
    projectName: entry?.projectName ?? '',
    label: ownId ? entry?.projectName || entry?.title || 'Projekt' : 'Neuer Chat',
  }
}
