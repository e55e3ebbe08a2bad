/*
 * A one-time hint that several projects can be chosen at once; its dismissal goes through a stored
 * choice.
 */
import { Icon, SmallButton, useStoredChoice } from '@/ui/shell/kit'

const DISMISSED = 'dravik_tooltip_dismissed'

export function MultiSelectTip() {
  // The choices are strings, so the test below compares with 'true'; the string 'false' would
  // count as true.
  const [{ value: isDismissed }, dismiss] = useStoredChoice(DISMISSED, [
    { value: 'false' },
    { value: 'true' },
  ])
  if (isDismissed === 'true') return null
  return (
    <p className="flex items-center gap-2 self-center rounded-full bg-text/5 py-1 pr-1 pl-4 text-xs text-muted">
      <Icon name="lightbulb" size={16} />
      Wähle mehrere Projekte aus, um sie effizienter zu verwalten.
      <SmallButton variant="ghost" onClick={() => dismiss('true')}>
        Verstanden
      </SmallButton>
    </p>
  )
}
