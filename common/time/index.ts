export * from './ticks'
export * from './timecode'
