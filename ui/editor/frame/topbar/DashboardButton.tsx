/*
 * Draws a home button with a fixed label; what a click leads to is left to the caller's onClick.
 */
import { Icon, PlainButton } from '@/ui/shell/kit'

export const DashboardButton = ({ onClick }: { onClick: () => void }) => (
  <PlainButton
    title="Zurück zum Dashboard"
    onClick={onClick}
    className="flex h-8 shrink-0 items-center gap-1.5 rounded-full px-3 text-muted text-xs hover:bg-text/8 hover:text-text"
  >
    <Icon name="home" size={16} />
    Dashboard
  </PlainButton>
)
