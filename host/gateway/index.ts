import { handleJob } from '@/host/handlers'
import { postForm } from './post'

export function registerGatewayHandlers() {
  handleJob('gateway:post', postForm)
}
