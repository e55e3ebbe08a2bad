import type { StoredAttachment } from '@/making/chat/messages'
import type { Chat } from '../chat'
import { isShown, tellFailure } from '../failure'
import { storedAttachments } from './types'

const LEFT_TOO_EARLY =
  'Die Nachricht wurde nicht gesendet: Ihre Videos waren noch nicht bereit, als du den Chat verlassen hast.'

/** The videos beside the field, once all are looked at; null when one can't be had. */
export async function readyAttachments(
  chat: Chat,
  text: string,
): Promise<readonly StoredAttachment[] | null> {
  const { state } = chat
  const { chatId } = state.get()
  const all = () => [state.get().attachments.reference, ...state.get().attachments.targets]
  await new Promise<void>((resolve) => {
    const look = () => {
      if (all().some((one) => one?.state === 'optimizing')) return
      stop()
      resolve()
    }
    const stop = state.subscribe(look)
    look()
  })
  if (!isShown(chat, chatId)) {
    tellFailure(chat, chatId, LEFT_TOO_EARLY)
    return null
  }
  const failed = all().find((one) => one?.state === 'error')
  if (!failed) return storedAttachments(state.get().attachments)
  const reason = `„${failed.fileName}“ lässt sich nicht mitschicken: ${failed.errorMessage}`
  tellFailure(chat, chatId, `${reason} Entferne das Video oder versuche es noch einmal.`, text)
  return null
}
