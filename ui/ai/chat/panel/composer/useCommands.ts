import { type KeyboardEvent, useState } from 'react'
import { SLASH_COMMANDS } from '@/making/chat/modes'

export type CommandEntry = (typeof SLASH_COMMANDS)[number]

/** The commands that a text begins to name; none once it says more. */
export function matchingCommands(text: string): readonly CommandEntry[] {
  const typed = text.trimStart().toLowerCase()
  return /^\/\S*$/.test(typed) ? SLASH_COMMANDS.filter(({ usage }) => usage.startsWith(typed)) : []
}

/** The list of commands over the field, and the keys that belong to it. */
export function useCommands(text: string, onChoose: (usage: string) => void) {
  // Every other text begins at the top.
  const [moved, setMoved] = useState({ text, to: 0 })
  const active = moved.text === text ? moved.to : 0
  const found = matchingCommands(text)
  const chosen = found[active] ?? found[0]

  /** Answers whether the key was meant for the list. */
  function onKey(event: KeyboardEvent): boolean {
    if (!chosen || event.shiftKey || event.nativeEvent.isComposing) return false
    const move = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (move) setMoved({ text, to: (active + move + found.length) % found.length })
    else if (event.key === 'Tab' || event.key === 'Enter') onChoose(chosen.usage)
    else return false
    event.preventDefault()
    return true
  }
  return { found, chosen, onKey }
}
