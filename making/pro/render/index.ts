export { type RenderedVideo, type RenderOptions, renderProject, renderTimelineVideo } from './render'
