import { useState } from 'react'
import { attempt } from '@/common/basics'

/** A choice that lasts beyond the window; one that can't be stored lasts as long as the panel. */
export function useStoredChoice<Option extends { value: string }>(key: string, options: readonly Option[]) {
  const [chosen, setChosen] = useState(() => attempt(() => localStorage.getItem(key)))
  const choose = (next: string) => {
    setChosen(next)
    // The choice still counts for now.
    attempt(() => localStorage.setItem(key, next))
  }
  return [options.find(({ value }) => value === chosen) ?? options[0]!, choose] as const
}
