import { counted } from '@/common/basics'
import { parseTimecode } from '@/common/time'
import type { ReviewAnswer, ReviewFlag, ReviewItem } from '@/making/chat/messages'

/** What the user wants to be different; it lives with the card until it is sent. */
export interface Mark {
  note: string
  /** As it was typed. */
  time: string
}
export type Marks = Readonly<Record<string, Mark>>

/** Seconds, also typed as 0:12 or 3 s; null for what is no time. */
export function parseMarkTime(text?: string | null): number | null {
  const seconds = parseTimecode((text ?? '').replace(/ *s(ek\.?)? *$/i, ''), 1)
  return seconds !== null && seconds >= 0 ? seconds : null
}

export const flagsFromMarks = (marks: Marks, items: readonly ReviewItem[]): ReviewFlag[] =>
  items.flatMap(({ id, allowTime }) => {
    const note = marks[id]?.note.trim()
    if (!note) return []
    const atS = allowTime ? parseMarkTime(marks[id]!.time) : null
    return [{ itemId: id, note, ...(atS !== null && { atS }) }]
  })

/** Marks that don't say yet what should change. */
export const blankMarkIds = (marks: Marks, items: readonly ReviewItem[]): string[] =>
  items.flatMap(({ id }) => (marks[id] && !marks[id].note.trim() ? [id] : []))

const gone = (deleted: readonly string[]) => (deleted.length > 0 ? { deleted: [...deleted] } : {})

export const approveAnswer = (deleted: readonly string[]): ReviewAnswer => ({
  approved: true,
  flags: [],
  ...gone(deleted),
})

/** Null while nothing is marked, or a mark says nothing. */
export function redoAnswer(
  marks: Marks,
  items: readonly ReviewItem[],
  deleted: readonly string[],
): ReviewAnswer | null {
  const kept = items.filter(({ id }) => !deleted.includes(id))
  const flags = flagsFromMarks(marks, kept)
  if (flags.length === 0 || blankMarkIds(marks, kept).length > 0) return null
  return { approved: false, flags, ...gone(deleted) }
}

/** One line that stands in place of the buttons. */
export function reviewAnswerSummary(
  { approved, flags, deleted = [] }: ReviewAnswer,
  items: readonly ReviewItem[],
): string {
  const nameOf = (id: string) => items.find((item) => item.id === id)?.title || id
  const without = deleted.length > 0 ? ` · gelöscht: ${deleted.map(nameOf).join(', ')}` : ''
  if (approved && flags.length === 0) return `Freigegeben${without}`
  const told = flags.map(
    ({ itemId, note, atS }) => `${nameOf(itemId)}${atS === undefined ? '' : ` (${atS} s)`}: ${note}`,
  )
  const count = counted(flags.length, 'Markierung', 'Markierungen')
  return `${count} gesendet: ${told.join(' · ')}${without}`
}
