import { expect, test } from 'vitest'
import { type Composition, emptyTrack, type TimelineClip } from '@/common/project'
import { pieceOf } from './cut'
import { withPicturesWithin } from './picturesWithin'

const track = (clips: Partial<TimelineClip>[]) => ({
  ...emptyTrack({ id: 't', name: 'T', type: 'video' }),
  clips: clips as TimelineClip[],
})

test('what is left of a composition shows its pictures when they are seen', () => {
  const inner = ['plan', 'garden'].map((id, i) => ({ id, type: 'image' as const, start: 5 * i, duration: 5 }))
  const rooms = { id: 'rooms', tracks: [track(inner)] } as Composition
  const whole = { id: 'c', type: 'precomp', compositionId: 'rooms', start: 20, duration: 10 } as TimelineClip
  const [, within] = withPicturesWithin([track([pieceOf(whole, 3, 7, 'c')])], [rooms])
  expect(within!.clips).toMatchObject([
    { id: 'c/plan', start: 23, duration: 2 },
    { id: 'c/garden', start: 25, duration: 2 },
  ])
})
