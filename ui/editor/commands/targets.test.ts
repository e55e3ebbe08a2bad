/*
 * Checks which clips a command aims at for a given editor state and playhead time, by comparing
 * the actions that planCommand returns with expected ones. The actions are never applied here, so
 * no row looks at a resulting state. Small builders make tracks and clips, and the rows vary a
 * common eight-second film by selection, locks, links and further tracks. One test body runs the
 * whole table, while a separate test measures the transitions planned between short photos. The
 * built-in commands have to be registered before a plan is asked for.
 */
import { beforeEach, expect, test } from 'vitest'
import { linkPair } from '@/common/editing/ops/links'
import { createEditorState, type EditorState, type TimelineClip, type TimelineTrack } from '@/common/project'
import { clip } from '@/common/project/testing'
import { planCommand, registerBuiltInCommands } from '.'

// Runs before each row of the table too, so registering has to bear being repeated within one
// loaded module. Vitest would call a function returned from this hook as cleanup after the test.
beforeEach(registerBuiltInCommands)

/**
 * The id doubles as the name. Locked, hidden and shy stay unset; rows that need them spread the
 * result and add them.
 */
const lane = (id: string, type: TimelineTrack['type'], ...clips: TimelineClip[]): TimelineTrack => ({
  id,
  name: id,
  type,
  clips,
})
/**
 * Every clip starts 10 s into its source, which keeps source time apart from timeline time: B at 0
 * for 4 s reads 10 to 14, so the frame seen at 1 s lies at 11. C reads 10 to 14 as well, though it
 * stands at 4 to 8. The overrides come last, so captions can replace the media with null. Times
 * inside a clip count from its start: a marker at playhead 3 is expected at 1 in the logo, which
 * starts at 2, and at 3 in B.
 */
const of = (id: string, start: number, duration: number, more: Partial<TimelineClip> = {}) =>
  clip(id, start, duration, { mediaId: 'm', inPoint: 10, outPoint: 10 + duration, ...more })

/** B and C of 4 s on the main track, the sound of both beside them, and a logo over their cut. */
function film(more: Partial<EditorState> = {}, ofB: Partial<TimelineClip> = {}): EditorState {
  // Only the clips of the first track of a new state are replaced, so it keeps its own id. Rows
  // find the film's track by the id t1 and expect inserts to go there.
  const state = createEditorState()
  // The order of the tracks matters, as rows take them by index: 0 is the logo, 1 the film, 2 its
  // sound. The logo covers 2 to 6 and so hides the cut at 4. The sound c is only 0.6 s long, which
  // is why a crossfade at that cut is expected to last 0.3 s, half of it. Fields in the last
  // spread replace whole lists: a row that passes tracks loses all of these, but keeps the links
  // unless it passes those too.
  return {
    ...state,
    fps: 25,
    media: [{ id: 'm', name: 'Film', type: 'video', duration: 60, fps: 25 }],
    tracks: [
      lane('v2', 'video', of('Logo', 2, 4, { type: 'image' })),
      { ...state.tracks[0]!, clips: [of('B', 0, 4, ofB), of('C', 4, 4)] },
      lane('a2', 'audio', of('b', 0, 4, { type: 'audio' }), of('c', 4, 0.6, { type: 'audio' })),
    ],
    linkedPairs: [linkPair('B', 'b'), linkPair('C', 'c')],
    ...more,
  }
}
/**
 * The first id becomes the single selection, and all of them the list. Rows use this to show that
 * the first isn't simply taken: with B, b, C and c chosen and the playhead at 5, trimming the end
 * is expected to shorten C to 1 s, as C starts at 4. Needs at least one id, else the single one is
 * undefined.
 */
const chosen = (...ids: string[]) => ({ selectedClipId: ids[0]!, selectedClipIds: ids })
/**
 * The reversed range is the same 10 to 14 that B reads forwards. At 1 s into the clip the source
 * has run back from 14 to 13, and the expected 12.96 is one frame of 1/25 s before that.
 */
const backwards = { isReversed: true, reversedMediaPath: '/r', reversedSourceIn: 10, reversedSourceOut: 14 }
/**
 * One keyframe each at 1.26 s, which at 25 fps is frame 31.5 and so lies between two pictures. The
 * row that uses them puts the playhead at the same 1.26 and gives opacity a keyframe at 2 only, so
 * opacity alone is expected to get a new one. On a clip without keyframes five actions are
 * expected, for these four properties and opacity.
 */
const keyed = Object.fromEntries(
  ['posX', 'posY', 'scale', 'rotation'].map((name) => [name, [{ time: 1.26, value: 0 }]]),
)
/** Captions over all of the film. */
const captioned = {
  ...film(),
  tracks: [
    lane(
      'captions',
      'text',
      of('one', 0, 3, { type: 'text', mediaId: null }),
      of('two', 3, 5, { type: 'text', mediaId: null }),
    ),
    ...film().tracks,
  ],
}
/**
 * The film's track moves to index 0 here, and the logo and the film's own sounds are gone,
 * although the links still name b and c. The music lasts 20 s, so at 7 the playhead is in unlocked
 * music and in the locked C at once, and the rows expect C.
 */
const lockedFilm = {
  ...film(),
  tracks: [
    { ...film().tracks[1]!, locked: true },
    lane('a3', 'audio', of('music', 0, 20, { type: 'audio' })),
  ],
}
/**
 * Only index 1, the film, is locked; the logo above stays free. At 3 s a plan that skipped locked
 * tracks would find the logo, whereas the row expects B.
 */
const lockedUnderLogo = {
  ...film(),
  tracks: film().tracks.map((track, index) => (index === 1 ? { ...track, locked: true } : track)),
}
/**
 * One recording of 8 s lies beside both B and C and has no link yet, while b and c keep theirs.
 * Linking is therefore expected to yield two pairs with the same recorder and to undo none.
 */
const recorded = {
  ...film(),
  tracks: [...film().tracks, lane('a3', 'audio', of('recorder', 0, 8, { type: 'audio' }))],
}
/** The same with a recorder beside the cameras. */
const interviewed = (ofCameras: Partial<TimelineClip> = {}): EditorState => ({
  ...film(chosen('B')),
  tracks: [
    ...film().tracks.map((row) =>
      row.id === 'a2' ? { ...row, clips: row.clips.map((one) => ({ ...one, ...ofCameras })) } : row,
    ),
    lane('a3', 'audio', ...['rB', 'rC'].map((id, i) => of(id, i * 4, 4, { type: 'audio', mediaId: 'r' }))),
  ],
  linkedPairs: [...film().linkedPairs, linkPair('B', 'rB'), linkPair('C', 'rC')],
})
/**
 * A timeline without the track t1. It serves as the open state that is split at 2 s, and its
 * tracks serve as the second timeline from which a clip is inserted into the film.
 */
const inside = { ...film(), tracks: [lane('x-1', 'video', of('inner', 0, 4))] }

// Each row holds the command, the rest of the test's title, the state, the playhead time and the
// expected actions in their order. The order carries meaning where one action rests on another:
// when the start of the logo and of B is trimmed at 3, B's remainder closes up to 0, so the logo
// is then moved from 3 to 0 and the playhead is sent to 0 last. An empty list means that the
// command must leave everything alone, as at 4, where captions and a logo merely lie over the cut.
test.each<[string, string, EditorState, number, object[]]>([
  [
    'clip.addTransition',
    'means the film also while its track is locked',
    lockedFilm,
    4,
    [{ payload: { clipAId: 'B', clipBId: 'C' } }],
  ],
  [
    'clip.addTransition',
    'means the cut below a logo',
    film(),
    4,
    [{ payload: { clipAId: 'B', clipBId: 'C' } }],
  ],
  [
    'clip.addTransition',
    'means all cuts between chosen clips',
    {
      ...film(chosen('B', 'b', 'C', 'c', 'D')),
      tracks: film().tracks.map((track) =>
        track.id === 't1' ? { ...track, clips: [...track.clips, of('D', 8, 4), of('E', 12, 4)] } : track,
      ),
    },
    4,
    [{ payload: { clipAId: 'B', clipBId: 'C' } }, { payload: { clipAId: 'C', clipBId: 'D' } }],
  ],
  [
    'clip.addTransition',
    'keeps the transition that somebody chose for one of several cuts, and leaves subtitles alone',
    {
      ...captioned,
      ...chosen('one', 'two', 'B', 'C', 'D'),
      tracks: captioned.tracks.map((track) => ({
        ...track,
        clips: [
          ...track.clips.map((one) => ({
            ...one,
            ...(one.type === 'text' && { captionData: { text: one.id } }),
            ...(one.id === 'B' && { transitionOut: { type: 'wipe', duration: 0.5 } }),
          })),
          ...(track.id === 't1' ? [of('D', 8, 4)] : []),
        ],
      })),
    },
    4,
    [{ payload: { clipAId: 'C', clipBId: 'D' } }],
  ],
  [
    'clip.addCrossfade',
    'fades no titles, which nobody hears',
    { ...captioned, ...chosen('one', 'two', 'B', 'b', 'C', 'c') },
    4,
    [{ payload: { clipId1: 'b', clipId2: 'c' } }],
  ],
  [
    'timeline.addMarker',
    'marks each chosen clip at the playhead, and no sound beside its picture',
    film(chosen('Logo', 'B', 'b')),
    3,
    [{ payload: { clipId: 'Logo', time: 1 } }, { payload: { clipId: 'B', time: 3 } }],
  ],
  [
    'clip.addCrossfade',
    'fades the sounds of chosen pictures, short ones up to their middle',
    film(chosen('B', 'b')),
    4,
    [{ payload: { clipId1: 'b', clipId2: 'c', duration: 0.3 } }],
  ],
  [
    'clip.addCrossfade',
    'fades the recorder that is heard instead of silent cameras',
    (() => {
      // Only B is chosen, not its sound, so the plan has to find the sounds by way of the links.
      const cameras = film(chosen('B'))
      // Sounds get another medium than their pictures, which makes them a separate recording, and
      // everything else, the logo included, has its own sound muted. What is left to hear is the
      // recorder alone.
      const change = (one: TimelineClip): TimelineClip =>
        one.type === 'audio' ? { ...one, mediaId: 'recorder' } : { ...one, audio: { muted: true } }
      // The ids stay as they are, so the links of the film still hold for the changed clips.
      const tracks = cameras.tracks.map((row) => ({ ...row, clips: row.clips.map(change) }))
      // B to b and C to c remain linked, hence the one crossfade expected goes from b to c.
      return { ...cameras, tracks }
    })(),
    4,
    [{ payload: { clipId1: 'b', clipId2: 'c' } }],
  ],
  [
    'clip.addCrossfade',
    'fades the cameras and the recorder beside them',
    interviewed(),
    4,
    [{ payload: { clipId1: 'b', clipId2: 'c' } }, { payload: { clipId1: 'rB', clipId2: 'rC' } }],
  ],
  [
    'clip.addCrossfade',
    'fades the recorder that is heard instead of the muted sounds of the cameras',
    interviewed({ audio: { muted: true } }),
    4,
    [{ payload: { clipId1: 'rB', clipId2: 'rC' } }],
  ],
  [
    'timeline.trimEnd',
    'takes the chosen clip that the playhead is in',
    film(chosen('B', 'b', 'C', 'c')),
    5,
    [{ payload: { clipId: 'C', newDuration: 1 } }],
  ],
  [
    'timeline.trimStart',
    'takes all chosen clips that the playhead is in, and goes where the film’s begins',
    film(chosen('Logo', 'B', 'b')),
    3,
    [
      { payload: { clipId: 'Logo', newStart: 3 } },
      { payload: { clipId: 'B', newStart: 3 } },
      { type: 'MOVE_ALONG', payload: { moves: [{ clipId: 'Logo', newStart: 0 }] } },
      { type: 'REQUEST_SEEK', payload: { time: 0 } },
    ],
  ],
  [
    'timeline.trimStart',
    'goes where a logo begins whose gap closes',
    film({ ...chosen('Logo'), rippleMode: true }),
    3,
    [{ payload: { clipId: 'Logo', newStart: 3 } }, { type: 'REQUEST_SEEK', payload: { time: 2 } }],
  ],
  [
    'timeline.extendEdit',
    'stays at the picture to which it has cut off the beginning of a piece of the film',
    film({ ...chosen('B', 'b'), playheadPosition: 1 }),
    1,
    [{ payload: { clipId: 'B', direction: 'left' } }, { type: 'REQUEST_SEEK', payload: { time: 0 } }],
  ],
  [
    'timeline.addKeyframe',
    'lays none beside those that a change of speed has put between two pictures',
    film(chosen('B'), { keyframes: { ...keyed, opacity: [{ time: 2, value: 50 }] } }),
    1.26,
    [{ payload: { property: 'opacity' } }],
  ],
  [
    'timeline.addKeyframe',
    'means the film below its subtitles',
    {
      ...film(),
      tracks: [
        lane('captions', 'text', of('one', 0, 3, { type: 'text', isCaption: true })),
        ...film().tracks.slice(1),
      ],
    },
    1,
    [{ type: 'SELECT_CLIP', payload: 'B' }, ...Array(5).fill({ payload: { clipId: 'B' } })],
  ],
  [
    'timeline.addKeyframe',
    'means the clip behind a cut, which one sees there, below a locked logo',
    { ...film(), tracks: [{ ...film().tracks[0]!, locked: true }, ...film().tracks.slice(1)] },
    4,
    [{ type: 'SELECT_CLIP', payload: 'C' }, ...Array(5).fill({ payload: { clipId: 'C' } })],
  ],
  [
    'timeline.addKeyframe',
    'means the film below a logo that shy mode hides',
    { ...film(), shyMode: true, tracks: [{ ...film().tracks[0]!, shy: true }, ...film().tracks.slice(1)] },
    3,
    [{ type: 'SELECT_CLIP', payload: 'B' }, ...Array(5).fill({ payload: { clipId: 'B' } })],
  ],
  [
    'clip.freezeFrame',
    'takes the chosen film that is seen there',
    film(chosen('B', 'b', 'C', 'c')),
    4,
    [{ payload: { clipId: 'C' } }],
  ],
  [
    'timeline.rippleTrimPrev',
    'means the film below captions and a logo',
    captioned,
    5,
    [{ payload: { clipId: 'C', time: 5 } }, { payload: { time: 4 } }],
  ],
  [
    'timeline.rippleTrimNext',
    'means the film below captions and a logo',
    captioned,
    3.6,
    [{ payload: { clipId: 'B', time: 3.6 } }],
  ],
  ['timeline.rippleTrimPrev', 'leaves captions and a logo over a cut alone', captioned, 4, []],
  [
    'timeline.trimMode',
    'means the film where a subtitle begins at its cut',
    { ...captioned, tracks: [lane('captions', 'text', of('one', 4, 3, { type: 'text' })), ...film().tracks] },
    4,
    [{ payload: { clipId: 'B', edge: 'end' } }],
  ],
  [
    'timeline.trimMode',
    'means the film where a subtitle on a locked track ends nearer',
    {
      ...captioned,
      tracks: [
        { ...lane('captions', 'text', of('one', 2, 1.9, { type: 'text' })), locked: true },
        ...film().tracks,
      ],
    },
    3.9,
    [{ payload: { clipId: 'B', edge: 'end' } }],
  ],
  [
    'timeline.trimMode',
    'means the chosen clip before the film',
    {
      ...film(chosen('one')),
      tracks: [...film().tracks, lane('captions', 'text', of('one', 4, 3, { type: 'text' }))],
    },
    4,
    [{ payload: { clipId: 'one', edge: 'start' } }],
  ],
  [
    'timeline.rippleTrimNext',
    'means the film above music, also while its track is locked',
    lockedFilm,
    7,
    [{ payload: { clipId: 'C', time: 7 } }],
  ],
  [
    'timeline.rippleTrimPrev',
    'means the film below a logo, also while its track is locked',
    lockedUnderLogo,
    3,
    [{ payload: { clipId: 'B', time: 3 } }, { payload: { time: 0 } }],
  ],
  ['timeline.rippleTrimPrev', 'leaves a logo over a cut of the locked film alone', lockedUnderLogo, 4, []],
  [
    'timeline.split',
    'cuts the sound of a chosen picture with it, and not while that is locked',
    film(chosen('B', 'b'), { locked: true }),
    2,
    [{ payload: { clipId: 'B' } }],
  ],
  [
    'timeline.rippleTrimNext',
    'takes the chosen caption',
    { ...captioned, ...chosen('two') },
    5,
    [{ payload: { clipId: 'two', time: 5 } }],
  ],
  [
    'timeline.insert',
    'puts a film from the second timeline into the film, not over it',
    {
      ...film({ pancakeTimeline: { enabled: true, secondaryCompositionId: 'x', splitRatio: 0.5 } }),
      compositions: [{ ...createEditorState().compositions[0]!, id: 'x', tracks: inside.tracks }],
      ...chosen('inner'),
    },
    4,
    [{ type: 'PANCAKE_INSERT_CLIP', payload: { sourceClipId: 'inner', targetTrackId: 't1' } }],
  ],
  [
    'timeline.insert',
    'puts a sound from the second timeline where the buttons of the tracks send it',
    {
      ...recorded,
      trackTargets: { ...recorded.trackTargets, audio: 'a3' },
      pancakeTimeline: { enabled: true, secondaryCompositionId: 'x', splitRatio: 0.5 },
      compositions: [
        {
          ...createEditorState().compositions[0]!,
          id: 'x',
          tracks: [lane('x1', 'audio', of('song', 0, 4, { type: 'audio' }))],
        },
      ],
      ...chosen('song'),
    },
    4,
    [{ type: 'PANCAKE_INSERT_CLIP', payload: { sourceClipId: 'song', targetTrackId: 'a3' } }],
  ],
  [
    'clip.link',
    'links a recorder with all pictures above it, whose own sounds stay',
    { ...recorded, ...chosen('B', 'b', 'C', 'c', 'recorder') },
    0,
    [
      { type: 'LINK_CLIPS', payload: { clipId1: 'B', clipId2: 'recorder' } },
      { type: 'LINK_CLIPS', payload: { clipId1: 'C', clipId2: 'recorder' } },
    ],
  ],
  [
    'clip.link',
    'leaves a locked picture alone that lies above',
    {
      ...film(chosen('over', 'B', 'v')),
      linkedPairs: [],
      tracks: [
        { ...lane('v3', 'video', of('over', 0, 4)), locked: true },
        film().tracks[1]!,
        lane('a3', 'audio', of('v', 0, 4, { type: 'audio' })),
      ],
    },
    0,
    [{ type: 'LINK_CLIPS', payload: { clipId1: 'B', clipId2: 'v' } }],
  ],
  [
    'clip.link',
    'takes the links of all chosen clips away where each has one',
    film(chosen('B', 'b', 'C', 'c')),
    0,
    [
      { type: 'UNLINK_CLIPS', payload: { clipId: 'B' } },
      { type: 'UNLINK_CLIPS', payload: { clipId: 'C' } },
    ],
  ],
  [
    'clip.link',
    'leaves music and titles of a whole film alone',
    {
      ...captioned,
      tracks: [...captioned.tracks, lane('Musik', 'audio', of('song', 0, 8, { type: 'audio' }))],
      ...chosen('one', 'two', 'B', 'b', 'C', 'c', 'song'),
    },
    0,
    [
      { type: 'UNLINK_CLIPS', payload: { clipId: 'B' } },
      { type: 'UNLINK_CLIPS', payload: { clipId: 'C' } },
    ],
  ],
  [
    'clip.link',
    'leaves the music of a film whose pictures speak themselves alone',
    {
      ...film(chosen('B', 'C', 'song')),
      linkedPairs: [],
      tracks: [film().tracks[1]!, lane('Musik', 'audio', of('song', 0, 8, { type: 'audio' }))],
    },
    0,
    [],
  ],
  [
    'clip.link',
    'links voices with their own pictures only',
    {
      ...film(chosen('B', 'C', 'v', 'w')),
      linkedPairs: [],
      tracks: [
        film().tracks[1]!,
        lane('a3', 'audio', of('v', 0.5, 4, { type: 'audio' }), of('w', 5, 2, { type: 'audio' })),
      ],
    },
    0,
    [
      { type: 'LINK_CLIPS', payload: { clipId1: 'B', clipId2: 'v' } },
      { type: 'LINK_CLIPS', payload: { clipId1: 'C', clipId2: 'w' } },
    ],
  ],
  ['timeline.split', 'cuts inside of a composition too', inside, 2, [{ payload: { clipId: 'inner' } }]],
  [
    'timeline.matchFrame',
    'finds the picture of a clip that runs backwards',
    film(chosen('B'), backwards),
    1,
    [{ payload: { playhead: expect.closeTo(12.96) } }],
  ],
  [
    'timeline.matchFrame',
    'finds the picture that one sees on a cut, below a chosen caption',
    { ...captioned, tracks: captioned.tracks.filter(({ id }) => id !== 'v2'), ...chosen('two') },
    4,
    [{ payload: { playhead: 10 } }],
  ],
  [
    'timeline.matchFrame',
    'finds the picture that stands still',
    film(chosen('B'), { isFreezeFrame: true, freezeSourceTime: 6 }),
    1,
    [{ payload: { playhead: 6 } }],
  ],
  [
    'timeline.matchFrame',
    'finds the picture of a locked film, and not the music below it or a hidden picture over it',
    {
      ...lockedFilm,
      media: [...lockedFilm.media, { id: 'x', name: 'x', type: 'audio' }],
      tracks: [
        { ...lane('v3', 'video', of('Old', 0, 9, { mediaId: 'x' })), hidden: true },
        lockedFilm.tracks[0]!,
        lane('a3', 'audio', of('music', 0, 20, { type: 'audio', mediaId: 'x' })),
      ],
    },
    1,
    [{ payload: { mediaId: 'm', playhead: 11 } }],
  ],
])('%s %s', (id, _, state, time, actions) => {
  // toMatchObject wants the same number of actions in the same order, but compares only the fields
  // that a row names. A row without a type thus checks the payload alone. A missing plan fails
  // even where an empty list is expected. The time is passed separately from the playhead position
  // in the state, which only the row for extending an edit sets.
  expect(planCommand(id, state, { time })).toMatchObject(actions)
})

// The middle photo takes part in both transitions, so it is the one that could vanish between
// them.
test('between the fades that a key lays, photos of two seconds are seen alone', () => {
  // The photos start at 0, 2 and 4 and touch each other, which gives cuts at 2 and 4.
  const photos = ['A', 'B', 'C'].map((id, i) => of(id, 2 * i, 2, { type: 'image' }))
  // Passing tracks leaves the film's track as the only one, so neither a logo nor sounds can
  // influence the plan. All three photos are chosen, so both cuts are meant.
  const state = film({ tracks: [{ ...film().tracks[1]!, clips: photos }], ...chosen('A', 'B', 'C') })
  // No time is given: the selection has to be enough to find the cuts. The cast reaches the one
  // field that matters here.
  const lengths = planCommand('clip.addTransition', state)!.map(
    ({ payload }) => (payload as { transition: { duration: number } }).transition.duration,
  )
  // Checked before the sum: with a single transition the sum would be NaN and fail without telling
  // why, and a third one would go unnoticed.
  expect(lengths).toHaveLength(2)
  // Even if both transitions lay wholly inside the middle photo, more than 0.5 s of its 2 s would
  // be left. Two of 0.7 s pass with 1.4, two of 1 s would fill the photo and fail.
  expect(lengths[0]! + lengths[1]!).toBeLessThan(1.5)
})
