export * from './bezierMasks'
export * from './ClipMaskDefs'
export * from './shapeMask'
export * from './shapes'
