/*
 * Offers the graphic commands whose id begins with `keys.` as a menu at a given point, so a newly
 * listed command of that kind needs no change here.
 */
import { listGraphicCommands } from '@/common/graphics'
import { ContextMenu, type MenuEntry } from '@/ui/shell/kit'
import { commandMenuEntries, graphicMenuContext, shownEntry } from '../../menus'
import { graphicViewStore } from '../../view'
import { type TimelineDesk, useDesk } from '../desk'

const KEY_COMMANDS = 'keys.'

function entriesOf({ compId, run, can, getDoc }: TimelineDesk): MenuEntry[] {
  const context = graphicMenuContext(getDoc(), compId, graphicViewStore.get())
  return listGraphicCommands()
    .filter(({ id }) => id.startsWith(KEY_COMMANDS))
    .flatMap((command) => commandMenuEntries(command, context))
    .map(([{ params }, entry]) => {
      const { id } = entry.action
      // A reason already on the entry goes before the verdict of `can`. Both `can` and `run` get
      // the entry's own id and params, so what is checked is what runs.
      return shownEntry(entry, entry.blocked ?? can(id, params), () => run(id, params))
    })
}

interface KeyframeContextMenuProps {
  at: { x: number; y: number }
  onClose: () => void
}

export const KeyframeContextMenu = ({ at, onClose }: KeyframeContextMenuProps) => (
  <ContextMenu at={at} label="Keyframe" width={290} entries={entriesOf(useDesk())} onClose={onClose} />
)
