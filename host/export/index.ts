export { warmIntraFromNowOn } from './intraWarm'
export { registerStillFrameHandler } from './stillFrame'
export { type CaptureEvent, isBusy, runCaptureExclusive } from './wysiwygEngine'
export { type ExportHost, registerWysiwygExportHandlers, stopExports } from './wysiwygIpc'
