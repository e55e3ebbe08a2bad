export * from './describe'
export { captureVideoThumbnail } from './mediaFacts'
