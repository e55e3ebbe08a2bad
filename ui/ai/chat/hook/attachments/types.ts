import { pick } from '@/common/basics'
import type { StoredAttachment } from '@/making/chat/messages'
import type { SavedMark } from '@/making/chat/saved'

/** A video that goes along with the next request. */
export interface ChatAttachment extends StoredAttachment {
  /** Tells it from another one that takes its place. */
  id: number
  /** As it was chosen; missing for one from a link. */
  file: File | null
  /** Where it lies, once that is known. */
  sourcePath: string | null
  thumbnailUrl: string | null
  state: 'optimizing' | 'ready' | 'error'
  errorMessage: string | null
  saved?: SavedMark
}

let made = 0
export const newAttachment = (
  fields: Partial<ChatAttachment> & Pick<ChatAttachment, 'slot' | 'fileName'>,
): ChatAttachment => ({
  id: ++made,
  file: null,
  sourcePath: null,
  thumbnailUrl: null,
  state: 'optimizing',
  errorMessage: null,
  ...fields,
})

export type Slot = StoredAttachment['slot']
export type Attachments = readonly ChatAttachment[]

export const isReference = ({ slot }: StoredAttachment) => slot === 'reference'
export const isTarget = ({ slot }: StoredAttachment) => slot === 'target'

/** There is one reference, which comes first. */
export function withMore(first: Attachments, more: Attachments): Attachments {
  const all = [...first, ...more]
  return [...all.filter(isReference).slice(0, 1), ...all.filter(isTarget)]
}

const KEPT = ['slot', 'fileName', 'thumbnailUrl', 'sourcePath', 'sourceUrl', 'saved'] as const

/** What a message keeps of them. */
export const storedAttachments = (attachments: Attachments): StoredAttachment[] =>
  attachments.map((one) => pick(one, KEPT))

/** The same beside a field again, for a request that had to wait. */
export const attachmentsOf = (sent: readonly StoredAttachment[]): Attachments =>
  withMore(
    [],
    sent.map(({ thumbnailUrl = null, sourcePath = null, saved, ...one }) =>
      newAttachment({ ...one, thumbnailUrl, sourcePath, saved: saved as SavedMark, state: 'ready' }),
    ),
  )
