import type { InspectorPlace } from '@/common/panels'
import type { World } from '@/making/world'
import { enlargedToFill, placesInFormat } from '@/ui/editor/kit'
import { getEditorUiBridge } from '@/ui/editor/tables'
import { OVERLAY_EFFECTS } from '@/ui/render/overlays'
import { editorSettings, sameShortcut, shortcutLabel } from '@/ui/settings'
import { getCommand, isCommandEnabled, listCommands, planCommand } from './registry'

/** The user's own key, where it is not the one that the command came with. */
function readableKey(id: string, shipped = ''): string {
  const own = editorSettings.getShortcut(id)
  if (!sameShortcut(own, shipped)) return shortcutLabel(own)
  return shipped.replace('ArrowLeft', '←').replace('ArrowRight', '→').replace('Space', 'Leertaste')
}

/** What the editor lends to the assistant, beside the names of its panels and media sources. */
export const lentEditor: Omit<World['editor'], 'panels' | 'mediaSources'> = {
  commands: () => listCommands({ agentSafe: true }),
  isKnown: (id) => getCommand(id) !== null,
  isEnabled: isCommandEnabled,
  plan: planCommand,
  placesInFormat,
  enlargedToFill,
  looks: () => OVERLAY_EFFECTS,
  shortcut(id) {
    const command = getCommand(id)
    const key = command && readableKey(id, command.keys)
    return key ? { key, label: command.label } : null
  },
  showPanel(tab, inspectorCategory) {
    const window = getEditorUiBridge()
    if (!window) return false
    window.setRightPanelTab(tab)
    // What others have as a category, titles have as a tab.
    const place = { category: inspectorCategory, tab: inspectorCategory } as InspectorPlace
    if (inspectorCategory) window.setInspectorRequest({ ...place, nonce: Date.now() })
    return true
  },
}
