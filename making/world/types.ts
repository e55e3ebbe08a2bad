import type { EditorAction } from '@/common/editing'
import type { ExportProgressEvent, ExportQueueJob, QueuedExport } from '@/common/export'
import type { Size } from '@/common/geometry'
import type { InspectorCategory, SidePanelKey } from '@/common/panels'
import type { ClipProps, EditorState, MediaItem, MediaKind, TimelineClip } from '@/common/project'

/** Short texts that the user sees, whatever the window shows. */
interface Messages {
  error(text: string): void
  warning(text: string): void
  success(text: string): void
  info(text: string): void
}

/** A small picture of a medium: its own size, and where the medium stands in it. */
export interface Thumbnail extends Size {
  place?: Size & { x: number; y: number }
  /** 0 to 1. */
  quality?: number
}

export interface ReadOptions {
  /** The moment of a video that is looked at, in seconds. */
  at?: (duration: number) => number
  thumbnail?: (medium: Size) => Thumbnail
  timeoutMs?: number
}

export interface MediumFacts extends Size {
  /** Seconds; 0 when it is not known. */
  duration: number
  /** A data address. */
  thumbnail: string | null
}

interface Media {
  /** Null when it can't be read in time. */
  read(address: string, kind: MediaKind, options?: ReadOptions): Promise<MediumFacts | null>
  /** A picture of any format, ready to be drawn; a drawing without pixels gets at least so many across. */
  decode(file: Blob, options?: { minWidth?: number }): Promise<ImageBitmap | null>
}

interface Account {
  token(): string | null
  /** Where its service answers. */
  address(): Promise<string>
}

export interface EditorCommand {
  id: string
  label: string
  category: string
}

/** What the window of the editor lends. */
interface EditorWindow {
  /** Those that change the project and nothing else. */
  commands(): readonly EditorCommand[]
  isKnown(commandId: string): boolean
  isEnabled(commandId: string, state: EditorState): boolean
  plan(commandId: string, state: EditorState, args: Record<string, unknown>): EditorAction[]
  /** What keeps titles, logos and the like in the picture when the film gets another size. */
  placesInFormat(state: EditorState, size: Size): EditorAction[]
  /** What keeps an enlarged picture from growing once more when it fills the frame. */
  enlargedToFill(clip: TimelineClip, medium: MediaItem | undefined, frame: Size): ClipProps
  /** Name and key of a command, as the user has it; null without a key. */
  shortcut(commandId: string): { key: string; label: string } | null
  /** The tabs of its right panel, in their order. */
  panels(): readonly { key: SidePanelKey; label: string }[]
  /** What its media panel lists, from top to bottom. */
  mediaSources(): readonly string[]
  /** What can lie over the whole film. */
  looks(): readonly { id: string; name: string }[]
  /** False while no editor is there to show it. */
  showPanel(tab: SidePanelKey, inspectorCategory?: InspectorCategory): boolean
}

interface Projects {
  /** Names a project after its film, while it still has the name that it got from the request; answers the new one. */
  retitle(project: { path: string; id: string | null; name: string }, title: string): Promise<string | null>
}

export interface FilmWatch {
  signal: AbortSignal
  /** Until its turn comes, a film waits for others. */
  onProgress(progress: Pick<ExportProgressEvent, 'percent' | 'status'> & { isWaiting?: boolean }): void
}

interface Films {
  /** Makes a film as soon as those before it are done; a failure has a `code`, ABORTED when it was stopped. */
  make(order: QueuedExport, watch: FilmWatch): Promise<NonNullable<ExportQueueJob['result']>>
}

/** What only the page has, and work without a page needs now and then. */
export interface World {
  messages: Messages
  media: Media
  account: Account
  editor: EditorWindow
  projects: Projects
  films: Films
}
