export { findChromium } from './chromium'
export { startShell } from './shell'
export type * from './types'
