export { TimelinePanel, type TimelinePanelProps } from './panel/timeline-panel'
