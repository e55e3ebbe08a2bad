import { expect, test } from 'vitest'
import { clip, project, run, track } from '../testing'

const TIMES = [0, 0.7, 2.5, 4]

/** Where the clips of the track show their markers. */
const shown = (state: ReturnType<typeof project>) =>
  state.tracks[0]!.clips.flatMap(({ start, markers = [] }) =>
    markers.map(({ time }) => Number((start + time).toFixed(4))),
  ).sort((a, b) => a - b)

test.each([0.7, 1.3, 2.5])(
  'a clip that is cut at %s s keeps each of its markers once, at its place',
  (at) => {
    const markers = TIMES.map((time) => ({ id: `m${time}`, time, label: '', color: '#fff' }))
    const whole = project([track('v', [clip('a', 3, 4, { markers: markers as never, inPoint: 1.5 })])])
    const cut = run(whole, { type: 'SPLIT_CLIP', payload: { clipId: 'a', splitTime: 3 + at } })
    expect(cut.tracks[0]!.clips).toHaveLength(2)
    expect(shown(cut)).toEqual(TIMES.map((time) => 3 + time))
  },
)
