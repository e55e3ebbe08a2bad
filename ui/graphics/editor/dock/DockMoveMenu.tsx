/*
 * Renders the menu that moves one panel to another dock region, by writing the dock that
 * movePanelToRegion returns to graphicViewStore. The panel's present region is ticked and can't be
 * chosen.
 */
import { MenuButton } from '@/ui/shell/kit'
import {
  DOCK_REGION_LABELS,
  DOCK_REGIONS,
  type DockRegionName,
  type GraphicDockState,
  graphicViewStore,
  movePanelToRegion,
} from '../view'

const TITLE = 'Verschieben nach …'

interface DockMoveMenuProps {
  region: DockRegionName
  dock: GraphicDockState
  panelId: string
}

/**
 * With one panel left in the center, every entry is disabled, not just the present region.
 */
export function DockMoveMenu({ region, dock, panelId }: DockMoveMenuProps) {
  // The picture must stay somewhere.
  const isLast = region === 'center' && dock.regions.center.length <= 1
  return (
    <MenuButton
      icon="open_with"
      size="xs"
      iconSize={14}
      title={TITLE}
      entries={[
        { heading: TITLE },
        'divider',
        ...DOCK_REGIONS.map((target) => ({
          label: DOCK_REGION_LABELS[target],
          checked: target === region,
          disabled: isLast || target === region,
          // The new layout is worked out from the dock of the last render, so the prop has to be
          // the store's current dock.
          onSelect: () => graphicViewStore.set({ dock: movePanelToRegion(dock, panelId, target) }),
        })),
      ]}
    />
  )
}
