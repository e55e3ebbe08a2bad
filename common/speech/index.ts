export * from './delivery'
export * from './languages'
export * from './ordinals'
