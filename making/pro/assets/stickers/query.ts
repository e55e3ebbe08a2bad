import { oneLine } from '@/making/research'
import { queryKey } from '../inserts/reuse'
import type { Slot } from '../types'

/** A picture that lies cut out over the film. */
export type StickerSlot = Slot & {
  box?: { x: number; y: number; w: number; h: number }
  /** Of the film; upright when left out. */
  frame_aspect?: number
  /** Keeps its background. */
  framed?: boolean
}

export const stickerQuery = ({ named, person, query }: StickerSlot): string =>
  oneLine(named) || oneLine(person) || oneLine(query)

/** A sticker is never the same as an insert, which has its background. */
export const stickerKey = (slot: StickerSlot): string =>
  `${queryKey({ query: stickerQuery(slot) })}|${slot.framed ? 'framed' : 'sticker'}`

export function stickerAspect({ box, frame_aspect }: StickerSlot): number {
  return box && box.h > 0 ? (box.w / box.h) * (frame_aspect || 9 / 16) : 1
}
