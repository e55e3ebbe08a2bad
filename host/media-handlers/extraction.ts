import { handle, handleAnswering } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'

/** Stretches, frames and sound of media files. */
export function registerExtractionHandlers() {
  handleAnswering('encode:extractTimelineAudio', (_, clips, options) =>
    ffmpegHandler.extractTimelineAudio(clips, options ?? {}),
  )
  handleAnswering('encode:extractFrame', (_, path, options) =>
    ffmpegHandler.extractFrame(path, options ?? {}),
  )
  handleAnswering('encode:extractAudioClip', (_, path, options) =>
    ffmpegHandler.extractAudioClip(path, options ?? {}),
  )
  handleAnswering('encode:extractVideoClip', (_, path, options) =>
    ffmpegHandler.extractVideoClip(path, options ?? {}),
  )
  handleAnswering('encode:joinVideoChunks', (_, paths, options) =>
    ffmpegHandler.joinVideoChunks(paths, options ?? {}),
  )
  handleAnswering('encode:deinterlaceIfNeeded', (_, path) => ffmpegHandler.deinterlaceIfNeeded(path))

  // Pages ask before they offer it; this host has no upscaler.
  handle('encode:upscaleAvailable', () => false)
}
