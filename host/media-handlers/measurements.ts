import { handleAnswering } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { validatePath } from '@/host/paths'

/** What automatic edits want to know about pictures and sound. */
export function registerMeasurementHandlers() {
  handleAnswering('ffmpeg:audioOffset', (_, refPath, piecePath, options) =>
    ffmpegHandler.audioOffset(refPath, piecePath, options ?? {}),
  )
  handleAnswering('ffmpeg:pictureOffset', (_, refPath, piecePath, options) =>
    ffmpegHandler.pictureOffset(refPath, piecePath, options ?? {}),
  )
  handleAnswering('ffmpeg:shotStarts', (_, path, options) => ffmpegHandler.shotStarts(path, options ?? {}))

  handleAnswering('ffmpeg:measureLoudness', (_, path, stretch) =>
    ffmpegHandler.measureLoudness(path, stretch ?? {}),
  )
  handleAnswering('ffmpeg:probeAudio', (_, path) => ffmpegHandler.probeAudio(validatePath(path)))
  handleAnswering('ffmpeg:measureMotion', (_, path, options) =>
    ffmpegHandler.measureMotion(validatePath(path), options ?? {}),
  )
  handleAnswering('ffmpeg:measurePictureBox', (_, path, options) =>
    ffmpegHandler.measurePictureBox(validatePath(path), options ?? {}),
  )
}
