import { isRecord } from '@/common/basics'
import type { ReviewAnswer, ReviewCard, ReviewFlag, ReviewItem, ReviewMedium } from './types'

const isLasting = (medium: unknown): medium is ReviewMedium =>
  isRecord(medium) && typeof medium.url === 'string' && medium.url !== '' && !medium.url.startsWith('blob:')

function normalizeItem(item: Record<string, unknown>): ReviewItem {
  const { images, audio, video, ...kept } = item
  return {
    ...kept,
    ...(Array.isArray(images) && { images: images.filter(isLasting) }),
    ...(isLasting(audio) && { audio }),
    ...(isLasting(video) && { video }),
  }
}

/** A card as chats keep it: only media that are still there after a start. */
export const normalizeReviewCard = (card: Record<string, unknown>): ReviewCard => ({
  ...card,
  round: Number.isFinite(card.round) ? (card.round as number) : 1,
  items: (Array.isArray(card.items) ? card.items : []).filter(isRecord).map(normalizeItem),
})

const normalizeFlag = ({ itemId, note, atS }: Record<string, unknown>): ReviewFlag => ({
  itemId: String(itemId),
  note: typeof note === 'string' ? note : '',
  ...(Number.isFinite(atS) && { atS: atS as number }),
})

export const normalizeReviewAnswer = (answer: { approved?: unknown; flags?: unknown }): ReviewAnswer => ({
  approved: answer.approved === true,
  flags: (Array.isArray(answer.flags) ? answer.flags : [])
    .filter(isRecord)
    .filter(({ itemId }) => itemId !== undefined && itemId !== null && itemId !== '')
    .map(normalizeFlag),
})
