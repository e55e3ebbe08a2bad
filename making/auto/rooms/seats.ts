import type { FloorPosition, RoomObject, RoomPlan, ShotLayout } from '@/making/script'

const SEATS = /throne|chair|seat|bench|stool/i
const ARTICLES = new Set(['the', 'der', 'die', 'das', 'dem', 'den'])
/** Between two people who sit side by side. */
const PLACE = 0.7
/** From the edge of a table to whoever sits at it. */
const FROM_TABLE = 0.35

const wordsOf = (text: string) =>
  (text.toLowerCase().match(/[\p{L}\p{N}]{3,}/gu) ?? []).filter((word) => !ARTICLES.has(word))

/** The thing that somebody sits on, or at. */
export function seatNamed({ objects }: Pick<RoomPlan, 'objects'>, text: string): RoomObject | null {
  const wanted = new Set(wordsOf(text))
  const isSeat = ({ shape, name }: RoomObject) =>
    shape === 'throne' || shape === 'box' || shape === 'table' || SEATS.test(name)
  return (
    objects.find((object) => isSeat(object) && wordsOf(object.name).some((word) => wanted.has(word))) ?? null
  )
}

/** Where somebody sits: on a seat or behind a table, beside whoever sits there already. */
export function seatPlace(
  { shape, name, pos: [x, z], size }: RoomObject,
  others: readonly Pick<ShotLayout['at'][string], 'pos' | 'seated'>[],
): FloorPosition {
  const row = shape === 'table' && !SEATS.test(name) ? z + size[2] / 2 + FROM_TABLE : z
  const isTaken = (place: number) =>
    others.some(({ pos, seated }) => seated && Math.hypot(pos[0] - place, pos[1] - row) < PLACE / 2)
  const beside = [0, 1, -1, 2, -2].map((step) => x + step * PLACE)
  return [beside.find((place) => !isTaken(place)) ?? x, row]
}
