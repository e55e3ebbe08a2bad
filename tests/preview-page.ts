import type { EditorState } from '@/common/project'
import type { PreviewExportApi } from '@/ui/editor/preview'
import type { PlayheadClock } from '@/ui/editor/state'

declare global {
  /** Offered by the development page of the preview. */
  var preview: {
    clock: PlayheadClock
    api: PreviewExportApi
    show(state: Partial<EditorState>, exportMode?: boolean): void
    /** Changes the state without a pause. */
    change(state: Partial<EditorState>): void
    seek(time: number): void
    /** What is drawn now can be photographed. */
    onScreen(): Promise<void>
    /** What is played from `from` on for some seconds: samples of both channels, and the timeline time of the first. */
    listen(from: number, seconds: number): Promise<{ at: number; rate: number; channels: number[][] }>
  }
}
