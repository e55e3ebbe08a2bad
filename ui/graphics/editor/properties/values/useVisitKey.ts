import { useRef } from 'react'
import { editKey } from './editKey'

/** All that the arrows do while one stays in a field is one step of the history. */
export function useVisitKey(kind: string): () => string {
  const visit = useRef<{ field: Element; key: string } | null>(null)
  return () => {
    const field = document.activeElement
    if (!(field instanceof HTMLInputElement)) return editKey(kind)
    if (visit.current?.field !== field) visit.current = { field, key: editKey(kind) }
    return visit.current.key
  }
}
