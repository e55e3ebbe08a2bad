import { expect, it, vi } from 'vitest'
import { createEditorState, emptyTrack, type MediaItem, type TimelineClip } from '@/common/project'
import { exactFrameRate } from '@/common/time'

const { clock, excerptReport, excerptSpans, makeExcerpts } = await import('.')

/**
 * Each use is a stretch in seconds of the source. All clips start at 0 on the timeline, which
 * doesn't matter here, since only source stretches are compared. `more` is laid over the clip last
 * and can undo any default.
 */
const stateWith = (duration: number, uses: [from: number, to: number, more?: Partial<TimelineClip>][]) => ({
  ...createEditorState(),
  media: [{ id: 'm', name: 'Vortrag', type: 'video', path: '/talk.mp4', duration } as MediaItem],
  tracks: [
    {
      ...emptyTrack({ id: 't', name: 'Video 1', type: 'video' }),
      clips: uses.map(([from, to, more], index) => ({
        id: `c${index}`,
        type: 'video',
        mediaId: 'm',
        start: 0,
        duration: to - from,
        inPoint: from,
        outPoint: to,
        ...more,
      })) as TimelineClip[],
    },
  ],
})

// The cases sit at the limits. A gap of 40 s joins and one of 61 s parts, as 60 is the most. Using
// 60 of 600 s is exactly a tenth, which is already too much. The margin before 1 stops at 0. In
// the last case 0.2 of 3 s is little, but with margins the piece would run from 0 to 3, the whole
// source.
it.each<[string, number, [number, number][], [number, number][]]>([
  [
    'one file for what lies near',
    3600,
    [
      [100, 130],
      [170, 200],
    ],
    [[98, 202]],
  ],
  [
    'two for what lies apart',
    3600,
    [
      [100, 130],
      [191, 221],
    ],
    [
      [98, 132],
      [189, 223],
    ],
  ],
  ['none when much is used', 600, [[0, 60]], []],
  ['one from the very start', 100, [[1, 9]], [[0, 11]]],
  ['none that would be nearly all', 3, [[1, 1.2]], []],
])('a long source gets %s', (_, duration, uses, expected) => {
  expect(excerptSpans(stateWith(duration, uses)).map(({ startS, endS }) => [startS, endS])).toEqual(expected)
})

// The use begins at 142.857 s, so the margin leads to 140.857, between two pictures. At 25 fps
// that is picture 3521.4, and the file must begin at 3521, which is 140.84 s. The tolerance takes
// up the rounding to millionths.
it.each([23.976, 25, 29.97, 59.94])('a short file begins at one of its source’s pictures (%d fps)', (fps) => {
  const state = stateWith(3600, [[1000 / 7, 150]])
  const [span] = excerptSpans({ ...state, media: [{ ...state.media[0]!, fps }] })
  const picture = span!.startS * exactFrameRate(fps)
  expect(Math.abs(picture - Math.round(picture))).toBeLessThan(0.001)
})

it.each([
  ['bright', { hdrInfo: { isHDR: true, transferFunction: 'hlg', colorPrimaries: 'bt2020' } }],
  ['clear', { traits: { hasAlpha: true } }],
  ['finely coloured', { pixelFormat: 'yuv422p10le' }],
])('leaves %s footage as it is', (_, facts) => {
  const state = stateWith(3600, [[100, 130]])
  expect(excerptSpans({ ...state, media: [{ ...state.media[0]!, ...facts } as MediaItem] })).toEqual([])
})

it('cuts no file for a clip that would keep its long source', () => {
  // The same 8 of 100 s give a file when nothing is locked, so only the lock, of the clip or of
  // its track, can empty the list.
  const state = stateWith(100, [[1, 9, { locked: true }]])
  expect(excerptSpans(state)).toEqual([])
  const [track] = stateWith(100, [[1, 9]]).tracks
  expect(excerptSpans({ ...state, tracks: [{ ...track!, locked: true }] })).toEqual([])
})

it('shows the same picture from the short file, also at double speed', async () => {
  // Without an out point the stretch follows from length and speed: 5 s at double speed play 10 s,
  // from 10 to 20. The file spans 8 to 22, so the new points are 2 and 12.
  const fast = { outPoint: undefined, duration: 5, speed: { rate: 2 } } as unknown as Partial<TimelineClip>
  const state = stateWith(3600, [[10, 20, fast]])
  const cut = vi.fn(async () => ({ id: 'x', path: '/p/x.mp4', url: 'local-media://x' }))
  const { actions, done } = await makeExcerpts(state, { projectPath: '/p', cut })
  const section = { startS: 8, endS: 22, keepAudio: true }
  expect(cut).toHaveBeenCalledWith('/p', '/talk.mp4', section, 'excerpt')
  expect(actions).toMatchObject([
    {
      payload: {
        name: 'Vortrag (Ausschnitt 0:08–0:22)',
        source: 'excerpt',
        excerptOf: 'm',
        excerptStartS: 8,
      },
    },
    { payload: { clipId: 'c0', newMediaId: 'x', newInPoint: 2, newOutPoint: 12, newSourceDuration: 14 } },
  ])
  expect(excerptReport(done)).toEqual(['Kurze Arbeitsdatei für Vortrag erstellt (14 s statt 1:00:00)'])
})

it('goes on when one file fails', async () => {
  const cut = () => Promise.reject(new Error('disk full'))
  const made = await makeExcerpts(stateWith(3600, [[1, 5]]), { projectPath: '/p', cut })
  expect(made).toEqual({ actions: [], done: [], failed: [{ name: 'Vortrag', error: 'disk full' }] })
})

// 59.6 must become 60 before it is split, or it would read 0:60.
it.each([
  [59.6, '1:00'],
  [3725, '1:02:05'],
  [0, '0:00'],
])('%s seconds read %s', (seconds, text) => expect(clock(seconds)).toBe(text))
