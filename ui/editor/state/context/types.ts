import type { EditorHistory, HistoryEntry } from '@/common/editing/history/editorHistory'
import type { InspectorPlace, SidePanelKey } from '@/common/panels'
import type { MediaItem, ProjectManifest, SmartBin, TimelineClip } from '@/common/project'
import type { ReadableStore } from '@/common/store'
import type { PlayheadClock } from './clock'
import type { TimelineZoom } from './zoom'

/** Sizes and visibility of the editor window's panels. */
export interface LayoutRecord {
  leftSidebarWidth?: number
  rightSidebarWidth?: number
  multicamWidth?: number
  upperTierHeight?: number
  leftSidebarVisible?: boolean
  rightSidebarVisible?: boolean
  scopesVisible?: boolean
}

/** Asks the inspector to show a place; the nonce makes the same place askable twice. */
export type InspectorRequest = (InspectorPlace | { category?: undefined; tab?: undefined }) & {
  cutId?: string
  /** It counts as long as this clip stays selected; then the inspector is back where it was. */
  whileSelected?: string
  nonce: number
}

/** What the window shows beside the editor state. */
export interface EditorView {
  canUndo: boolean
  canRedo: boolean
  historyStack: HistoryEntry[]
  currentHistoryIndex: number
  projectId: string | undefined
  currentProjectPath: string | null
  projectManifest: ProjectManifest | null
  currentLayout: LayoutRecord
  rightPanelTab: SidePanelKey
  inspectorRequest: InspectorRequest | null
  /** What the smart-bin dialog edits; null makes a new one. */
  editingSmartBin: SmartBin | null
}

export const EDITOR_DIALOGS = [
  'ExportDialog',
  'RenderQueue',
  'RenderReplace',
  'CanvasSettings',
  'KeyboardShortcuts',
  'ProjectManager',
  'MulticamSetup',
  'PreCompose',
  'ShapeGallery',
  'BatchPublish',
  'Publish',
  'RelinkMedia',
  'IngestSettings',
  'ToneGenerator',
  'CompositionManager',
  'SmartBinDialog',
  'AudioGain',
  'FindReplace',
  'Settings',
  'PasteAttributes',
  'AutomateToSequence',
  'CrashRecovery',
  'Collaboration',
  'EditConflict',
  'MediaAnalysis',
  'Stabilization',
] as const

export type EditorDialog = (typeof EDITOR_DIALOGS)[number]

export type ProjectHistory = Pick<
  EditorHistory,
  | 'getState'
  | 'subscribe'
  | 'dispatch'
  | 'apply'
  | 'inOneStep'
  | 'beginGesture'
  | 'absorb'
  | 'latestEdit'
  | 'undo'
  | 'redo'
  | 'jumpToHistory'
  | 'clearHistory'
>

type DialogSetters = Record<`setShow${EditorDialog}`, (open: boolean) => void>

/**
 * The open project as every editor screen reaches it. The record itself never changes, so holding it
 * re-renders nothing: what a screen shows, it reads with `useEditorSelector` or `useEditorView`.
 */
export interface EditorContextValue extends DialogSetters, ProjectHistory {
  playhead: PlayheadClock
  zoom: TimelineZoom
  view: ReadableStore<EditorView>
  saveProject(createHistory?: boolean, path?: string): Promise<boolean>
  saveProjectAs(): void
  updateLayout(partial: LayoutRecord): void
  /** Puts all panels back to their usual sizes. */
  resetLayout(): void
  setRightPanelTab(key: SidePanelKey): void
  setInspectorRequest(request: InspectorRequest | null): void
  setEditingSmartBin(bin: SmartBin | null): void
  openAutomateToSequence?(items: MediaItem[], onPlaced?: () => void): void
  openRenderReplace?(clip: TimelineClip): void
  /** How long a clip lasts that has no speed. */
  openTimeStretch?(clip: TimelineClip): void
}
