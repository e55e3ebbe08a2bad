/*
 * Answers requests to store, read and create the cover picture of a project. Storing decodes a
 * data URL and replaces the cover file, while the other two return a picture as a data URL through
 * `readPicture`. Creating takes the frame at time 0 of the first video found and hands it back;
 * the handler does not itself store it as the cover.
 */
import { writeFile } from 'node:fs/promises'
import { failed, readWholeFile, replaceFile } from '@/host/ground'
import { handleAnswering } from '@/host/handlers'
import { cacheManager } from '@/host/media'
import { validatePath } from '@/host/paths'
import { refusalToWrite } from '@/host/projects'
import { findFirstVideo } from './firstVideo'
import { coverPath } from './place'

export { writeProjectCover } from './writeCover'

async function readPicture(path: string): Promise<string | null> {
  // An empty file gives null, which both callers report as a failure instead of passing on an
  // empty picture.
  const bytes = await readWholeFile(await validatePath(path))
  return bytes.length > 0 ? `data:image/jpeg;base64,${bytes.toString('base64')}` : null
}

export function registerCoverHandlers() {
  handleAnswering('project:setThumbnail', async (_, projectPath, imageDataUrl) => {
    const path = coverPath(await validatePath(projectPath))
    // Without a match `data` stays undefined. That covers an empty payload, as `.+` needs a
    // character, and a missing argument, which `String` turns into plain text.
    const [, data] = /^data:image\/\w+;base64,(.+)$/.exec(String(imageDataUrl)) ?? []
    if (!data) return failed('Invalid image data URL')
    // Asked before anything is written; a refusal goes back to the page unchanged.
    const refusal = await refusalToWrite(projectPath)
    if (refusal) return refusal

    await replaceFile(path, (part) => writeFile(part, Buffer.from(data, 'base64')))
    console.log('[IPC] Thumbnail saved to:', path)
    return { success: true as const, path }
  })

  handleAnswering('project:getThumbnail', async (_, projectPath) => {
    try {
      const dataUrl = await readPicture(coverPath(projectPath))
      return dataUrl ? { success: true as const, dataUrl } : failed('Thumbnail is empty')
    } catch (error) {
      // Most new projects have none: nothing to report.
      return failed(error)
    }
  })

  handleAnswering('project:generateFirstFrameThumbnail', async (_, projectPath) => {
    const video = await findFirstVideo(projectPath)
    if (!video) return failed('No video found in project')
    const frame = await cacheManager.generateThumbnail(projectPath, 'project_cover', video, 0)
    if (!frame.success) return frame
    const dataUrl = await readPicture(frame.path)
    return dataUrl ? { success: true as const, dataUrl } : failed('Thumbnail is empty')
  })
}
