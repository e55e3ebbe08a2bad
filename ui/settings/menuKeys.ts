import { APP_MENUS } from '@/common/menu'
import { type ShortcutValue, sameShortcut } from './shortcutGrammar'

/** The entry of the application's menu that always has these keys. */
export function menuEntryOf(shortcut: ShortcutValue): string | undefined {
  const entries = APP_MENUS.flatMap(({ items }) => items.filter((item) => item !== 'divider'))
  return entries.find(({ keys }) => keys && sameShortcut(keys, shortcut))?.label.replace(/\.+$/, '')
}
