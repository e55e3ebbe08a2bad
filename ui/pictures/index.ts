export * from './fit'
export * from './load'
export * from './mediaThumbnail'
export * from './thumbnails'
