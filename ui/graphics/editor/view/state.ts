import { storedJson, storeJson } from '@/common/basics'
import type { GraphicCompBody, GraphicView } from '@/common/graphics'
import { beforePageEnds } from '@/common/pageEnd'
import { createStore, shallowEqual } from '@/common/store'
import { useStoreSelector } from '@/ui/shell/store'
import { firstComp } from '../../firstComp'
import {
  defaultGraphicDock,
  dockRegionOf,
  type GraphicDockState,
  isGraphicDock,
  movePanelToRegion,
} from './dock'

export type GraphicTool =
  'select' | 'hand' | 'rect' | 'ellipse' | 'star' | 'polygon' | 'line' | 'pen' | 'mask' | 'text'

/** What the window shows of a graphic; never saved with it. */
export interface GraphicViewState extends GraphicView {
  tool: GraphicTool
  dock: GraphicDockState
  graph: {
    mode: 'value' | 'speed'
    zoom: readonly [number, number]
    pan: readonly [number, number]
  }
  /** Screen pixels for one pixel of the composition. */
  zoom: number
  hideShy: boolean
  /** Layers whose properties are open in the timeline. */
  expanded: Readonly<Record<string, boolean>>
  /** The path whose points are being moved. */
  editingPath: { layerId: string; itemPath: string } | null
  previewMotionBlur: boolean
}

const DOCK_KEY = 'gfx.dock.v1'
const DOCK_SAVE_MS = 300

function storedDock(): GraphicDockState {
  const stored = storedJson(DOCK_KEY)
  return isGraphicDock(stored) ? stored : defaultGraphicDock()
}

const fresh = (): Omit<GraphicViewState, 'dock' | 'previewMotionBlur'> => ({
  activeCompId: null,
  selectedLayerIds: [],
  selectedKeyIds: [],
  time: 0,
  tool: 'select',
  graph: { mode: 'value', zoom: [1, 1], pan: [0, 0] },
  zoom: 1,
  hideShy: false,
  expanded: {},
  editingPath: null,
})

let unsavedDock: ReturnType<typeof setTimeout> | undefined

function saveDock() {
  if (unsavedDock === undefined) return
  clearTimeout(unsavedDock)
  unsavedDock = undefined
  // The arrangement then lasts as long as the window.
  storeJson(DOCK_KEY, store.get().dock)
}

const store = createStore<GraphicViewState>({ ...fresh(), dock: storedDock(), previewMotionBlur: true })
beforePageEnds(saveDock)

export const graphicViewStore = {
  get: store.get,
  subscribe: store.subscribe,
  set(patch: Partial<GraphicViewState>) {
    const old = store.get()
    const next = { ...old, ...patch }
    // Keys of a layer that nobody has chosen any more must not be deleted or moved unseen.
    if (
      patch.selectedLayerIds &&
      !patch.selectedKeyIds &&
      !shallowEqual(patch.selectedLayerIds, old.selectedLayerIds)
    )
      next.selectedKeyIds = []
    if (shallowEqual(old, next)) return
    store.set(next)
    if (next.dock === old.dock) return
    clearTimeout(unsavedDock)
    unsavedDock = setTimeout(saveDock, DOCK_SAVE_MS)
  },
  /** For another project: only the arrangement of the window stays. */
  reset: () => graphicViewStore.set({ ...fresh(), activeCompId: firstComp.take() }),
}

export const useGraphicView = <R>(
  selector: (view: GraphicViewState) => R,
  isEqual?: (a: R, b: R) => boolean,
): R => useStoreSelector(store, selector, isEqual)

/** Nobody deletes or moves what has just been hidden. */
export function hideShyLayers(comp: GraphicCompBody | null, hideShy = store.get().hideShy) {
  const isHidden = (id: string) => comp?.layers.some((one) => one.id === id && hideShy && one.switches.shy)
  const chosen = store.get().selectedLayerIds.filter((id) => !isHidden(id))
  graphicViewStore.set({ hideShy, selectedLayerIds: chosen })
}

/** Brings a panel to the front, wherever it stands. */
export function showGraphicPanel(panelId: string) {
  const { dock } = graphicViewStore.get()
  graphicViewStore.set({ dock: movePanelToRegion(dock, panelId, dockRegionOf(dock, panelId) ?? 'right') })
}
