import { cx, MenuButton, type MenuEntry } from '@/ui/shell/kit'
import type { CardAction } from './actions'

export const menuEntries = (actions: readonly CardAction[]): MenuEntry[] =>
  actions.map(({ icon, label, danger, onClick }) => ({ icon, label, danger, onSelect: onClick }))

/** Shows while the pointer or the focus is on its card, or while it is open. */
export function CardMoreMenu({ items }: { items: readonly CardAction[] }) {
  return (
    <MenuButton
      title="Mehr"
      size="xs"
      menuWidth={210}
      entries={menuEntries(items)}
      className={cx(
        'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100',
      )}
    />
  )
}
