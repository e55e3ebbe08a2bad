export { type CaptionRequest, captionActions, type WordsByMedia, wordsOfAnalysis } from './captions'
export { readableTextActions } from './contrast'
export * from './gateway'
export { type RenderedVideo, renderProject, renderTimelineVideo } from './render'
