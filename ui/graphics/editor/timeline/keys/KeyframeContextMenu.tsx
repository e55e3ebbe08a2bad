import { listGraphicCommands } from '@/common/graphics'
import { ContextMenu, type MenuEntry } from '@/ui/shell/kit'
import { formatGraphicShortcut, isApplePlatform } from '../../keys'
import { commandMenuEntries, graphicMenuContext } from '../../menus'
import { graphicViewStore } from '../../view'
import { type TimelineDesk, useDesk } from '../desk'

const KEY_COMMANDS = 'keys.'

function entriesOf({ compId, run, can, getDoc }: TimelineDesk): MenuEntry[] {
  const context = graphicMenuContext(getDoc(), compId, graphicViewStore.get())
  const apple = isApplePlatform()
  return listGraphicCommands()
    .filter(({ id }) => id.startsWith(KEY_COMMANDS))
    .flatMap((command) => commandMenuEntries(command, context))
    .map(([{ params }, entry]): MenuEntry => {
      const { label, detail, checked, blocked, hint, shortcut, action } = entry
      const reason = blocked ?? can(action.id, params)
      return {
        label: detail ? `${label} · ${detail}` : label,
        checked,
        hint: shortcut && formatGraphicShortcut(shortcut, apple),
        disabled: reason !== true,
        title: reason === true ? hint : reason,
        onSelect: () => run(action.id, params),
      }
    })
}

interface KeyframeContextMenuProps {
  at: { x: number; y: number }
  onClose: () => void
}

export const KeyframeContextMenu = ({ at, onClose }: KeyframeContextMenuProps) => (
  <ContextMenu at={at} label="Keyframe" width={290} entries={entriesOf(useDesk())} onClose={onClose} />
)
