export { findChromium, startShell } from './chromium'
export type { RouteHandler, Shell, ShellOptions, ShellWindow, WindowOptions } from './types'
