export * from './activeClips'
export * from './placement'
export * from './sourceTime'
export * from './transitions'
