import type { MenuEntry } from '@/ui/shell/kit'
import { formatGraphicShortcut, isApplePlatform } from '../keys/shortcut'
import type { GraphicMenuEntry } from './model'

/** A command as menus show it; `reason` says why it can't be chosen now. */
export const shownEntry = (
  { label, detail, checked, hint, shortcut }: Omit<GraphicMenuEntry, 'action'>,
  reason: true | string,
  onSelect: () => void,
): MenuEntry => ({
  label: detail ? `${label} · ${detail}` : label,
  checked,
  hint: shortcut && formatGraphicShortcut(shortcut, isApplePlatform()),
  disabled: reason !== true,
  title: reason === true ? hint : reason,
  onSelect,
})
