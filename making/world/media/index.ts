export * from './persistBlob'
export * from './persistFile'
export * from './sendable'
