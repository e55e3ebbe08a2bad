import { importMediaFiles } from '@/ui/editor/media'
import { globalToast } from '@/ui/shell/toast'
import type { Stage } from '../stage'
import { differingFormat } from './formatCheck'
import { appendMediaActions } from './placeMedia'

const isMedia = (file: File) => /^(video|audio|image)\//.test(file.type)

/** Imports files of the desktop and lays them one after another at the end of their track. */
export async function dropFiles(stage: Stage, files: readonly File[]): Promise<void> {
  const { editor } = stage
  const kept = files.filter(isMedia)
  if (!kept.length) {
    globalToast.warning('Die Timeline nimmt nur Videos, Töne und Bilder auf.')
    return
  }
  const items = await importMediaFiles(kept, editor)
  // One drop, one undo.
  editor.inOneStep(() => {
    for (const item of items) {
      const state = editor.getState()
      for (const action of appendMediaActions(state, item)) editor.dispatch(action)
      stage.formatPrompt.set(stage.formatPrompt.get() ?? differingFormat(state, item))
    }
  })
}
