import { handleJob } from '@/host/handlers'
import { removeOldCopies, uploadCopyOf } from './copies'
import { postForm } from './post'

export function registerGatewayHandlers() {
  handleJob('gateway:post', postForm)
  handleJob('ffmpeg:transcodeForAnalysis', uploadCopyOf)
  void removeOldCopies()
}
