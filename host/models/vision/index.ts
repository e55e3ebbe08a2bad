/*
 * Connects the vision channels to their functions. A question runs under a name made from its id,
 * which is how a later stop finds it.
 */
import { randomUUID } from 'node:crypto'
import { cancelNamed, runNamed } from '@/host/ground'
import { handle } from '@/host/handlers'
import { askAboutPictures } from './ask'
import { ensureModel } from './ensure'

export { modelNamed } from './settings'

const nameOf = (questionId: string) => `picture question ${questionId}`

/** The small model that judges pictures, and the bigger one for harder questions. */
export function registerVisionHandlers() {
  handle('vision:ensure', ensureModel)
  // Without an id the question gets a random name, so it cannot be stopped by `vision:stopAsking`.
  handle('vision:ask', (sender, question) =>
    runNamed(
      nameOf(question?.questionId ?? randomUUID()),
      (signal) => askAboutPictures(question, signal),
      sender.gone,
    ),
  )
  handle('vision:stopAsking', (_, questionId) => ({ stopped: cancelNamed(nameOf(questionId)) }))
}
