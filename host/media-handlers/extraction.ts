import { handleForPage, handleJob } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'

/** Stretches, frames and sound of media files. */
export function registerExtractionHandlers() {
  handleForPage('ffmpeg:extractTimelineAudio', (_, clips, options) =>
    ffmpegHandler.extractTimelineAudio(clips, options ?? {}),
  )
  handleForPage('ffmpeg:extractFrame', (_, path, options) => ffmpegHandler.extractFrame(path, options ?? {}))
  handleForPage('ffmpeg:frameStrip', (_, path, options) => ffmpegHandler.frameStrip(path, options))
  handleForPage('ffmpeg:extractAudioClip', (_, path, options) =>
    ffmpegHandler.extractAudioClip(path, options ?? {}),
  )
  handleJob('ffmpeg:otherSounds', ({ path, outputs }, steps) =>
    ffmpegHandler.otherSounds(path, outputs, steps),
  )
  handleForPage('ffmpeg:extractVideoClip', (_, path, options) =>
    ffmpegHandler.extractVideoClip(path, options ?? {}),
  )
  handleForPage('ffmpeg:joinVideoChunks', (_, paths, options) =>
    ffmpegHandler.joinVideoChunks(paths, options ?? {}),
  )
  handleForPage('ffmpeg:deinterlaceIfNeeded', (_, path) => ffmpegHandler.deinterlaceIfNeeded(path))
}
