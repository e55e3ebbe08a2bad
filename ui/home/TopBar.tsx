/*
 * The bar at the top of the home page, with the menu switch, the search, an optional status and
 * the button for a new project. It keeps no state: the values come from its owner, and each input
 * is reported back through a callback.
 */
import type { ReactNode } from 'react'
import { Button, Icon, IconButton, SearchField } from '@/ui/shell/kit'

interface TopBarProps {
  /**
   * Picks the icon and the title of the menu switch, which name what a click will do and not the
   * present state.
   */
  mini: boolean
  onToggleMini: () => void
  search: string
  onSearch: (text: string) => void
  /**
   * Changes only the words on the button; onCreate is called without arguments either way, so the
   * owner must know which kind to make.
   */
  createsGraphic: boolean
  onCreate: () => void
  /** Between the search and the button for a new project. */
  status?: ReactNode
}

export function TopBar(props: TopBarProps) {
  const { mini, onToggleMini, search, onSearch, createsGraphic, onCreate, status } = props
  return (
    <header className="flex h-16 shrink-0 items-center gap-3 px-5">
      <IconButton
        icon={mini ? 'menu' : 'menu_open'}
        size="md"
        iconSize={20}
        title={mini ? 'Menü ausklappen' : 'Menü einklappen'}
        onClick={onToggleMini}
      />
      <span className="text-[20px] font-black tracking-tighter text-accent italic">Z&amp;Q</span>
      <span className="hidden text-xs font-medium whitespace-nowrap text-muted xl:inline">
        Zerquill &amp; Works Studio
      </span>
      <div className="mx-auto w-full max-w-105">
        <SearchField
          wrapper={false}
          value={search}
          onChange={onSearch}
          placeholder="Projekte suchen…"
          label="Projekte durchsuchen"
        />
      </div>
      {status}
      <Button
        size="md"
        title={createsGraphic ? 'Neue Grafik anlegen' : 'Leeres Projekt anlegen'}
        onClick={onCreate}
      >
        <Icon name="add" />
        {createsGraphic ? 'Neue Grafik' : 'Leeres Projekt'}
      </Button>
    </header>
  )
}
