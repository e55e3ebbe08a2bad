export type { RequestOptions } from './request'
export { createServer, type LocalServer, type ServerSettings } from './server'
export { EngineError, type Launch, type SidecarMessage, type SidecarWords } from './settings'
export { Sidecar } from './sidecar'
