export { EditorLayout, type EditorLayoutProps } from './EditorLayout'
export { capturePreviewFrame, isDrawableMedia } from './monitor/capture'
