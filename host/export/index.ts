export { warmIntraFromNowOn } from './intraWarm'
export { registerStillFrameHandler } from './stillFrame'
export { type ExportHost, registerWysiwygExportHandlers, stopExports } from './wysiwygIpc'
