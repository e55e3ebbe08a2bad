export { TimelinePanel, type TimelinePanelProps } from './panel/timeline-panel'
export { Timeline } from './timeline'
export { TimelineToolbar } from './toolbar/timeline-toolbar'
