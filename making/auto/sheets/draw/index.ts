export type { DrawOptions, StyleFrame } from './options'
export * from './sheets'
export * from './views'
