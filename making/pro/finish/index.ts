export { finishProject } from './finishProject'
export { type Finished, finishingPasses } from './passes'
export { type SharpPrefetch, sharpPrefetch } from './sharp'
export { writeThumbnail } from './thumbnail'
