import { useState } from 'react'
import type { ReviewAnswer } from '@/making/chat/messages'
import type { Marks } from './answers'
import type { Marking } from './marking'

const EMPTY = { note: '', time: '' }

/** What the user marks and deletes until the answer is sent. */
export function useMarks(answer: ReviewAnswer | null, readOnly: boolean): Marking {
  const [marks, setMarks] = useState<Marks>({})
  const [deleted, setDeleted] = useState<readonly string[]>([])
  return {
    marks: answer ? {} : marks,
    deleted: answer ? (answer.deleted ?? []) : deleted,
    readOnly,
    onToggle: (id) => setMarks(({ [id]: mark, ...others }) => (mark ? others : { ...others, [id]: EMPTY })),
    onMark: (id, change) => setMarks((all) => ({ ...all, [id]: { ...EMPTY, ...all[id], ...change } })),
    onDelete: (id) =>
      setDeleted((all) => (all.includes(id) ? all.filter((other) => other !== id) : [...all, id])),
  }
}
