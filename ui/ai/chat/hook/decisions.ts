import { inWords } from '@/common/reasons'
import type { BlockedDecision, ChatMessage, MessageOf } from '@/making/chat/messages'
import { newMessageId } from '@/making/chat/pieces'
import type { SendOptions } from '../queue'
import type { Chat } from './chat'

const NEEDS_DESKTOP = 'Der lokale Server kann nur aus der Desktop-App gestartet werden.'
const NOT_UP = 'Der lokale Server ist nicht hochgekommen.'

type Send = (text: string, fromQueue?: boolean, options?: SendOptions) => Promise<void>
type Decision = MessageOf<'auto_blocked'>['decision']

export function closeGate(chat: Chat, messageId: string, approved: boolean): void {
  const decision = approved ? 'approved' : 'declined'
  chat.changeMessages((messages) =>
    messages.map((message) =>
      message.id === messageId && message.role === 'auto_gate' && !message.decision
        ? { ...message, decision }
        : message,
    ),
  )
}

/** The user's word on a film that its engine could not make. */
export async function decideBlocked(
  chat: Chat,
  sendPrompt: Send,
  messageId: string,
  action: BlockedDecision,
): Promise<void> {
  const { chatId, messages, startingLocalServer } = chat.state.get()
  const card = messages.find(({ id }) => id === messageId)
  if (card?.role !== 'auto_blocked' || card.decision || startingLocalServer) return
  const decide = (decision: Decision) =>
    chat.changeChat(chatId, (now) =>
      now.map(
        (message): ChatMessage =>
          message.id === messageId ? ({ ...message, decision } as ChatMessage) : message,
      ),
    )
  const fail = (message: string) => {
    decide('failed')
    chat.say(chatId, {
      id: newMessageId(),
      role: 'pro_error',
      step: 'autovideo',
      message,
      createdAt: Date.now(),
    })
  }
  const again = () => sendPrompt(card.prompt ?? '', false, { mode: 'auto', shown: true })

  if (action === 'dismiss') return decide('dismissed')
  if (action === 'switch') {
    if (!card.alternative) return
    const { changeAutoBrief } = await import('@/making/auto')
    changeAutoBrief({ engineId: card.alternative.id })
    decide('switched')
    return again()
  }
  const comfy = globalThis.desktopApi?.comfy
  if (!comfy) return fail(NEEDS_DESKTOP)
  chat.patch({ startingLocalServer: true })
  try {
    const status = await comfy[action]()
    if (!status.running) return fail(status.error || NOT_UP)
    const { refreshLocalAvailability } = await import('@/making/generation')
    await refreshLocalAvailability({ force: true })
    decide(action === 'start' ? 'started' : 'restarted')
  } catch (error) {
    return fail(inWords(error))
  } finally {
    chat.patch({ startingLocalServer: false })
  }
  await again()
}
