import { handleAnswering } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'

/** Stretches, frames and sound of media files. */
export function registerExtractionHandlers() {
  handleAnswering('ffmpeg:extractTimelineAudio', (_, clips, options) =>
    ffmpegHandler.extractTimelineAudio(clips, options ?? {}),
  )
  handleAnswering('ffmpeg:extractFrame', (_, path, options) =>
    ffmpegHandler.extractFrame(path, options ?? {}),
  )
  handleAnswering('ffmpeg:extractAudioClip', (_, path, options) =>
    ffmpegHandler.extractAudioClip(path, options ?? {}),
  )
  handleAnswering('ffmpeg:extractVideoClip', (_, path, options) =>
    ffmpegHandler.extractVideoClip(path, options ?? {}),
  )
  handleAnswering('ffmpeg:joinVideoChunks', (_, paths, options) =>
    ffmpegHandler.joinVideoChunks(paths, options ?? {}),
  )
  handleAnswering('ffmpeg:deinterlaceIfNeeded', (_, path) => ffmpegHandler.deinterlaceIfNeeded(path))
}
