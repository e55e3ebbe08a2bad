export { type Finished, finishingPasses, finishProject } from './passes'
export { type SharpPrefetch, sharpPrefetch } from './sharp'
export { writeThumbnail } from './thumbnail'
