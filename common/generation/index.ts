export * from './durations'
export * from './videoTypes'
