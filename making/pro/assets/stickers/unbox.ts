import type { StickerSlot } from './query'

type Box = NonNullable<StickerSlot['box']>

/** Of a frame; boxes are written rounded. */
const EQUAL = 0.006

const isSame = (a: number, b: number) => Math.abs(a - b) <= EQUAL

/** Whether two boxes fill the frame together, one above or beside the other. */
function arePartners(a: Box, b: Box): boolean {
  const both = (test: (box: Box) => boolean) => test(a) && test(b)
  const stacked = both(({ x, w }) => isSame(x, 0) && isSame(w, 1)) && isSame(a.h + b.h, 1)
  const abreast = both(({ y, h }) => isSame(y, 0) && isSame(h, 1)) && isSame(a.w + b.w, 1)
  return (
    (stacked && (isSame(a.y, b.y + b.h) || isSame(b.y, a.y + a.h))) ||
    (abreast && (isSame(a.x, b.x + b.w) || isSame(b.x, a.x + a.w)))
  )
}

const boxesOf = (slots: readonly StickerSlot[]): Box[] =>
  slots.flatMap(({ box }) =>
    box && [box.x, box.y, box.w, box.h].every((side) => typeof side === 'number') ? [box] : [],
  )

const NUMBER = String.raw`(-?\d+(?:\.\d+)?)\s*%`
const BOX_LINE = new RegExp(
  String.raw`^(\s*-\s*Auf Box begrenzen\s*\[[^\]]*\]\s*:\s*)${Array(4).fill(NUMBER).join(String.raw`\s*,\s*`)}`,
  'gm',
)

/** Footage that was to share the frame with a missing sticker gets all of it. */
export function unboxMissedStickers(
  plan: string,
  missed: readonly StickerSlot[] = [],
  found: readonly StickerSlot[] = [],
): string {
  const [gone, there] = [boxesOf(missed), boxesOf(found)]
  if (gone.length === 0) return plan
  return plan.replace(BOX_LINE, (line, head: string, ...sides: string[]) => {
    const [x, y, w, h] = sides.slice(0, 4).map((side) => Number(side) / 100) as [
      number,
      number,
      number,
      number,
    ]
    const isShared = (others: readonly Box[]) => others.some((other) => arePartners({ x, y, w, h }, other))
    return isShared(gone) && !isShared(there) ? `${head}0%,0%,100%,100%` : line
  })
}
