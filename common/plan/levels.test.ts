import { expect, test } from 'vitest'
import { changedAlone } from '@/common/editing'
import { createEditorState, emptyTrack, type TimelineClip } from '@/common/project'
import { heardAsMade, loudnessOf } from './levels'

test.each([0, 30, 60])(
  'A new film is heard on a track with a level of %s, and the one before stays as loud',
  (gauge) => {
    const clips = ['old', 'new'].map(
      (id, i) => ({ id, type: 'video', start: 2 * i, duration: 2 }) as TimelineClip,
    )
    const track = { ...emptyTrack({ id: 't', name: 'Main Track', type: 'video' }), gauge, clips }
    const state = { ...createEditorState(), tracks: [track] }
    const now = changedAlone(state, heardAsMade(state, new Map([['new', 100]]), 2))
    expect(loudnessOf(now).get('old')).toBeCloseTo(gauge)
    expect(loudnessOf(now).get('new')).toBeCloseTo(100)
    expect(now.trackControls.t?.volume).toBeLessThanOrEqual(200)
  },
)
