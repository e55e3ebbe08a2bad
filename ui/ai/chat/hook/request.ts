import type { AutoBrief } from '@/making/auto'
import type { StoredAttachment } from '@/making/chat/messages'
import type { ChatTypeId } from '@/making/chat/modes'
import type { Reading } from '@/making/chat/reading'
import type { OpenCard } from './cardInView'
import type { Listener } from './situation'
import type { AIChatInputs } from './types'

/** What was written, with all that it needs, from the moment of its sending. */
export interface Request {
  readonly chatId: string
  /** Its chat has no project yet. */
  readonly isDraft: boolean
  readonly text: string
  readonly attachments: readonly StoredAttachment[]
  readonly chatType: ChatTypeId
  readonly aiVideos: boolean
  /** Of a film that had to wait; otherwise the form's counts. */
  readonly order?: AutoBrief
  /** What was read of it while it waited. */
  readonly reading?: Reading | null
  /** Who heard it: what it answers may be gone by the time that somebody has read it. */
  readonly listener: Listener | null
  /** The card that it may answer. */
  readonly card: OpenCard | null
  /** The project that was open, and who makes new ones. */
  readonly inputs: AIChatInputs
}
