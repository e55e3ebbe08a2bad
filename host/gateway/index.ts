/*
 * Connects the gateway's jobs and checkpoint calls to their handlers, and clears out old files
 * once at registration.
 */
import { handle, handleAnswering, handleJob } from '@/host/handlers'
import { checkpointsFolder, readCheckpoint, writeCheckpoint } from './checkpoints'
import { uploadCopyOf } from './copies'
import { copiesFolder } from './copies/store'
import { postForm } from './post'
import { removeUnused } from './unused'

export function registerGatewayHandlers() {
  handleJob('gateway:post', postForm)
  handleJob('ffmpeg:transcodeForAnalysis', uploadCopyOf)
  handle('gateway:readCheckpoint', (_, key) => readCheckpoint(key))
  handleAnswering('gateway:writeCheckpoint', async (_, key, record) => {
    await writeCheckpoint(key, record)
    return { success: true }
  })
  // Not awaited, so registration doesn't wait for the disk; a folder that doesn't exist yet counts
  // as empty.
  for (const folder of [copiesFolder(), checkpointsFolder()]) void removeUnused(folder)
}
