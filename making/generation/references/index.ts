export { describeVideoAt } from './atPath'
export * from './describe'
export { referenceFilePath } from './filePath'
export { captureVideoThumbnail } from './mediaFacts'
