/*
 * Lays out the whole dock from the layout in graphicViewStore and the registered panels. Left,
 * center and right stand side by side, and the bottom region lies below them across the full
 * width. Regions without panels are left out, along with the split that would hold them. Dragging
 * a divider writes the new sizes back into the dock, which renders the layout again.
 */
import { memo, type ReactNode, useEffect } from 'react'
import { SplitPanes, useWindowHeight, useWindowWidth } from '@/ui/editor/kit'
import { EmptyState } from '@/ui/shell/kit'
import { useStoreSelector } from '@/ui/shell/store'
import { useGraphicTimeSync } from '../editing'
import {
  bottomHeight,
  type DockRegionName,
  dockPanelsIn,
  dockWithRegisteredPanels,
  graphicViewStore,
  leftWidth,
  useGraphicView,
} from '../view'
import { DockRegion } from './DockRegion'
import { graphicPanels } from './registry'

type Side = 'left' | 'right' | 'bottom'

export const GraphicDock = memo(function GraphicDock() {
  useGraphicTimeSync()
  const dock = useGraphicView((view) => view.dock)
  const windowHeight = useWindowHeight()
  const windowWidth = useWindowWidth()
  const registry = useStoreSelector(graphicPanels)
  useEffect(() => {
    // Fits panels into the layout whenever one is registered. The effect depends on the dock that
    // it writes, so it comes to rest only when dockWithRegisteredPanels returns the same object
    // for a layout that needs no change.
    graphicViewStore.set({ dock: dockWithRegisteredPanels(dock, [...registry.values()]) })
  }, [dock, registry])

  const panelsOf = (region: DockRegionName) => dockPanelsIn(dock, region, registry)
  const region = (name: DockRegionName) => (
    <DockRegion key={name} region={name} panels={panelsOf(name)} dock={dock} />
  )
  // Takes the sides in the order of the panes, with null for a pane whose size isn't stored.
  const resize = (sides: readonly (Side | null)[]) => (sizes: readonly (number | null | undefined)[]) => {
    // Sides [left, null, right] with sizes [240, null, 300] give left 240 and right 300. Sides
    // that aren't mentioned keep their stored size.
    const changed = sides.flatMap((side, at) => (side && sizes[at] != null ? [[side, sizes[at]]] : []))
    graphicViewStore.set({ dock: { ...dock, sizes: { ...dock.sizes, ...Object.fromEntries(changed) } } })
  }

  const columns = (['left', 'center', 'right'] as const).filter((name) => panelsOf(name).length > 0)
  // One column has to take up the remaining width: the center or, without it, the last one. With
  // only left and right, right stretches.
  const flexible = columns.includes('center') ? 'center' : columns.at(-1)
  const fixed = columns.map((name) => (name === flexible || name === 'center' ? null : name))
  const top: ReactNode = columns.length > 0 && (
    <SplitPanes
      className="min-h-0 flex-1"
      sizes={fixed.map((name) => (name === 'left' ? leftWidth(dock, windowWidth) : name && dock.sizes[name]))}
      onResize={resize(fixed)}
    >
      {columns.map(region)}
    </SplitPanes>
  )
  const hasBottom = panelsOf('bottom').length > 0
  if (!top && !hasBottom)
    return <EmptyState icon="dashboard" message="Keine Panels registriert" className="m-auto" />
  // A split with a single pane is avoided: whichever part has panels is returned by itself.
  if (!hasBottom) return top
  if (!top) return region('bottom')
  return (
    <SplitPanes
      direction="column"
      className="min-h-0 flex-1"
      sizes={[null, bottomHeight(dock, windowHeight)]}
      onResize={resize([null, 'bottom'])}
    >
      {top}
      {region('bottom')}
    </SplitPanes>
  )
})
