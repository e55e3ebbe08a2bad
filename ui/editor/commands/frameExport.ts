/*
 * Exports the picture at one point in time through a function that is handed in from outside, and
 * reports a failed export as a message.
 */
import { messageOf } from '@/common/basics'
import type { EditorState } from '@/common/project'
import type { CommandArgs, CommandContext } from './context'

type FrameExporter = (state: EditorState, time: number) => Promise<unknown>

let exportFrame: FrameExporter | null = null

/** The export part of the editor brings it; until then the command is off. */
export function setFrameExporter(exporter: FrameExporter) {
  exportFrame = exporter
}

export const hasFrameExporter = () => exportFrame !== null

export function runExportFrame({ playhead, getState, ui }: CommandContext, args: CommandArgs) {
  const state = getState()
  // The clock's time wins over the one in the arguments, and that over the stored position; a time
  // of 0 counts as given.
  const time = playhead?.getTime() ?? args.time ?? state.playheadPosition ?? 0
  exportFrame?.(state, time).catch((error: unknown) => {
    const text = `Einzelbild-Export fehlgeschlagen: ${messageOf(error)}`
    if (ui?.toastError) ui.toastError(text)
    else console.warn('[commands]', text)
  })
}
