export * from './fit'
export * from './load'
export * from './thumbnails'
