import type { ChatMessage, MessageOf } from '../messages'

export type TurnChangesCard = MessageOf<'turn_changes'>

type NewCard = Pick<TurnChangesCard, 'id' | 'lines' | 'snapshot'> &
  Partial<Pick<TurnChangesCard, 'after' | 'prompt' | 'createdAt'>>

export const turnChangesCard = ({
  after = null,
  prompt = '',
  createdAt = Date.now(),
  ...card
}: NewCard): TurnChangesCard => ({ ...card, role: 'turn_changes', after, prompt, undone: false, createdAt })

export const turnCardsOf = (messages: readonly ChatMessage[]): TurnChangesCard[] =>
  messages.filter((message): message is TurnChangesCard =>
    Boolean(message?.role === 'turn_changes' && message.snapshot),
  )

/** The card that was asked for, or the last one that can still be undone. */
export function pickUndoCard(messages: readonly ChatMessage[], cardId?: string | null) {
  const open = turnCardsOf(messages).filter(({ undone }) => !undone)
  return (cardId ? open.find(({ id }) => id === cardId) : open.at(-1)) ?? null
}

/** The cards of turns as they are among others, with all that was said since. */
export const withCardsOf = (messages: readonly ChatMessage[], others: readonly ChatMessage[]) =>
  messages.map((message) => turnCardsOf(others).find(({ id }) => id === message.id) ?? message)

/** After an undo that took later turns along, all of them count as undone. */
export function markUndone(
  messages: readonly ChatMessage[],
  cardId: string,
  { alone = false, now = Date.now() } = {},
): readonly ChatMessage[] {
  const at = messages.findIndex(({ id }) => id === cardId)
  const card = messages[at]
  if (card?.role !== 'turn_changes') return messages
  return messages.map((message, index) => {
    if (message.role !== 'turn_changes') return message
    if (index === at && alone) return { ...message, undone: true, undoneAlone: true, undoneAt: now }
    if (alone) return message
    if (index >= at) return { ...message, undone: true }
    // The state that came back still holds what was taken out of it later.
    const isBack = message.undoneAlone && (message.undoneAt ?? 0) >= (card.createdAt ?? 0)
    return isBack ? { ...message, undone: false, undoneAlone: false } : message
  })
}
