export { describeVideoAt } from './atPath'
export * from './describe'
export { referenceFilePath } from './filePath'
export type * from './types'
