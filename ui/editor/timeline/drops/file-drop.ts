import type { MediaItem } from '@/common/project'
import { importMediaFiles } from '@/ui/editor/media'
import { globalToast } from '@/ui/shell/toast'
import type { Stage } from '../stage'
import { inOneStep } from '../transaction'
import { differingFormat } from './format-check'
import { appendMediaActions } from './place-media'

const isMedia = (file: File) => /^(video|audio|image)\//.test(file.type)

/** Imports files of the desktop and lays them one after another at the end of their track. */
export async function dropFiles(stage: Stage, files: readonly File[]): Promise<void> {
  const { editor } = stage
  const kept = files.filter(isMedia)
  if (!kept.length) {
    globalToast.warning('Die Timeline nimmt nur Videos, Töne und Bilder auf.')
    return
  }
  const place = (item: MediaItem) => {
    const state = editor.getState()
    inOneStep(editor, 'ADD_CLIP', appendMediaActions(state, item))
    stage.formatPrompt.set(stage.formatPrompt.get() ?? differingFormat(state, item))
  }
  for (const item of await importMediaFiles(kept, editor)) place(item)
}
