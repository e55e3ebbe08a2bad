import { MenuButton, type MenuItem } from '@/ui/shell/kit'

/** Shows while the pointer or the focus is on its card, or while it is open. */
export function CardMoreMenu({ items }: { items: MenuItem[] }) {
  return (
    <MenuButton
      title="Mehr"
      size="xs"
      menuWidth={210}
      entries={items}
      className="opacity-0 group-focus-within:opacity-100 group-hover:opacity-100 aria-expanded:opacity-100"
    />
  )
}
