export * from './gray'
export * from './puppet'
export * from './text-paths'
export * from './warp-mesh'
