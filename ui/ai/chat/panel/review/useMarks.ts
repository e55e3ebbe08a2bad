/*
 * Joins two drafts, both keyed by the message's id, into the `Marking` that the review's views
 * read. Once the message has an answer, its deletions replace the drafted ones and the marks come
 * out empty.
 */
import type { MessageOf } from '@/making/chat/messages'
import { useDraft } from '../useDraft'
import type { Marks } from './answers'
import type { Marking } from './marking'

const EMPTY = { note: '', time: '' }

/** What the user marks and deletes until the answer is sent. */
export function useMarks({ id, answer }: MessageOf<'auto_review'>, readOnly: boolean): Marking {
  const [marks, setMarks] = useDraft<Marks>(`${id} marks`, {})
  const [deleted, setDeleted] = useDraft<readonly string[]>(`${id} deleted`, [])
  return {
    marks: answer ? {} : marks,
    deleted: answer ? (answer.deleted ?? []) : deleted,
    readOnly,
    // Unmarking drops the whole entry, so marking again starts with a blank note and time.
    onToggle: (id) => setMarks(({ [id]: mark, ...others }) => (mark ? others : { ...others, [id]: EMPTY })),
    onMark: (id, change) => setMarks((all) => ({ ...all, [id]: { ...EMPTY, ...all[id], ...change } })),
    onDelete: (id) =>
      setDeleted((all) => (all.includes(id) ? all.filter((other) => other !== id) : [...all, id])),
  }
}
