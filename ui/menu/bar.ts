/*
 * Puts the menu bar together from the application's fixed menus and those of the screen that
 * shows, and runs what is chosen. barMenus decides which items stay, and entriesOf turns them into
 * entries when a menu opens. Items with a command go to the offered commands, the others through
 * choose to this page or the host.
 */
import { APP_MENUS, type AppMenu } from '@/common/menu'
import { editorSettings, shortcutLabel } from '@/ui/settings'
import type { MenuEntry } from '@/ui/shell/kit'
import type { MenuCommands, ScreenMenu, ScreenMenus } from './offered'
import { makeNewProject } from './requests'

export const choose = (id: string) => {
  if (id === 'newProject') makeNewProject()
  else void globalThis.desktopApi?.menu.choose(id)
}

const entriesOf = (items: AppMenu['items'], offered: MenuCommands | null): MenuEntry[] =>
  items.map((item) => {
    if (item === 'divider') return item
    const { id, label, command, keys } = item
    // Items without a command show their fixed keys; those with one show the keys from the editor
    // settings.
    if (!command) return { label, hint: shortcutLabel(keys), onSelect: () => choose(id) }
    return {
      label,
      hint: shortcutLabel(editorSettings.getShortcut(command)),
      disabled: !offered?.canRun(command),
      onSelect: () => offered?.run(command),
    }
  })

/** No line stands first, last or twice. */
const tidy = (items: AppMenu['items']) =>
  items.filter((item, at) => {
    if (item !== 'divider') return true
    // Looks at the neighbours in the list as given: of divider, A, divider, divider, B, divider
    // only A, divider, B stay.
    return at > 0 && items[at - 1] !== 'divider' && items.slice(at).some((later) => later !== 'divider')
  })

/** The application's menus; a screen with menus of its own keeps only what it can do of them. */
export function barMenus(offered: MenuCommands | null, screen: ScreenMenus | null): ScreenMenu[] {
  if (!screen)
    return APP_MENUS.map(({ label, items }) => ({ label, entries: () => entriesOf(items, offered) }))
  const kept = APP_MENUS.map(({ label, items }) => ({
    label,
    items: tidy(
      items.filter((item) => {
        const command = item === 'divider' ? undefined : item.command
        // A command goes when the screen's own menus have it already or it can't be run now; items
        // without a command stay.
        return !command || (!screen.commands.includes(command) && offered?.canRun(command))
      }),
    ),
  }))
  const isOfScreen = ({ label }: { label: string }) => screen.menus.some((menu) => menu.label === label)
  return [
    ...screen.menus.map(({ label, entries }) => {
      // Menus of the same label become one: the screen's entries first, then a divider if
      // application items are left.
      const items = kept.find((menu) => menu.label === label)?.items ?? []
      return {
        label,
        entries: () => [...entries(), items.length > 0 && ('divider' as const), ...entriesOf(items, offered)],
      }
    }),
    ...kept
      .filter((menu) => !isOfScreen(menu))
      .map(({ label, items }) => ({ label, entries: () => entriesOf(items, offered) })),
  ]
}
