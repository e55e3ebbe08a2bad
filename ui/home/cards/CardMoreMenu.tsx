import { cx, MenuButton } from '@/ui/shell/kit'
import type { CardAction } from './actions'

/** Shows while the pointer or the focus is on its card, or while it is open. */
export function CardMoreMenu({ items }: { items: readonly CardAction[] }) {
  return (
    <MenuButton
      title="Mehr"
      size="xs"
      menuWidth={210}
      entries={items.map(({ icon, label, danger, onClick }) => ({ icon, label, danger, onSelect: onClick }))}
      className={cx(
        'opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100',
      )}
    />
  )
}
