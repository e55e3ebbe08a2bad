export { EditorLayout, type EditorLayoutProps } from './editor-layout'
export { capturePreviewFrame, isDrawableMedia } from './monitor/capture'
