export * from './animators'
export * from './fields'
export * from './selectors'
export * from './style'
