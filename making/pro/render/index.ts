export { type RenderedVideo, renderProject, renderTimelineVideo } from './render'
