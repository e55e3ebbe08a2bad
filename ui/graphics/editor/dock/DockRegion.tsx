/*
 * Shows one region of the dock: a row of tabs for its panels, the chosen panel below, and a menu
 * at the end of the row that moves that panel elsewhere. Nothing about the layout is kept here.
 * The dock comes in as a prop, and both choosing a tab and moving a panel write a changed copy to
 * graphicViewStore, from which the next render follows.
 */
import { PanelGuard } from '@/ui/editor/kit'
import { Icon, MenuButton, UnderlineTabs } from '@/ui/shell/kit'
import {
  DOCK_REGION_LABELS,
  DOCK_REGIONS,
  type DockRegionName,
  type GraphicDockState,
  graphicViewStore,
  movePanelToRegion,
} from '../view'
import type { GraphicPanel } from './registry'

const TITLE = 'Verschieben nach …'

interface DockMoveMenuProps {
  region: DockRegionName
  dock: GraphicDockState
  panelId: string
}

/**
 * Acts on the panel that is shown, since DockRegion passes the id of the shown panel; another
 * panel has to be chosen by its tab before it can be moved.
 */
function DockMoveMenu({ region, dock, panelId }: DockMoveMenuProps) {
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
          onSelect: () => graphicViewStore.set({ dock: movePanelToRegion(dock, panelId, target) }),
        })),
      ]}
    />
  )
}

interface DockRegionProps {
  region: DockRegionName
  panels: readonly GraphicPanel[]
  dock: GraphicDockState
}

/** The panel that a region shows, behind the tabs of all its panels. */
export function DockRegion({ region, panels, dock }: DockRegionProps) {
  // The remembered id may belong to a panel that has moved away or isn't registered, in which case
  // the first one is shown. The tabs and the menu use shown.id and not the remembered id, so they
  // agree with what is visible.
  const shown = panels.find(({ id }) => id === dock.active[region]) ?? panels[0]
  // A region without panels takes up no room, not even for its tabs.
  if (!shown) return null
  const { component: Panel } = shown
  const choose = (id: string) => {
    // Choosing the tab that is already remembered writes nothing, which spares the store's readers
    // a new dock object. The copies keep the active panels of the other regions.
    if (dock.active[region] !== id)
      graphicViewStore.set({ dock: { ...dock, active: { ...dock.active, [region]: id } } })
  }
  return (
    <section
      aria-label={DOCK_REGION_LABELS[region]}
      className="flex min-h-0 min-w-0 flex-1 flex-col bg-surface-1"
    >
      <UnderlineTabs
        shrink
        className="[&_[role=tab]]:h-7! [&_[role=tab]]:px-1.5! [&_[aria-selected=true]]:min-w-13 [&_[aria-selected=true]]:shrink! [&_[role=tablist]]:h-7!"
        ariaLabel={`Panels: ${DOCK_REGION_LABELS[region]}`}
        tabs={panels.map(({ id, title, icon }) => ({
          key: id,
          label: title,
          icon: <Icon name={icon} size={14} />,
        }))}
        activeKey={shown.id}
        onChange={choose}
        trailing={<DockMoveMenu region={region} dock={dock} panelId={shown.id} />}
      />
      <div className="flex min-h-0 flex-1 flex-col overflow-hidden" data-panel={shown.id}>
        <PanelGuard key={shown.id} name={shown.id}>
          {(attempt) => <Panel key={attempt} />}
        </PanelGuard>
      </div>
    </section>
  )
}
