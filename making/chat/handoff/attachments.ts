import { isRecord, mayFail } from '@/common/basics'
import type { ChatMessage, StoredAttachment } from '@/making/chat/messages'
import { hasReference, isStyleSlot } from '@/making/chat/saved'
import type { ChatListEntry } from '../storage'

/** A video of an earlier pro run, to be used again. */
type ProClip = Omit<StoredAttachment, 'slot'>

export interface ProAttachments {
  reference: ProClip
  targets: ProClip[]
  /** The run whose analysis of these videos is finished. */
  parentRequestId?: string | null
  /** They were found in another chat. */
  fromChat?: { id: string; title: string }
}

const clipOf = ({
  fileName,
  sourcePath,
  thumbnailUrl,
  sourceUrl,
  saved,
  slot,
}: StoredAttachment): ProClip => ({
  fileName: fileName || '',
  sourcePath: sourcePath || null,
  ...(thumbnailUrl && { thumbnailUrl }),
  ...(sourceUrl && { sourceUrl }),
  ...(slot === 'reference' && isStyleSlot({ saved }) && { saved }),
})

/** Whether a run can start from them: each video lies somewhere, and a saved style needs none. */
const areComplete = (clips: unknown): clips is ProAttachments =>
  isRecord(clips) &&
  isRecord(clips.reference) &&
  hasReference(clips.reference) &&
  Array.isArray(clips.targets) &&
  clips.targets.length > 0 &&
  clips.targets.every((target) => Boolean(target?.sourcePath))

const videosOf = (message: ChatMessage) => {
  const attachments = (message?.role === 'user' && message.attachments) || []
  return {
    reference: attachments.find(({ slot }) => slot === 'reference'),
    targets: attachments.filter(({ slot }) => slot === 'target'),
  }
}

/** The videos of the last request with an example and something to cut; else what was last sent to be cut. */
export function proAttachmentsFrom(messages: readonly ChatMessage[]): ProAttachments | null {
  const requests = messages.map(videosOf).filter(({ targets }) => targets.length > 0)
  const request = requests.findLast(({ reference }) => reference) ?? requests.at(-1)
  if (!request) return null
  const { reference, targets } = request
  // Without an example the first video is its own.
  const clips = { reference: clipOf(reference ?? targets[0]!), targets: targets.map(clipOf) }
  return areComplete(clips) ? clips : null
}

/** Likewise, from the newest other chat that has some. */
export function proAttachmentsFromChats(
  chats: readonly ChatListEntry[],
  messagesOf: (chatId: string) => readonly ChatMessage[],
  { skip }: { skip?: string | null } = {},
): ProAttachments | null {
  for (const { id, projectName, title } of chats) {
    if (!id || id === skip) continue
    const found = mayFail(`[chatHandoff] Chat ${id} is not readable:`, () =>
      proAttachmentsFrom(messagesOf(id)),
    )
    if (found) return { ...found, fromChat: { id, title: projectName || title || id } }
  }
  return null
}

export const lastProRequestIdFrom = (messages: readonly ChatMessage[]): string | null =>
  messages
    .map((message) => ('proRequestId' in message ? message.proRequestId : null))
    .findLast((id) => typeof id === 'string' && id !== '') ?? null
