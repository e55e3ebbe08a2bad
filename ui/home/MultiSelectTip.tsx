import { useState } from 'react'
import { Icon, SmallButton } from '@/ui/shell/kit'

const DISMISSED = 'dravik_tooltip_dismissed'

export function MultiSelectTip() {
  const [shown, setShown] = useState(() => localStorage.getItem(DISMISSED) !== 'true')
  if (!shown) return null
  return (
    <p className="flex items-center gap-2 self-center rounded-full bg-text/5 py-1 pr-1 pl-4 text-xs text-muted">
      <Icon name="lightbulb" size={16} />
      Wähle mehrere Projekte aus, um sie effizienter zu verwalten.
      <SmallButton
        variant="ghost"
        onClick={() => {
          localStorage.setItem(DISMISSED, 'true')
          setShown(false)
        }}
      >
        Verstanden
      </SmallButton>
    </p>
  )
}
