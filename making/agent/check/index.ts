export { runTimelineCheck, type TimelineCheck } from './timelineCheck'
