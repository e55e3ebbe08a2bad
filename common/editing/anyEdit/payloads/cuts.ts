import { MEDIA } from '../film'
import type { Payloads } from '../things'

export const CUTS: Payloads = {
  ADD_CLIPS_BATCH: ({ one }) => ({
    mediaItems: MEDIA,
    placement: one(['sequential', 'atPlayhead', 'atMarkers'] as const),
    transition: 'crossDissolve',
  }),
  MERGE_CLIPS: ({ clipId, next }) => ({ clipIds: [clipId, next] }),
  BATCH_REPLACE_TEXT: ({ one }) => ({ search: 't', replace: one(['T', 'u']) }),
  ADD_CLIP_TO_TRACK: ({ trackId, newClip }) => ({ trackId, clip: newClip() }),
  ADD_CLIP: ({ trackId, newClip, one }) => ({ trackId: one([trackId, null]), clip: newClip() }),
  ADD_MEDIA_TO_TIMELINE: ({ mediaId }) => ({ mediaId }),
  ADD_PRECOMP_CLIP: ({ trackId, time }) => ({ trackId, compositionId: 'comp', start: time(20) }),
  ADD_TONE_CLIP: ({ time }) => ({ start: time(20) }),
  DUPLICATE_CLIP: ({ one, clipId }) => one([undefined, { clipId }]),
  PASTE_CLIPS: ({ time }) => ({ pasteTime: time(30) }),
  REPLACE_CLIP_SOURCE: ({ clipId }) => ({ clipId, newMediaId: 'm', newUrl: 'local-media://m' }),
  EXTRACT_AUDIO_FROM_CLIP: ({ clipId }) => ({ clipId }),
  CREATE_COMPOSITION: ({ id }) => ({ id: id('comp'), name: 'Neu' }),
  RENAME_COMPOSITION: ({ compositionId, id }) => ({ compositionId, name: id('Name') }),
  DELETE_COMPOSITION: ({ compositionId }) => ({ compositionId }),
  SET_ACTIVE_COMPOSITION: ({ compositionId }) => ({ compositionId }),
  CLOSE_COMPOSITION_TAB: ({ compositionId }) => ({ compositionId }),
  OPEN_PRECOMP: ({ compositionId }) => ({ compositionId }),
  CLOSE_PRECOMP: () => undefined,
  FLATTEN_COMPOSITION: ({ clipId }) => ({ clipId }),
  SPLIT_CLIP: ({ clipId, found, time }) => ({ clipId, splitTime: found.start + time(6) }),
  SPLIT_ALL_AT_TIME: ({ time }) => ({ time: time(20) }),
  DELETE_CLIP: ({ clipId, one }) => ({ clipId, forceRipple: one([undefined, true, false]) }),
  DELETE_SELECTED_CLIPS: ({ clipIds, one }) => ({ clipIds, forceRipple: one([undefined, true, false]) }),
  CLOSE_GAP: ({ home, found }) => ({ trackId: home.id, time: found.start - 1 / 60 }),
  LIFT_RANGE: ({ time }) => ({ inTime: time(10), outTime: 10 + time(6) }),
  EXTRACT_RANGE: ({ time }) => ({ inTime: time(10), outTime: 10 + time(6) }),
  HEAL_THROUGH_EDIT: ({ clipId, next }) => ({ leftClipId: clipId, rightClipId: next }),
  FREEZE_FRAME: ({ clipId, found, time }) => ({ clipId, freezeTime: found.start + time(3), duration: 2 }),
  MOVE_CLIP: ({ clipId, time, one, anyClip }) => ({
    clipId,
    newStart: time(25),
    beforeClipId: one([undefined, undefined, null, anyClip()]),
    intoGap: one([false, false, true]),
  }),
  MOVE_ALONG: ({ clipIds, time }) => ({ moves: clipIds.map((clipId) => ({ clipId, newStart: time(25) })) }),
  NUDGE_CLIPS: ({ clipIds, one }) => ({ clipIds, by: one([-1, -1 / 30, 1 / 30, 1]) }),
  MOVE_CLIP_BETWEEN_TRACKS: ({ clipId, laneId, time }) => ({
    clipId,
    targetTrackId: laneId,
    newStart: time(25),
  }),
  INSERT_TRACK_AND_MOVE_CLIP: ({ clipId, newTrack, time }) => ({
    clipId,
    newTrack: newTrack(),
    insertIndex: 0,
    newStart: time(25),
  }),
  CREATE_MULTICAM_SEQUENCE: ({ clipIds }) => ({ clipIds }),
  START_MULTICAM_RECORDING: () => undefined,
  RECORD_MULTICAM_CUT: ({ time }) => ({ splitTime: time(9), newMediaId: 'm', trackId: null }),
  SET_MULTICAM_CROSSFADE_SETTINGS: ({ below }) => ({ frames: below(20) }),
  FLATTEN_MULTICAM: ({ compositionId }) => ({ compositionId }),
  PRECOMPOSE_CLIPS: ({ clipIds, id }) => ({ clipIds, name: id('Komposition') }),
  UPDATE_CLIP_REVERSED: ({ clipId, below }) => ({ clipId, isReversed: below(2) === 1 }),
  SET_PARENT_CLIP: ({ clipId, anyClip, one }) => ({ clipId, parentClipId: one([null, anyClip()]) }),
  REPLACE_WITH_RENDER: ({ clipId }) => ({ clipId, mediaId: 'm', format: 'mp4' }),
  RESTORE_RENDERED_CLIP: ({ clipId }) => ({ clipId }),
  GROUP_CLIPS: ({ clipIds }) => ({ clipIds }),
  UNGROUP_CLIPS: ({ clipIds }) => ({ clipIds }),
  LINK_CLIPS: ({ clipId, anyClip }) => ({ clipId1: clipId, clipId2: anyClip() }),
  UNLINK_CLIPS: ({ clipId }) => ({ clipId }),
  INSERT_FROM_SOURCE: ({ mediaId, time }) => ({ mediaId, targetTime: time(20) }),
  OVERWRITE_FROM_SOURCE: ({ mediaId, time }) => ({ mediaId, targetTime: time(20) }),
  PANCAKE_INSERT_CLIP: ({ trackId, time }) => ({
    sourceCompId: 'comp',
    sourceClipId: 'inner',
    targetTrackId: trackId,
    targetTime: time(20),
  }),
  PANCAKE_OVERWRITE_CLIP: ({ trackId, time }) => ({
    sourceCompId: 'comp',
    sourceClipId: 'inner',
    targetTrackId: trackId,
    targetTime: time(20),
  }),
  UPDATE_CLIP_SPEED: ({ clipId, one }) => ({
    clipId,
    speed: one([
      ...[0.5, 1, 2, 4].map((rate) => ({ mode: 'standard' as const, rate })),
      ...['hero', 'flash-in'].map((type) => ({ mode: 'effect' as const, effect: { type } })),
    ]),
  }),
  TRIM_CLIP: ({ clipId, longest, one, time }) =>
    one([
      { clipId, newDuration: Math.max(0.1, time(longest)) },
      { clipId, delta: time(4) - 2 },
    ]),
  TRIM_CLIP_LEFT: ({ clipId, time }) => ({ clipId, delta: time(4) - 2 }),
  TRIM_CLIP_FULL: ({ clipId, found, longest, time }) => {
    const newDuration = Math.max(0.1, time(longest))
    return {
      clipId,
      newStart: found.start,
      newDuration,
      newInPoint: 1,
      newOutPoint: 1 + newDuration,
    }
  },
  RIPPLE_TRIM_CLIP: ({ clipId, time }) => {
    const newDuration = 0.1 + time(6)
    return { clipId, newDuration, newInPoint: 1, newOutPoint: 1 + newDuration }
  },
  RIPPLE_TRIM_START: ({ clipId, time }) => {
    const newDuration = 0.1 + time(6)
    return { clipId, newDuration, newInPoint: 1, newOutPoint: 1 + newDuration }
  },
  TRIM_AWAY_BEFORE: ({ clipId, found, time }) => ({ clipId, time: found.start + time(found.duration) }),
  TRIM_AWAY_BEHIND: ({ clipId, found, time }) => ({ clipId, time: found.start + time(found.duration) }),
  ROLL_EDIT: ({ clipId, next, time }) => ({ leftClipId: clipId, rightClipId: next, delta: time(4) - 2 }),
  SLIP_CLIP: ({ clipId, time }) => ({ clipId, slipAmount: time(8) - 4 }),
  SLIDE_CLIP: ({ clipId, time }) => ({ clipId, slideAmount: time(8) - 4 }),
  EXTEND_EDIT: ({ clipId, one }) => ({ clipId, direction: one(['left', 'right'] as const) }),
}
