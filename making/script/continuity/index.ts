export * from './placeMemory'
export * from './references'
export * from './world'
