import { attempt } from '@/common/basics'
import { arePartners, type Box, boxIn, readPlan } from '@/common/plan'
import type { StickerSlot } from './query'

/** Slots have their boxes in shares of the frame. */
const boxesOf = (slots: readonly StickerSlot[]): Box[] =>
  slots.flatMap(({ box }) => {
    if (!box || ![box.x, box.y, box.w, box.h].every((side) => typeof side === 'number')) return []
    return [{ x: box.x * 100, y: box.y * 100, w: box.w * 100, h: box.h * 100 }]
  })

/** Boxes in pixels are rare, and the frame isn't known here. */
const FRAME = { width: 1080, height: 1920 }

function readBox(line: string): { name: string; box: Box } | null {
  const [read] = readPlan(line)
  if (read?.kind !== 'Auf Box begrenzen') return null
  return attempt(() => ({ name: read.names[0] ?? '', box: boxIn(read.rest, FRAME) }), null)
}

/** Footage that was to share the frame with a missing sticker gets all of it. */
export function unboxMissedStickers(
  plan: string,
  missed: readonly StickerSlot[] = [],
  found: readonly StickerSlot[] = [],
): string {
  const [gone, there] = [boxesOf(missed), boxesOf(found)]
  if (gone.length === 0) return plan
  return plan
    .split('\n')
    .map((line) => {
      const read = readBox(line)
      const isShared = (others: readonly Box[]) => others.some((other) => arePartners(read!.box, other))
      return read && isShared(gone) && !isShared(there)
        ? `Auf Box begrenzen [${read.name}]: 0%,0%,100%,100%`
        : line
    })
    .join('\n')
}
