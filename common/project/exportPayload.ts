import type { LoudnessTarget } from './audio'
import type { CanvasSettings } from './canvas'
import type { EditorState, FilmField } from './editorState'
import type { MediaItem } from './media'
import type { TimelineTrack } from './track'

/** What the preview on an export page gets to see of the editor's state. */
export interface ExportEditorState extends Partial<Pick<EditorState, FilmField>> {
  canvasWidth: number
  canvasHeight: number
  fps: number
  proxyMode: 'full'
  duration: number
  /** Only for films that are brought to it. */
  loudnessTarget?: LoudnessTarget
}

export type ExportMedia = Pick<
  MediaItem,
  | 'id'
  | 'name'
  | 'type'
  | 'duration'
  | 'width'
  | 'height'
  | 'displayUrl'
  | 'path'
  | 'original_path'
  | 'assetUUID'
  | 'fileMark'
  | 'hdrInfo'
  | 'traits'
  | 'isBright'
  | 'fps'
  | 'frameRate'
  | 'masterClipEffects'
  | 'hasAudio'
> & {
  url: string | null
  localPath?: string | null
  sampleRate?: number
  channels?: number
}

/** One range of a project as plain data: what an export renders, in whatever process. Times in seconds. */
export interface ExportTimelinePayload {
  version: 2
  tracks: TimelineTrack[]
  media: ExportMedia[]
  /** Media for which no address was found. */
  unresolvedMedia: string[]
  canvasSettings: Partial<CanvasSettings> &
    Required<Omit<CanvasSettings, 'backgroundImage' | 'backgroundBlur'>>
  editorState: ExportEditorState
  /** The composition whose tracks these are: among the others it has none, or a long film would travel twice. */
  openCompositionId?: string
  startSec: number
  endSec: number
  durationSec: number
  /** Size of the film when it differs from the canvas; set by the host. */
  targetWidth?: number
  targetHeight?: number
  /** Shows no ground behind the clips. */
  transparent?: boolean
  /** Shows something else of the clips than their pictures, for work in other programs. */
  renderPass?: RenderPass
  /**
   * Set by the host in HDR films with HDR footage. Pages show that darker than all else, which must be as dark for a film
   * that brings all of it back to its light: by how much, for brightness in equal steps from black to white.
   */
  paperShades?: number[]
  /** Set by the host where pictures move with the sound: the pages of a film hear nothing else. */
  soundAddress?: string
}

/**
 * "normal": which way surfaces look; "ao": the shade that clips throw on what lies close; "shadow": the shadows that
 * people gave them; "depth": the nearer, the lighter.
 */
export type RenderPass = 'normal' | 'ao' | 'shadow' | 'depth'
