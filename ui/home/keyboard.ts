import { useEffect, useEffectEvent } from 'react'
import { isModalOpen, isTypingTarget, listen } from '@/ui/shell/kit'

interface HomeKeys {
  clear: () => void
  create: () => void
  /** The selected projects, and all that are on screen. */
  selection: readonly string[]
  open: (id: string) => void
  remove: (ids: readonly string[]) => void
  /** Null where no projects are listed: there the key selects text. */
  selectAll: (() => void) | null
}

const isTyping = ({ target, key }: KeyboardEvent) =>
  isTypingTarget(target, key) || (target instanceof Element && target.matches('[role="radiogroup"] *'))

/** What a key does, or null when it isn't the home page's. */
export function homeKey(event: Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey'>, keys: HomeKeys) {
  const { selection } = keys
  const [first] = selection
  const isCommand = event.ctrlKey || event.metaKey
  const key = event.key.toLowerCase()
  if (isCommand && key === 'n') return keys.create
  if (isCommand && key === 'o' && first) return () => keys.open(first)
  if (isCommand && key === 'a') return keys.selectAll
  if (!isCommand && key === 'delete' && first) return () => keys.remove(selection)
  if (!isCommand && key === 'enter' && first && selection.length === 1) return () => keys.open(first)
  return null
}

export function useHomeKeys(active: boolean, keys: HomeKeys): void {
  const onKey = useEffectEvent((event: KeyboardEvent) => {
    if (event.defaultPrevented || isModalOpen()) return
    if (event.key === 'Escape') return keys.clear()
    if (isTyping(event)) return
    // Enter on a focused button is that button's.
    if (event.key === 'Enter' && event.target instanceof HTMLButtonElement) return
    const run = homeKey(event, keys)
    if (!run) return
    event.preventDefault()
    run()
  })
  useEffect(() => (active ? listen(window, { keydown: onKey }) : undefined), [active])
}
