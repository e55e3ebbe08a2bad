import type { ComponentType } from 'react'
import { createStore } from '@/common/store'
import type { DockRegionName } from '../view'

export interface GraphicPanel {
  id: string
  title: string
  icon: string
  /** Shown without props: it reads what it needs with `useGraphicEditor` and `useGraphicView`. */
  component: ComponentType
  defaultRegion: DockRegionName
}

/** In the order of registration. */
export const graphicPanels = createStore<ReadonlyMap<string, GraphicPanel>>(new Map())

/** Adds a panel; one with the same id takes the place of the former. */
export const registerGraphicPanel = (panel: GraphicPanel) =>
  graphicPanels.set((panels) => new Map(panels).set(panel.id, panel))
