// Edits by chance, for every change that a project knows.
import type { EditorState } from '@/common/project'
import { type ActionType, actionWith, type EditorAction } from '../reducer/table'
import type { Chance } from './chance'
import { CUTS } from './payloads/cuts'
import { LOOKS } from './payloads/looks'
import { PROJECT } from './payloads/project'
import { type Payloads, type Things, thingsIn } from './things'

export { run } from '../testing'
export { type Chance, chance } from './chance'
export { faultsOf } from './faults'
export { film } from './film'

export const PAYLOADS: Payloads = { ...CUTS, ...LOOKS, ...PROJECT }

const TYPES = Object.keys(PAYLOADS) as ActionType[]

/** What a screen does in one go that changes the project like this, in a way that is possible in the state. */
export function anyEdit(state: EditorState, by: Chance, type = by.one(TYPES)): EditorAction[] {
  const payload = PAYLOADS[type] as (things: Things) => unknown
  const action = actionWith(type, payload(thingsIn(state, by)))
  // Clips behind a slower one make room.
  return type === 'UPDATE_CLIP_SPEED' ? [action, { type: 'CLEANUP_TRACK_OVERLAPS' }] : [action]
}
