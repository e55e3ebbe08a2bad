import { useState } from 'react'
import { SmallButton } from '@/ui/shell/kit'
import { categoryNamedIn } from './categories'
import { SettingsDialog } from './SettingsDialog'

interface SettingsLinkProps {
  message: string
  /** Hears when the settings open and close. */
  onOpen?: (isOpen: boolean) => void
}

/** The way to the settings that a message names, such as „KI“; nothing for all other messages. */
export function SettingsLink({ message, onOpen }: SettingsLinkProps) {
  const [isOpen, show] = useState(false)
  const setOpen = (next: boolean) => {
    show(next)
    onOpen?.(next)
  }
  const category = categoryNamedIn(message)
  if (!category) return null
  return (
    <>
      <SmallButton className="self-start" onClick={() => setOpen(true)}>
        Einstellungen öffnen
      </SmallButton>
      {isOpen && <SettingsDialog withoutAccount startsAt={category} onClose={() => setOpen(false)} />}
    </>
  )
}
