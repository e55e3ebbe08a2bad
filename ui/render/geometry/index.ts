export * from './gray'
export * from './puppet'
export * from './warp-mesh'
