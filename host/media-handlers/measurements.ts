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
  handleForPage('ffmpeg:probeAudio', (_, path) => ffmpegHandler.probeAudio(validatePath(path)))
  handleForPage('ffmpeg:measureMotion', (_, path, options) =>
    ffmpegHandler.measureMotion(validatePath(path), options ?? {}),
  )
  handleForPage('ffmpeg:measurePictureBox', (_, path, options) =>
    ffmpegHandler.measurePictureBox(validatePath(path), options ?? {}),
  )
}
