export * from './fit'
export * from './load'
export * from './media-thumbnail'
export * from './thumbnails'
