export * from './autoOrient'
export * from './engine'
export * from './sample'
export * from './timeRemap'
