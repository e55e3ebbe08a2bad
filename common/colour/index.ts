export * from './autoExposure'
export * from './keptLut'
export * from './lutFiles'
export * from './lutTable'
