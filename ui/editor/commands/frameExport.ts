import type { EditorState } from '@/common/project'
import type { CommandArgs, CommandContext } from './context'

interface FrameExporter {
  exportCurrentFrame(state: EditorState, time: number): Promise<unknown>
}

let load: (() => Promise<FrameExporter>) | null = null

/** The export part of the editor says how its frame exporter is loaded; until then the command is off. */
export function setFrameExporter(loader: () => Promise<FrameExporter>) {
  load = loader
}

export const hasFrameExporter = () => load !== null

export function runExportFrame({ playhead, getState, ui }: CommandContext, args: CommandArgs) {
  const state = getState()
  const time = playhead?.getTime() ?? playhead?.currentTime ?? args.time ?? state.playheadPosition ?? 0
  load?.()
    .then((exporter) => exporter.exportCurrentFrame(state, time))
    .catch((error: unknown) => {
      const text = `Einzelbild-Export fehlgeschlagen: ${error instanceof Error ? error.message : error}`
      if (ui?.toastError) ui.toastError(text)
      else console.warn('[commands]', text)
    })
}
