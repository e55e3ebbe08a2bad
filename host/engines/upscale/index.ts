/*
 * Offers the upscaler to callers through three handlers: one tells whether it can run, one
 * cancels, one enlarges a clip into a temporary file. Jobs run under one shared name, so
 * cancelling needs no id.
 */
import { rm } from 'node:fs/promises'
import { cancelNamed, failed, runNamed } from '@/host/ground'
import { handle } from '@/host/handlers'
import { resolveFfmpegPath, tempPath } from '@/host/media'
import { available } from './paths'
import { run } from './worker'

const JOB = 'upscale'

export function registerUpscaleHandlers() {
  handle('ffmpeg:upscaleAvailable', available)
  handle('ffmpeg:cancelUpscale', () => cancelNamed(JOB))
  handle('ffmpeg:upscaleStream', async (sender, job) => {
    const path = tempPath('upstream', '.mp4')
    try {
      const work = (signal: AbortSignal) =>
        run(
          { ...job, dst: path },
          {
            ffmpeg: resolveFfmpegPath(),
            onProgress: (progress) => sender.notify('ffmpeg:upscaleProgress', progress),
            signal,
          },
        )
      const done = await runNamed(JOB, work, sender.gone)
      return { success: true as const, path, ...done }
    } catch (error) {
      // A failed or cancelled job may leave part of a file. An error while deleting it is
      // swallowed, so the caller gets the job's own error.
      await rm(path, { force: true }).catch(() => {})
      return failed(error)
    }
  })
}
