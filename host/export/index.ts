export { type ExportHost, registerWysiwygExportHandlers, stopExports } from './wysiwygIpc'
