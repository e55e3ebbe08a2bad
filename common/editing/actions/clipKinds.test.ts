/*
 * Runs the same edits on the clip kinds that the type tables list, so that a new kind is tested
 * for pulling, placing and merging without a case of its own.
 */
import { expect, test } from 'vitest'
import { type ClipType, clipTypesThatAre, clipTypesWhere, hasPlace, TRACK_KINDS } from '@/common/project'
import { effectClipsAt, visibleClipsAt } from '@/common/timeline'
import { clip, clipOf, project, run, track } from '../testing'

const kind = (type: ClipType) =>
  clip('A', 0, 5, { type, mediaId: null, originalDuration: 5, inPoint: 0, outPoint: 5, effectId: 'flash' })

test.each(clipTypesThatAre('endless'))('a clip of the kind %s can be pulled longer', (type) => {
  const state = project([track('v2', [kind(type)], { type: 'video' })])
  // 5 and 7 make 12, although the source is said to last 5: an endless kind is not held back by
  // it.
  const longer = run(state, { type: 'TRIM_CLIP', payload: { clipId: 'A', delta: 7 } })
  expect(clipOf(longer, 'A').duration).toBe(12)
})

test.each(clipTypesWhere(() => true))('a clip of the kind %s that nobody placed is seen or heard', (type) => {
  const state = run(project([]), { type: 'ADD_CLIP', payload: { clip: kind(type) } })
  const [made] = state.tracks
  expect(made?.name).toBe(`${TRACK_KINDS[made!.type].name} 1`)
  const seen = [
    ...visibleClipsAt({ ...state, mediaById: new Map() }, 1),
    ...effectClipsAt(state.tracks, 1),
  ].map(({ id }) => id)
  // Kinds with a place must show up at second 1, effects through effectClipsAt; what remains can
  // only be heard and must have got a sound track.
  const isSeen = hasPlace({ type }) || type === 'effect'
  expect(isSeen ? seen : made?.type).toEqual(isSeen ? ['A'] : 'audio')
})

test.each(clipTypesWhere(() => true))(
  'a clip of the kind %s that was cut in two can be put together',
  (type) => {
    const state = project([track('v2', [kind(type)], { type: 'video' })])
    const cut = run(state, { type: 'SPLIT_CLIP', payload: { clipId: 'A', splitTime: 2 } })
    const merged = run(cut, { type: 'MERGE_CLIPS', payload: { clipIds: ['A_a', 'A_b'] } })
    // Pieces of 2 and 3 seconds make 5 again.
    expect(merged.tracks[0]!.clips).toMatchObject([{ type, duration: 5, outPoint: 5 }])
  },
)
