export * from './gray'
export * from './puppet'
export * from './textPaths'
export * from './warpMesh'
