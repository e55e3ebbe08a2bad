export * from './activeClips'
export * from './sourceTime'
export * from './transitions'
