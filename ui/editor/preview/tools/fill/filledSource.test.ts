import { expect, test } from 'vitest'
import { editorReducer } from '@/common/editing'
import { createEffectInstance } from '@/common/editing/effects'
import { createEditorState, emptyTrack, type MediaItem, type TimelineClip } from '@/common/project'
import { filledPieces } from './filledSource'

const medium = (id: string, more?: Partial<MediaItem>): MediaItem => ({
  id,
  name: id,
  type: 'video',
  path: `/${id}.mp4`,
  ...more,
})

test('a clip from which something was removed, also when it was cut meanwhile, keeps the looks of its medium and stays steady', () => {
  const changeOf = { mediaId: 'street', from: 20, tool: 'object-remove' }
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
  const [film, filled] = [medium('film', { masterClipEffects, changeOf }), medium('filled')]
  const state = {
    ...createEditorState(),
    media: [film, filled],
    tracks: [{ ...emptyTrack({ id: 't', name: 'V1', type: 'video' }), clips: [clip] }],
  }

  const cut = editorReducer(state, { type: 'SPLIT_CLIP', payload: { clipId: 'c', splitTime: 11 } })
  const part = { start: 2.5, seconds: 3 }
  const { actions, isWhole } = filledPieces(cut, clip, film, filled, part)
  const after = actions.reduce(editorReducer, cut)

  expect(isWhole).toBe(true)
  expect(after.media.find(({ id }) => id === 'filled')).toMatchObject({
    masterClipEffects,
    changeOf: { ...changeOf, from: 22.5 },
  })
  const stabilization = { status: 'applied', corrections: [{ time: 1.5, translateX: 5 }] }
  expect(after.tracks[0]!.clips).toMatchObject([
    { mediaId: 'filled', inPoint: 0.5, outPoint: 1.5, duration: 1, stabilization },
    { mediaId: 'filled', inPoint: 1.5, outPoint: 2.5, duration: 1, stabilization },
  ])
  const span = { clipId: 'c', newStart: 10, newDuration: 4, newInPoint: 3, newOutPoint: 7 }
  const longer = editorReducer(state, { type: 'TRIM_CLIP_FULL', payload: span })
  expect(filledPieces(longer, clip, film, filled, part)).toEqual({ actions: [], isWhole: false })
  const relinked = editorReducer(state, {
    type: 'RELINK_MEDIA',
    payload: { mediaId: 'film', newPath: '/b.mp4' },
  })
  expect(filledPieces(relinked, clip, film, filled, part)).toEqual({ actions: [], isWhole: false })
  // Its sound goes on behind the last picture.
  expect(filledPieces(state, clip, film, filled, { start: 2.5, seconds: 2.2 }).isWhole).toBe(true)
})
