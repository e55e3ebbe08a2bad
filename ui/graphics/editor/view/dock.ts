export const DOCK_REGIONS = ['left', 'center', 'right', 'bottom'] as const
export type DockRegionName = (typeof DOCK_REGIONS)[number]

export const DOCK_REGION_LABELS: Readonly<Record<DockRegionName, string>> = {
  left: 'Links',
  center: 'Mitte',
  right: 'Rechts',
  bottom: 'Unten',
}

/** Where each panel stands, which one of a region shows, and how large the regions are. */
export interface GraphicDockState {
  regions: Readonly<Record<DockRegionName, readonly string[]>>
  /** Missing means the first panel of the region. */
  active: Readonly<Partial<Record<DockRegionName, string>>>
  /** Pixels; that of the list of layers only once somebody has set it. */
  sizes: Readonly<Record<'left' | 'right' | 'bottom', number> & { layers?: number }>
}

export const defaultGraphicDock = (): GraphicDockState => ({
  regions: {
    left: ['project', 'tools'],
    center: ['composition'],
    right: ['layerProps', 'info', 'align', 'aiChat', 'history'],
    bottom: ['timeline', 'graph'],
  },
  active: {},
  sizes: { left: 240, right: 320, bottom: 300 },
})

/** Of the window. */
const BOTTOM_SHARE = 0.32
const LEFT_SHARE = 0.16

/** Unless somebody has set its height, the region below leaves most of a small window to the picture. */
export function bottomHeight({ sizes: { bottom } }: GraphicDockState, windowHeight: number): number {
  const unset = defaultGraphicDock().sizes.bottom
  return bottom === unset ? Math.min(unset, Math.round(windowHeight * BOTTOM_SHARE)) : bottom
}

/** Likewise, the region at the left takes more of a wide window, where names are cut off least. */
export function leftWidth({ sizes: { left } }: GraphicDockState, windowWidth: number): number {
  const unset = defaultGraphicDock().sizes.left
  return left === unset ? Math.min(300, Math.max(unset, Math.round(windowWidth * LEFT_SHARE))) : left
}

const isTextList = (value: unknown) =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string')

export function isGraphicDock(stored: unknown): stored is GraphicDockState {
  const { regions, active, sizes } = (stored ?? {}) as Record<string, Record<string, unknown> | undefined>
  return (
    DOCK_REGIONS.every((region) => isTextList(regions?.[region])) &&
    typeof active === 'object' &&
    active !== null &&
    Object.values(active).every((id) => typeof id === 'string') &&
    ['left', 'right', 'bottom'].every((region) => Number.isFinite(sizes?.[region])) &&
    Number.isFinite(sizes?.layers ?? 0)
  )
}

export const dockRegionOf = ({ regions }: GraphicDockState, panelId: string): DockRegionName | undefined =>
  DOCK_REGIONS.find((region) => regions[region].includes(panelId))

/** Whether its region shows this panel, not only its tab. */
export function isPanelShown(dock: GraphicDockState, panelId: string): boolean {
  const region = dockRegionOf(dock, panelId)
  return region !== undefined && (dock.active[region] ?? dock.regions[region][0]) === panelId
}

/** The panel to the front of a region; the very same dock when it already is, or may not leave its place. */
export function movePanelToRegion(
  dock: GraphicDockState,
  panelId: string,
  target: DockRegionName,
): GraphicDockState {
  const others = DOCK_REGIONS.filter((name) => name !== target && dock.regions[name].includes(panelId))
  const isThere = dock.regions[target].includes(panelId)
  if (isThere && others.length === 0)
    return dock.active[target] === panelId ? dock : { ...dock, active: { ...dock.active, [target]: panelId } }
  if (others.includes('center') && dock.regions.center.length === 1) return dock
  const regions = { ...dock.regions }
  const active = { ...dock.active }
  for (const name of others) {
    const at = regions[name].indexOf(panelId)
    const left = regions[name].filter((id) => id !== panelId)
    regions[name] = left
    if ((active[name] ?? dock.regions[name][0]) !== panelId) continue
    const next = left[Math.min(at, left.length - 1)]
    if (next) active[name] = next
    else delete active[name]
  }
  if (!isThere) regions[target] = [...regions[target], panelId]
  active[target] = panelId
  return { ...dock, regions, active }
}

export const dockPanelsIn = <Panel>(
  { regions }: GraphicDockState,
  region: DockRegionName,
  registry: ReadonlyMap<string, Panel>,
): Panel[] => regions[region].flatMap((id) => registry.get(id) ?? [])

/** Panels that are new since the dock was arranged get a place. */
export function dockWithRegisteredPanels(
  dock: GraphicDockState,
  panels: readonly { id: string; defaultRegion: string }[],
): GraphicDockState {
  const missing = panels.filter(({ id }) => !dockRegionOf(dock, id))
  if (missing.length === 0) return dock
  const regions = { ...dock.regions }
  for (const { id, defaultRegion } of missing) {
    const region = DOCK_REGIONS.find((name) => name === defaultRegion) ?? 'right'
    regions[region] = [...regions[region], id]
  }
  return { ...dock, regions }
}
