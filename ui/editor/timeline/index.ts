export { TimelinePanel, type TimelinePanelProps } from './panel/TimelinePanel'
export { Timeline } from './timeline'
export { TimelineToolbar } from './toolbar/TimelineToolbar'
