import { failed, isPlainFileName } from '@/host/ground'
import { handleAnswering, handleForPage, notifyPages } from '@/host/handlers'
import { audioConformer, ffmpegHandler, missingFrom } from '@/host/media'
import { validatePath } from '@/host/paths'
import { refusalToWrite } from '@/host/projects'
import { ensureToolkit } from './frames'

/** Facts and measurements of media files, and sound made ready for smooth playback. */
export function registerProbeHandlers() {
  handleForPage('ffmpeg:missingFrom', async (_, path) => ({
    success: true,
    from: await missingFrom(await validatePath(path)),
  }))
  handleForPage('ffmpeg:getMetadata', async (_, path) =>
    ffmpegHandler.getVideoMetadata(await validatePath(path)),
  )
  handleForPage('ffmpeg:normalizeAudio', async (_, path, options) =>
    ffmpegHandler.normalizeAudio(await validatePath(path), options ?? {}),
  )

  handleAnswering('audio:needsConform', async (_, path) => {
    console.log('[IPC] Checking audio conform:', path)
    try {
      await ensureToolkit()
      return ffmpegHandler.needsAudioConform(await ffmpegHandler.getVideoMetadata(path))
    } catch (error) {
      console.error('[IPC] Error checking audio conform:', error)
      return { needsConform: false, reason: null }
    }
  })
  handleAnswering('audio:conform', async (_, mediaId, inputPath, projectPath) => {
    console.log('[IPC] Conforming audio:', mediaId, inputPath)
    const project = await validatePath(projectPath)
    if (!isPlainFileName(mediaId)) return failed('Invalid media identifier')
    const refusal = await refusalToWrite(project)
    if (refusal) return refusal
    return audioConformer.conform(mediaId, inputPath, project, (percent: number) =>
      notifyPages('audio:conformProgress', { mediaId, percent }),
    )
  })
}
