import { handle } from '@/host/handlers'
import { askAboutPictures } from './ask'
import { ensureModel } from './ensure'

export { modelNamed } from './settings'

/** The small model that judges pictures, and the bigger one for harder questions. */
export function registerVisionHandlers() {
  handle('vision:ensure', ensureModel)
  handle('vision:ask', (_sender, question) => askAboutPictures(question))
}
