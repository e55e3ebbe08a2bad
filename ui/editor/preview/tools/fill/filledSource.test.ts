import { expect, test } from 'vitest'
import { editorReducer } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import { createEditorState, emptyTrack, type MediaItem, type TimelineClip } from '@/common/project'
import { filledSourceActions } from './filledSource'

const medium = (id: string, more?: Partial<MediaItem>): MediaItem => ({
  id,
  name: id,
  type: 'video',
  ...more,
})

test('a clip from which something was removed keeps the looks of its medium and stays steady', () => {
  const masterClipEffects = [createEffectInstance('sepia')!]
  const shaky = { translateX: 5, translateY: 0, rotation: 0, scaleX: 1, scaleY: 1 }
  const clip: TimelineClip = {
    id: 'c',
    type: 'video',
    mediaId: 'film',
    start: 10,
    duration: 2,
    inPoint: 3,
    outPoint: 5,
    stabilization: { status: 'applied', cropRect: null, corrections: [{ ...shaky, time: 4 }] },
  }
  const [film, filled] = [medium('film', { masterClipEffects }), medium('filled')]
  const state = {
    ...createEditorState(),
    media: [film, filled],
    tracks: [{ ...emptyTrack({ id: 't', name: 'V1', type: 'video' }), clips: [clip] }],
  }

  const after = filledSourceActions(clip, film, filled, { start: 2.5, seconds: 3 }).reduce(
    editorReducer,
    state,
  )

  expect(after.media.find(({ id }) => id === 'filled')).toMatchObject({ masterClipEffects })
  expect(after.tracks[0]!.clips[0]).toMatchObject({
    mediaId: 'filled',
    inPoint: 0.5,
    outPoint: 2.5,
    duration: 2,
    stabilization: { status: 'applied', corrections: [{ time: 1.5, translateX: 5 }] },
  })
})
