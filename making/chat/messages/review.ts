import { isRecord, listIn, recordsIn } from '@/common/basics'
import type { ReviewAnswer, ReviewCard, ReviewFlag, ReviewItem, ReviewMedium } from './types'

const isLasting = (medium: unknown): medium is ReviewMedium =>
  isRecord(medium) && typeof medium.url === 'string' && medium.url !== '' && !medium.url.startsWith('blob:')

const normalizeItem = ({ id, images, audio, video, ...kept }: Record<string, unknown>): ReviewItem => ({
  ...kept,
  id: String(id ?? ''),
  ...(Array.isArray(images) && { images: images.filter(isLasting) }),
  ...(isLasting(audio) && { audio }),
  ...(isLasting(video) && { video }),
})

/** A card as chats keep it: only media that are still there after a start. */
export const normalizeReviewCard = (card: Record<string, unknown>): ReviewCard => ({
  ...card,
  round: Number.isFinite(card.round) ? (card.round as number) : 1,
  items: recordsIn(card.items).map(normalizeItem),
})

const normalizeFlag = ({ itemId, note, atS }: Record<string, unknown>): ReviewFlag => ({
  itemId: String(itemId),
  note: typeof note === 'string' ? note : '',
  ...(Number.isFinite(atS) && { atS: atS as number }),
})

const isId = (id: unknown) => id !== undefined && id !== null && id !== ''

export function normalizeReviewAnswer(answer: { [Field in keyof ReviewAnswer]?: unknown }): ReviewAnswer {
  const { approved, flags, deleted } = answer
  const gone = Array.isArray(deleted) ? deleted.filter(isId).map(String) : []
  return {
    approved: approved === true,
    flags: listIn(flags)
      .filter(isRecord)
      .filter(({ itemId }) => isId(itemId))
      .map(normalizeFlag),
    ...(gone.length > 0 && { deleted: gone }),
  }
}
