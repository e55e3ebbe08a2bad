export type { DrawOptions, ReferencePack, StyleFrame } from './options'
export * from './sheets'
export * from './views'
