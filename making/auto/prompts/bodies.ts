import { shotStateSentence, stateLine } from '../bodies/describe'
import type { Seen } from './seen'

/** How everybody is at the first or the last picture. */
export const shotStateOf = ({ shot, byId }: Seen, moment: 'start' | 'end'): string =>
  stateLine(shot, moment, (id) => byId.get(id)?.name)

/** The same for a clip, with what changes in it. */
export const shotStatesOf = ({ shot, byId }: Seen): string =>
  shotStateSentence(shot, (id) => byId.get(id)?.name)
