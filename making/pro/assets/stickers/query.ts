import { oneLine } from '@/making/research'
import type { WantedSticker } from '../../plan/ready'
import { queryKey } from '../inserts/reuse'

export const stickerQuery = ({ named, person, query }: WantedSticker): string =>
  oneLine(named) || oneLine(person) || oneLine(query)

/** A sticker is never the same as an insert, which has its background. */
export const stickerKey = (slot: WantedSticker): string =>
  `${queryKey({ query: stickerQuery(slot) })}|${slot.framed ? 'framed' : 'sticker'}`

export function stickerAspect({ box, frame_aspect }: WantedSticker): number {
  return box && box.h > 0 ? (box.w / box.h) * (frame_aspect || 9 / 16) : 1
}
