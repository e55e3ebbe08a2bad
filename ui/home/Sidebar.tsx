/*
 * Draws the navigation between the home sections, with the account and the settings below. The
 * owner holds the active section and the mini state; only the open settings dialog is state of
 * this file. One highlight lies behind the rows and slides to the active one, which works because
 * its position is computed from the same fixed heights and gap that the rows use.
 */
import { useState } from 'react'
import { SettingsDialog } from '@/ui/settings/dialog'
import { useAuth } from '@/ui/shell/account'
import { cx, Icon, IconButton, PlainButton } from '@/ui/shell/kit'
import { HOME_SECTIONS } from './sections'

/**
 * Pixels between two rows; the layout and the highlight's offset both read it, so it must not be
 * replaced by a class on one side.
 */
const GAP = 4
/**
 * Row heights in pixels; mini rows are taller because the label stands under the icon.
 */
const ROW = { wide: 44, mini: 64 }

interface HomeSidebarProps {
  activeItem: string
  onActiveItemChange: (id: string) => void
  mini?: boolean
}

/**
 * Height is left out on purpose of the class: each row sets it as a style from the value that also
 * moves the highlight.
 */
const rowClass = (mini: boolean) =>
  cx(
    'relative flex w-full items-center rounded-lg transition-colors hover:text-text',
    mini ? 'flex-col justify-center gap-1 text-[11px]' : 'gap-3 px-3.5 text-[13px]',
  )

export function HomeSidebar({ activeItem, onActiveItemChange, mini = false }: HomeSidebarProps) {
  const [showSettings, setShowSettings] = useState(false)
  const height = mini ? ROW.mini : ROW.wide
  // An unknown id gives -1, and then no highlight is drawn. For index 2 it moves by 2 × (44 + 4) =
  // 96 pixels in the wide form and by 2 × (64 + 4) = 136 in the mini one.
  const active = HOME_SECTIONS.findIndex(({ id }) => id === activeItem)
  return (
    <aside
      className="flex shrink-0 flex-col px-3 pb-3 transition-[width] duration-200"
      style={{ width: mini ? 92 : 232 }}
    >
      <nav aria-label="Bereiche" className="relative flex flex-col" style={{ gap: GAP }}>
        {active >= 0 && (
          <span
            className="absolute inset-x-0 top-0 rounded-lg bg-text/8 transition-transform duration-200"
            style={{ height, transform: `translateY(${active * (height + GAP)}px)` }}
          />
        )}
        {HOME_SECTIONS.map(({ id, label, icon }) => {
          const isActive = id === activeItem
          return (
            <PlainButton
              key={id}
              aria-current={isActive ? 'page' : undefined}
              title={mini ? label : undefined}
              onClick={() => onActiveItemChange(id)}
              className={cx(rowClass(mini), isActive ? 'font-semibold text-text' : 'text-muted')}
              style={{ height }}
            >
              <Icon name={icon} size={20} filled={isActive} className={isActive ? 'text-accent' : ''} />
              {label}
            </PlainButton>
          )
        })}
      </nav>
      <div className="mt-auto flex flex-col gap-1">
        <AccountRow mini={mini} />
        <PlainButton
          data-testid="settings-gear-button"
          title={mini ? 'Einstellungen' : undefined}
          onClick={() => setShowSettings(true)}
          className={cx(rowClass(mini), 'text-muted hover:bg-text/5')}
          style={{ height }}
        >
          <Icon name="settings" size={20} />
          Einstellungen
        </PlainButton>
      </div>
      {showSettings && <SettingsDialog onClose={() => setShowSettings(false)} />}
    </aside>
  )
}

/**
 * Takes no room without a signed-in user. The mini form drops the address and keeps it as the
 * tooltip.
 */
function AccountRow({ mini }: { mini: boolean }) {
  const auth = useAuth()
  if (!auth?.user) return null
  // An empty address has no first letter, so the circle shows a question mark instead.
  const { email } = auth.user
  return (
    <div title={email} className={cx('flex items-center gap-2.5 py-1', mini ? 'flex-col' : 'pr-1 pl-2.5')}>
      <span className="grid size-7 shrink-0 place-items-center rounded-full bg-accent/18 text-xs font-semibold text-accent">
        {email ? email[0]!.toUpperCase() : '?'}
      </span>
      {!mini && <span className="min-w-0 flex-1 truncate text-xs text-muted">{email}</span>}
      <IconButton icon="logout" size="xs" title="Abmelden" onClick={() => void auth.logout()} />
    </div>
  )
}
