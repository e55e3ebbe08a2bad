import { handleForPage } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { validatePath } from '@/host/paths'

/** What automatic edits want to know about pictures and sound. */
export function registerMeasurementHandlers() {
  handleForPage('ffmpeg:audioOffset', (_, refPath, piecePath, options) =>
    ffmpegHandler.audioOffset(refPath, piecePath, options ?? {}),
  )
  handleForPage('ffmpeg:pictureOffset', (_, refPath, piecePath, options) =>
    ffmpegHandler.pictureOffset(refPath, piecePath, options ?? {}),
  )
  handleForPage('ffmpeg:shotStarts', (_, path, options) => ffmpegHandler.shotStarts(path, options ?? {}))

  handleForPage('ffmpeg:measureLoudness', (_, path, stretch) =>
    ffmpegHandler.measureLoudness(path, stretch ?? {}),
  )
  handleForPage('ffmpeg:probeAudio', async (_, path) => ffmpegHandler.probeAudio(await validatePath(path)))
  handleForPage('ffmpeg:measureMotion', async (_, path, options) =>
    ffmpegHandler.measureMotion(await validatePath(path), options ?? {}),
  )
  handleForPage('ffmpeg:measurePictureBox', async (_, path, options) =>
    ffmpegHandler.measurePictureBox(await validatePath(path), options ?? {}),
  )
}
