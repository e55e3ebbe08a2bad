export * from './frames'
export * from './ticks'
export * from './timecode'
