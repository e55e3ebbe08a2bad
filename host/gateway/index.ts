import { handle, handleAnswering, handleJob } from '@/host/handlers'
import { readCheckpoint, removeOldCheckpoints, writeCheckpoint } from './checkpoints'
import { removeOldCopies, uploadCopyOf } from './copies'
import { postForm } from './post'

export function registerGatewayHandlers() {
  handleJob('gateway:post', postForm)
  handleJob('ffmpeg:transcodeForAnalysis', uploadCopyOf)
  handle('gateway:readCheckpoint', (_, key) => readCheckpoint(key))
  handleAnswering('gateway:writeCheckpoint', async (_, key, record) => {
    await writeCheckpoint(key, record)
    return { success: true }
  })
  void removeOldCopies()
  void removeOldCheckpoints()
}
