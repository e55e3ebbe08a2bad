import { lastProRequestIdFrom, type ProAttachments, proAttachmentsFrom } from '@/making/chat/handoff'
import { chatHistoryNote, footageNote, runRecordNote } from '@/making/chat/notes'
import type { ChatMessage } from '../messages'
import type { ChatRunRecord } from '../records'

export type Footage = ProAttachments

/** The videos of this chat's last pro run. Those of other chats are no reason to refuse new ones here. */
export function footageOf(messages: readonly ChatMessage[]): Footage | null {
  const clips = proAttachmentsFrom(messages)
  return clips && { ...clips, parentRequestId: lastProRequestIdFrom(messages) }
}

/** What the model should know of the chat before it reads the new request. */
export function contextNoteFor(messages: readonly ChatMessage[], previous: ChatRunRecord | null) {
  // What no run has written only says where a request is carried out.
  const told = messages.filter(({ role, runId }) => role !== 'model' || runId)
  // The request itself stands there already.
  const earlier = told.at(-1)?.role === 'user' ? told.slice(0, -1) : told
  const past = !previous
    ? chatHistoryNote(earlier)
    : previous.mode === 'standard'
      ? previous.summary?.contextNote
      : runRecordNote(previous)
  // What was talked about before a film or cut stands in no conversation any more.
  const isOther = previous && previous.mode !== 'standard'
  const talk = isOther && chatHistoryNote(earlier.filter(({ role }) => role === 'user' || role === 'model'))
  const footage = footageNote(footageOf(messages))
  // An earlier request's note holds it already.
  const isKnown = footage !== null && past?.includes(footage)
  return [past, talk, !isKnown && footage].filter(Boolean).join('\n\n') || null
}
