import type { TimelineDesk } from '../../timeline/desk'

/** What the curves need to be changed. */
export type GraphDesk = Pick<TimelineDesk, 'compId' | 'fps' | 'run' | 'can' | 'getComp' | 'begin'>
