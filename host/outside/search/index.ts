/*
 * Answers the app's searches for videos and pictures, and its questions about what was found. Each
 * channel hands its work to a module beside this one and wraps the result as a success. Questions
 * run under a name made from their id, so `webSearch:stopAsking` can end them from a separate
 * call.
 */
import { randomUUID } from 'node:crypto'
import { cancelNamed, runNamed } from '@/host/ground'
import { requireOutside } from '@/host/ground/http'
import { handle, handleAnswering, handleForPage } from '@/host/handlers'
import { modelNamed, releaseOllamaModels } from '@/host/models'
import { askLocally } from '../ask'
import { factsOf, readPage } from '../downloader'
import { findPictures } from './pictures'
import { readStoryboard } from './storyboard'
import { readSubtitles } from './subtitles'
import { findVideos } from './youtube'

/**
 * The prefix keeps questions apart from other named work, such as the link downloads.
 */
const questionName = (id: string) => `question ${id}`

/** Looks for videos and pictures, and at what is found; nothing is stored. */
export function registerWebSearchHandlers() {
  // `sender.gone` ends the search when nobody is left to receive it.
  handleForPage('webSearch:youtube', async (sender, query, options) => ({
    success: true as const,
    items: await findVideos(String(query ?? ''), options?.count, sender.gone),
  }))
  handleForPage('webSearch:videoInfo', async (_, url) => {
    // Has to come before `readPage`, which would already contact the address.
    await requireOutside(url)
    return { success: true as const, info: factsOf((await readPage(url)).page, url) }
  })
  handleForPage('webSearch:subtitles', async (_, url, options) => ({
    success: true as const,
    ...(await readSubtitles(url, options)),
  }))
  handleForPage('webSearch:storyboard', async (_, url) => ({
    success: true as const,
    board: await readStoryboard(url),
  }))
  handleAnswering('webSearch:images', async (_, query) => ({
    success: true as const,
    images: await findPictures(String(query ?? '')),
  }))
  handleAnswering(
    'webSearch:ask',
    (sender, question) =>
      runNamed(
        questionName(question.questionId ?? randomUUID()),
        (signal) => askLocally(question, signal),
        sender.gone,
      ),
    { missing: [] },
  )
  handle('webSearch:stopAsking', (_, questionId) => ({
    success: true as const,
    stopped: cancelNamed(questionName(questionId)),
  }))
  handle('webSearch:unload', async (_, models = []) => {
    // The asked names go through `modelNamed` before they are compared. With no names nothing
    // matches, so no model is picked for release.
    const { released, error } = await releaseOllamaModels((model) => models.map(modelNamed).includes(model))
    return error ? { success: false as const, error } : { success: true as const, unloaded: released }
  })
}
