import type { StoredAttachment } from '@/making/chat/messages'
import type { SavedMark } from '@/making/chat/saved'

/** A video that goes along with the next request. */
export interface ChatAttachment {
  /** Tells it from another one that takes its place. */
  id: number
  fileName: string
  /** As it was chosen; missing for one from a link. */
  file: File | null
  /** Where it lies, once that is known. */
  path: string | null
  thumbnailUrl: string | null
  state: 'optimizing' | 'ready' | 'error'
  errorMessage: string | null
  sourceUrl?: string | null
  saved?: SavedMark
}

let made = 0
export const newAttachment = (
  fields: Partial<ChatAttachment> & Pick<ChatAttachment, 'fileName'>,
): ChatAttachment => ({
  id: ++made,
  file: null,
  path: null,
  thumbnailUrl: null,
  state: 'optimizing',
  errorMessage: null,
  ...fields,
})

export type Slot = StoredAttachment['slot']

export interface Attachments {
  readonly reference: ChatAttachment | null
  readonly targets: readonly ChatAttachment[]
}

export const NO_ATTACHMENTS: Attachments = { reference: null, targets: [] }

export const hasVideos = ({ reference, targets }: Attachments) => reference !== null || targets.length > 0

const stored =
  (slot: Slot) =>
  ({ fileName, thumbnailUrl, path, sourceUrl, saved }: ChatAttachment): StoredAttachment => ({
    slot,
    fileName,
    thumbnailUrl,
    sourcePath: path,
    ...(sourceUrl && { sourceUrl }),
    ...(saved && { saved }),
  })

/** What a message keeps of them. */
export const storedAttachments = ({ reference, targets }: Attachments): StoredAttachment[] => [
  ...(reference ? [stored('reference')(reference)] : []),
  ...targets.map(stored('target')),
]

/** The same beside a field again, for a request that had to wait. */
export function attachmentsOf(sent: readonly StoredAttachment[]): Attachments {
  const of = (wanted: Slot) =>
    sent.flatMap(({ slot, fileName, thumbnailUrl = null, sourcePath: path = null, sourceUrl, saved }) =>
      slot === wanted
        ? newAttachment({
            fileName,
            thumbnailUrl,
            path,
            sourceUrl,
            saved: saved as SavedMark,
            state: 'ready',
          })
        : [],
    )
  return { reference: of('reference')[0] ?? null, targets: of('target') }
}
