import type { SidePanelKey } from '@/common/panels'
import type { InspectorRequest } from '@/ui/editor/state'

/** What the open editor lends to tools that show the user a place. */
interface EditorUiBridge {
  setRightPanelTab(tab: SidePanelKey): void
  setInspectorRequest(request: InspectorRequest): void
}

let registered: EditorUiBridge | null = null

export function setEditorUiBridge(bridge: EditorUiBridge | null | undefined) {
  registered = bridge || null
}

export const getEditorUiBridge = () => registered
