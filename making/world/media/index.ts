export * from './persistBlob'
export * from './persistFile'
