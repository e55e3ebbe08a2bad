/*
 * Defines what a layout preset holds and the one built-in preset, which sets no upper height, so
 * that `frameSizes` works it out from the window.
 */
import type { LayoutRecord } from '@/ui/editor/state'

export interface LayoutPreset {
  id: string
  name: string
  icon: string
  isDefault?: boolean
  layout: LayoutRecord
  dockTree?: unknown
}

export const STANDARD_PRESET_ID = 'editing'

export const DEFAULT_LAYOUT_PRESETS: Readonly<Record<string, LayoutPreset>> = {
  [STANDARD_PRESET_ID]: {
    id: STANDARD_PRESET_ID,
    name: 'Standard',
    icon: 'edit',
    isDefault: true,
    layout: {
      leftSidebarWidth: 420,
      rightSidebarWidth: 320,
      leftSidebarVisible: true,
      rightSidebarVisible: true,
      scopesVisible: false,
    },
  },
}
