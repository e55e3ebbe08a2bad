import type { CanvasSettings, EditorState, MediaItem, TimelineTrack } from '@/common/project'
import type { ClockAnchor } from '@/ui/editor/state'
import type { ReadSound } from '../audio/timelineSound'

/** How an export steps through the preview. */
export interface PreviewExportApi {
  /**
   * Resolves when everything that is visible at the panel's time is drawn. Unless told otherwise it also waits
   * until that has come on the screen. Fails when a clip can't be drawn. Nobody waits for the clips `without`.
   */
  settle(options?: { untilShown?: boolean; without?: ReadonlySet<string> }): Promise<void>
  /** Ids of effects that could not be drawn so far. */
  undrawnEffects(): string[]
  /** Makes graphic clips draw afresh, such as after their fonts have come. */
  invalidateGraphics(): void
}

export interface PreviewPanelProps {
  /** Timeline seconds. */
  currentTime: number
  playing: boolean
  /** Below 0 while shuttling backwards. */
  playbackRate?: number
  getClockAnchor?: () => ClockAnchor | null
  tracks: TimelineTrack[]
  media: MediaItem[]
  /** Absent where an audience only watches: it sees no marks of the editor. */
  onSeek?: (time: number) => void
  onPlay?: () => void
  onPause?: () => void
  fps?: number
  canvasSettings?: Partial<CanvasSettings> | null
  effectsPreview?: EditorState['effectsPreview'] | null
  externalSelectedClipId?: string | null
  registerExportApi?: (api: PreviewExportApi) => void
  /** Draws for a film: originals, exact frames, and no marks of the editor. */
  exportMode?: boolean
  /** Has every clip drawn by itself, also in space and without looks over it, for whoever paints them anew. */
  drawsApart?: boolean
  /** What moves with the sound hears it from here, on pages that can't ask the host. */
  readSound?: ReadSound
}
