import type { ActionType } from '../reducer/table'

/** Changes that fail when the timeline stays as it is; all others may repeat what is so already. */
export const MUST_CHANGE: ReadonlySet<string> = new Set<ActionType>([
  'ADD_CLIP_TO_TRACK',
  'ADD_EFFECT_KEYFRAME',
  'ADD_TRACK',
  'DELETE_CLIP',
  'EXTRACT_RANGE',
  'HEAL_THROUGH_EDIT',
  'LIFT_RANGE',
  'MERGE_CLIPS',
  'MOVE_CLIP_BETWEEN_TRACKS',
  'REMOVE_EFFECT_INSTANCE',
  'SPLIT_ALL_AT_TIME',
  'SPLIT_CLIP',
])

/** What a payload names, and what it is called when it is missing. */
export const NAMED = [
  ['clipId', 'clip', 'CLIP_NOT_FOUND'],
  ['trackId', 'track', 'TRACK_NOT_FOUND'],
] as const
