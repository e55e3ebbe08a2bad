/*
 * Offers a button that sets all shortcuts back, but only while at least one differs from its
 * default; the parent hears of it after the store has been reset.
 */
import { defaultShortcut, editorSettings, sameShortcut } from '@/ui/settings'
import { SmallButton } from '@/ui/shell/kit'

/** There only while the user has keys of their own. */
export function ResetShortcuts({ onReset }: { onReset: () => void }) {
  const all = Object.entries(editorSettings.getAllShortcuts())
  if (all.every(([id, shortcut]) => sameShortcut(shortcut, defaultShortcut(id)))) return null
  const reset = () => {
    editorSettings.resetShortcuts()
    onReset()
  }
  return (
    <SmallButton variant="ghost" onClick={reset}>
      Alle zurücksetzen
    </SmallButton>
  )
}
