import type { ComponentType } from 'react'
import type { OpenProject } from '@/common/editing'
import type { InspectorPlace, SidePanelKey } from '@/common/panels'
import type {
  ClipType,
  EditorState,
  MediaItem,
  ProjectManifest,
  TimelineClip,
  TimelineState,
} from '@/common/project'
import type { CommandDefinition } from '@/ui/editor/commands'
import type { EditorContextValue, EditorDialog } from '@/ui/editor/state'
import type { MenuEntry } from '@/ui/shell/kit'

/** Where a panel stands in the window's frame. */
export type PanelSlot = 'media' | 'source' | 'program' | 'upper' | 'dock' | 'timeline' | 'side'

interface PanelContent<Props extends object> {
  load(): Promise<ComponentType<Props>>
  /** A hook that reads the panel's props from the open project. */
  useProps?(): Props
  /** Without it the panel always shows. */
  isShown?(state: EditorState): boolean
}

interface FramePanel<Props extends object = object> extends PanelContent<Props> {
  key: string
  slot: Exclude<PanelSlot, 'side'>
}

/** A tab of the window's right panel. Menus and the assistant know it by the same name. */
export interface SidePanel<Props extends object = object> extends PanelContent<Props> {
  key: SidePanelKey
  slot: 'side'
  label: string
  icon: string
  minWidth: number
  /** Tabs stand in the order of these. */
  place: number
  /** Not shown for graphic projects. */
  videoOnly?: boolean
}

export type EditorPanel<Props extends object = object> = FramePanel<Props> | SidePanel<Props>

/** Ties a panel's props to what its loader gives; lists then hold panels of all kinds. */
export const panel = <Props extends object>(definition: EditorPanel<Props>) =>
  definition as unknown as EditorPanel

export interface DialogProps {
  onClose(): void
}

export type InspectorSection = InspectorPlace & {
  id: string
  clipTypes?: readonly ClipType[]
  /** By which it is found, its title among them; where it holds several, those of each, begun by its title. */
  words: string | readonly string[]
  /** With several clips chosen it changes the shown one alone, and says so. */
  ofOne?: boolean
  /** Changes no clip: a locked one leaves it open. */
  ofProject?: true
  /** Is told in which tab it stands. */
  Section: ComponentType<{ tab?: string }>
}

export interface MediaPanelTabProps {
  /** One text for all tabs that search. */
  search: string
  onSearch: (text: string) => void
}

export interface MediaPanelTab {
  id: string
  label: string
  /** Beside what one needs every day: ready material, or what models make. */
  group?: 'library' | 'ai'
  icon: string
  Content: ComponentType<MediaPanelTabProps>
}

/** Takes the place of the film editor's bars and panels. */
export interface Workspace {
  suits(project: ProjectManifest): boolean
  load(): Promise<ComponentType<WorkspaceProps>>
}

export interface WorkspaceProps {
  onBackToDashboard(): void
  onExport(): void
  /** The side panel that others ask for, as they do in the film editor. */
  rightPanelTab: SidePanelKey
  onChangeRightPanelTab(key: string): void
}

export interface LaneDrop {
  editor: EditorContextValue
  data: DataTransfer
  trackId: string
  /** Seconds. */
  time: number
}

export interface SavedProject {
  projectPath: string
  projectId: string
  projectName: string
  timeline: TimelineState
  /** The work as it was written, and when that was taken; the editor may be further by now. */
  state: EditorState
  takenAt: number
}

/** Files that become clips or graphics instead of media. */
export interface FileImport {
  /** In lower case, without the dot. */
  extensions: readonly string[]
  /** Fails with a sentence for the user. */
  run(
    /** `start`: where the playhead stood when it was brought in, in seconds. */
    file: { name: string; content: Blob; start: number },
    editor: EditorContextValue,
  ): Promise<void>
}

/** What a part of the application adds to the editor. Heavy modules load when they are first shown. */
export interface EditorFeature {
  id: string
  panels?: readonly EditorPanel[]
  /** Menus offer a dialog only when it has an entry. */
  dialogs?: Partial<Record<EditorDialog, () => Promise<ComponentType<DialogProps>>>>
  commands?: readonly CommandDefinition[]
  sections?: readonly InspectorSection[]
  /** Stands above everything else, for projects that it is about. */
  banner?: {
    isShown(project: ProjectManifest): boolean
    Content: ComponentType<{ onBackToDashboard: () => void }>
  }
  /** Stands in the top bar, before the button for exports. */
  TopBarItem?: ComponentType
  /** Stands there too, also over graphics: what works in the background. */
  Progress?: ComponentType
  /** Stands in the export dialog: what should be known before the film leaves. */
  ExportNote?: ComponentType
  /** Stands beside the state of saving. */
  SaveNote?: ComponentType
  mediaTabs?: readonly MediaPanelTab[]
  /** Further entries of a medium's and of a clip's menu; null leaves one out. */
  mediaMenu?(editor: EditorContextValue, item: MediaItem): MenuEntry[]
  clipMenu?(editor: EditorContextValue, clip: TimelineClip): MenuEntry[]
  /** Finds out of a clip's new source what is known of its old one; nothing where that is nothing. */
  measureAnew?(old: TimelineClip, clip: TimelineClip, project: OpenProject): Promise<unknown> | undefined
  /** Answers whether the drop was its own. */
  dropOnLane?(drop: LaneDrop): boolean
  importFile?: FileImport
  workspace?: Workspace
  /** Runs while a project is open; answers what ends it. */
  follow?(editor: EditorContextValue): () => void
  saved?(project: SavedProject): void
}
