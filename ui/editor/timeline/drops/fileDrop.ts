import { importMediaFiles } from '@/ui/editor/media'
import type { Stage } from '../stage'
import { differingFormat } from './formatCheck'
import { appendMediaActions } from './placeMedia'

/**
 * Imports files of the desktop and lays media one after another at the end of their track. Templates and animations
 * become clips by themselves.
 */
export async function dropFiles(stage: Stage, files: readonly File[]): Promise<void> {
  const { editor } = stage
  const items = await importMediaFiles(files, editor)
  // One drop, one undo.
  editor.inOneStep(() => {
    for (const item of items) {
      const state = editor.getState()
      for (const action of appendMediaActions(state, item)) editor.dispatch(action)
      stage.formatPrompt.set(stage.formatPrompt.get() ?? differingFormat(state, item))
    }
  })
}
