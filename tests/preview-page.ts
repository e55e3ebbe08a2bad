import type { EditorState } from '@/common/project'
import type { PreviewExportApi } from '@/ui/editor/preview'
import type { PlayheadClock } from '@/ui/editor/state'

declare global {
  /** Offered by the development page of the preview. */
  var preview: {
    clock: PlayheadClock
    api: PreviewExportApi
    show(state: Partial<EditorState>, exportMode?: boolean): void
    seek(time: number): void
  }
}
