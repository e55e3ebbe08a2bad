/*
 * Checks that titles, captions, voices, markers, groups and drawn volume follow the pictures when
 * edits on the main picture track close or open time. Most tests build a small project, run one or
 * more actions on it and compare whole tracks written as strings such as "u1 1–3", so a clip that
 * vanished or moved shows up in the text. The larger scene from start() serves the table of edits
 * made by hand, the volume curves and the tests that go through the history. The others set up
 * just the tracks they need, with syncLock marking the ones that follow.
 */
import { expect, test } from 'vitest'
import type { EditorState, Marker, TimelineClip, TimelineTrack } from '@/common/project'
import { createEditorHistory } from '../history/history'
import { clipsInWords } from '../lostAlong'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { clip, clipOf, layout, project, round, run, track } from '../testing'

const text = (id: string, start: number, duration: number, more: Partial<TimelineClip> = {}) =>
  clip(id, start, duration, { type: 'text', ...more })
const caption = (id: string, start: number, duration: number) =>
  text(id, start, duration, { isCaption: true })
/**
 * The speech flag is what tells a narration or voice from music; without it the sound counts as
 * not spoken.
 */
const sound = (id: string, start: number, duration: number, isSpeech = false) =>
  clip(id, start, duration, { type: 'audio', props: { isSpeech } })
/**
 * The source range is as long as the clip and starts 10 seconds into the medium by default, so
 * film('B', 4, 4) shows the source from 10 to 14.
 */
const film = (id: string, start: number, duration: number, from = 10) =>
  clip(id, start, duration, {
    mediaId: id,
    inPoint: from,
    sourceIn: from,
    outPoint: from + duration,
    sourceOut: from + duration,
  })

/**
 * The list isn't in order of time, and the expected strings keep its order: "8 5 9" is chapter,
 * labelled marker, plain marker. The plain one stays at 9 in all the edits of the table below.
 */
const markers: Marker[] = [
  { id: 'Kapitel', time: 8, isChapter: true },
  { id: 'Text', time: 5, label: 'Ton prüfen' },
  { id: 'Takt', time: 9 },
]

/** Four pictures with a name over each, captions, a voice for each of two, and music; "bars" lie on an unlocked track. */
const start = (): EditorState =>
  project(
    [
      track('captions', [caption('u1', 1, 2), caption('u2', 5, 2), caption('u3', 9, 2)], {
        type: 'text',
        syncLock: true,
      }),
      track('names', [text('A-Name', 0.5, 2), text('B-Name', 4.5, 2), text('C-Name', 8.5, 2)], {
        type: 'text',
        syncLock: true,
      }),
      track('bars', [text('bar', 8.5, 2)], { type: 'text' }),
      track('v2', [clip('X', 8, 2), clip('Y', 10, 2)]),
      track('t1', [film('A', 0, 4), film('B', 4, 4), film('C', 8, 4), film('D', 12, 4)]),
      track('voice', [sound('b', 4.5, 3, true), sound('c', 8.5, 3, true)], { type: 'audio', syncLock: true }),
      track('music', [sound('Musik', 0, 16)], { type: 'audio' }),
    ],
    { markers, media: [{ id: 'new', name: 'new', type: 'video', duration: 2, hasAudio: false }] },
  )

/**
 * Marker times are rounded so that sums of fractions compare as equal text.
 */
const placesOf = (state: EditorState) => ({
  captions: layout(state, 'captions'),
  names: layout(state, 'names'),
  voice: layout(state, 'voice'),
  markers: state.markers.map(({ time }) => round(time)).join(' '),
})

/**
 * The places before any edit. A row of the table names just what differs from them, so an empty
 * object claims that nothing moved.
 */
const STAYED = placesOf(start())

// Deleting B, which lies at 4–8, takes u2, B-Name and b with it, pulls later things forward by 4
// and drops the marker at 5 onto the cut at 4. At double speed A shrinks from 4 seconds to 2: the
// caption over it is squeezed from 1–3 to 0.5–1.5, while the title keeps its 2 seconds and moves
// to 0–2 to fit. Dragging C to the front brings u3 from 9 to 1 and pushes what belongs to A and B
// back by 4.
test.each<[string, EditorAction, Partial<typeof STAYED>]>([
  [
    'Umschalt+Entf',
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B'], forceRipple: true } },
    {
      captions: 'u1 1–3, u3 5–7',
      names: 'A-Name 0.5–2.5, C-Name 4.5–6.5',
      voice: 'c 4.5–7.5',
      markers: '4 4 9',
    },
  ],
  ['Entf', { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B'], forceRipple: false } }, {}],
  [
    '"Einfügen" before a picture',
    { type: 'INSERT_FROM_SOURCE', payload: { mediaId: 'new', targetTime: 4 } },
    {
      captions: 'u1 1–3, u2 7–9, u3 11–13',
      names: 'A-Name 0.5–2.5, B-Name 6.5–8.5, C-Name 10.5–12.5',
      voice: 'b 6.5–9.5, c 10.5–13.5',
      markers: '10 7 9',
    },
  ],
  [
    'W',
    { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'A', time: 3 } },
    {
      captions: 'u1 1–3, u2 4–6, u3 8–10',
      names: 'A-Name 0.5–2.5, B-Name 3.5–5.5, C-Name 7.5–9.5',
      voice: 'b 3.5–6.5, c 7.5–10.5',
      markers: '7 4 9',
    },
  ],
  [
    'Q',
    { type: 'TRIM_AWAY_BEFORE', payload: { clipId: 'A', time: 1 } },
    {
      captions: 'u1 0–2, u2 4–6, u3 8–10',
      names: 'A-Name 0–2, B-Name 3.5–5.5, C-Name 7.5–9.5',
      voice: 'b 3.5–6.5, c 7.5–10.5',
      markers: '7 4 9',
    },
  ],
  [
    'another speed',
    { type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'A', speed: { mode: 'standard', rate: 2 } } },
    {
      captions: 'u1 0.5–1.5, u2 3–5, u3 7–9',
      names: 'A-Name 0–2, B-Name 2.5–4.5, C-Name 6.5–8.5',
      voice: 'b 2.5–5.5, c 6.5–9.5',
      markers: '6 3 9',
    },
  ],
  [
    'a scene dragged to the front',
    { type: 'MOVE_CLIP', payload: { clipId: 'C', newStart: 0, beforeClipId: 'A' } },
    {
      captions: 'u3 1–3, u1 5–7, u2 9–11',
      names: 'C-Name 0.5–2.5, A-Name 4.5–6.5, B-Name 8.5–10.5',
      voice: 'c 0.5–3.5, b 8.5–11.5',
      markers: '0 9 9',
    },
  ],
  [
    'Umschalt+Entf on another track',
    { type: 'DELETE_CLIP', payload: { clipId: 'X', forceRipple: true } },
    {},
  ],
  [
    'Umschalt+Entf of a voice',
    { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['b'], forceRipple: true } },
    { voice: 'c 8.5–11.5' },
  ],
  [
    'Umschalt+Entf of a title',
    { type: 'DELETE_CLIP', payload: { clipId: 'A-Name', forceRipple: true } },
    { names: 'B-Name 4.5–6.5, C-Name 8.5–10.5' },
  ],
])('by hand, %s takes along what belongs to the pictures', (_, edit, changed) => {
  const edited = run(start(), edit)
  // Spreading the changes over the old places also checks the rows that a case doesn't mention.
  expect(placesOf(edited)).toEqual({ ...STAYED, ...changed })
  // The bar lies exactly where C-Name does, but its track has no syncLock; the same goes for the
  // music. Both must stay put in each case.
  expect([layout(edited, 'bars'), layout(edited, 'music')]).toEqual(['bar 8.5–10.5', 'Musik 0–16'])
})

// No later picture closes up here, so the caption over B has to go because of the deletion alone,
// not because something moves into its place.
test('the last picture takes its words along, too', () => {
  const before = project([
    track('captions', [caption('u1', 1, 2), caption('u2', 5, 2)], { type: 'text', syncLock: true }),
    track('t1', [film('A', 0, 4), film('B', 4, 4)]),
  ])
  const left = run(before, { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } })
  expect(layout(left, 'captions')).toBe('u1 1–3')
})

test('a voice that other pictures have as well stays when one of them is deleted', () => {
  const before = (length: number) =>
    project([
      track('t1', [film('A', 0, 4), film('B', 4, 4), film('C', 8, 4)]),
      track('voice', [sound('v', 4.5, length, true)], { type: 'audio', syncLock: true }),
    ])
  const edit: EditorAction = { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } }
  // Six seconds from 4.5 reach to 10.5, which is 2.5 seconds into C. The voice keeps its full
  // length and starts at the cut.
  expect(layout(run(before(6), edit), 'voice')).toBe('v 4–10')
  // Four seconds end at 8.5, just half a second into C, and the voice goes with B. This run also
  // sets takesAlong, so it differs from the one above in two ways.
  expect(layout(run(before(4), { ...edit, takesAlong: true }), 'voice')).toBe('')
})

const remove = (clipId: string): EditorAction => ({
  type: 'DELETE_CLIP',
  payload: { clipId, forceRipple: true },
})
/**
 * Both helpers lock their tracks to the pictures. Clips on them follow an edit, which those on a
 * plain track don't do by themselves.
 */
const words = (...clips: TimelineClip[]) => track('words', clips, { type: 'text', syncLock: true })
const spoken = (...clips: TimelineClip[]) => track('voice', clips, { type: 'audio', syncLock: true })
const four = () => track('t1', [film('A', 0, 4), film('B', 4, 4), film('C', 8, 4), film('D', 12, 4)])

// Each row gives the tracks, the edits in order, and the texts and voices that are left. Cutting
// Long at 10 removes 20 seconds, so what began at 31 begins at 11. Where B is split at 6.5 and its
// first half closed up, the caption at 4.5–7.5 keeps its last second, now at 4–5. A freeze of 2
// seconds at 6.5 splits the same caption into 4.5–6.5 and 8.5–9.5, together still 3 seconds. A
// voice that ends 0.2 seconds behind its picture still goes with it.
test.each<[string, TimelineTrack[], EditorAction[], string, string]>([
  [
    'titles and voices of a part that is cut away go with it',
    [
      words(text('early', 3, 3), text('late', 20, 3), text('next', 31, 3)),
      track('t1', [film('Long', 0, 30), film('Next', 30, 5)]),
      spoken(sound('a', 3, 3, true), sound('b', 20, 3, true), sound('c', 31, 3, true)),
    ],
    [{ type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'Long', time: 10 } }],
    'early 3–6, next 11–14',
    'a 3–6, c 11–14',
  ],
  [
    'a gap that is closed takes what lay over it',
    [words(caption('b', 4.5, 3), text('c', 8.5, 2)), four(), spoken()],
    [
      { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: false } },
      { type: 'CLOSE_GAP', payload: { trackId: 't1', time: 5 } },
    ],
    'c 4.5–6.5',
    '',
  ],
  [
    'a gap that is closed beside one half of a caption takes the other half',
    [words(caption('a', 1, 2), caption('b', 4.5, 3)), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 6.5 } },
      { type: 'DELETE_CLIP', payload: { clipId: 'B_a', forceRipple: false } },
      { type: 'CLOSE_GAP', payload: { trackId: 't1', time: 5 } },
    ],
    'a 1–3, b 4–5',
    '',
  ],
  [
    'captions stay with a narration that goes on over the cut',
    [
      words(caption('a', 1, 2), caption('c', 9, 2), caption('d', 13, 2)),
      four(),
      spoken(sound('v', 0.5, 15, true)),
    ],
    [remove('B')],
    'a 1–3, c 9–11, d 13–15',
    'v 0.5–15.5',
  ],
  [
    'credits that begin over the last picture stay at the end of the film',
    [words(text('credits', 15.5, 10)), four(), spoken()],
    [remove('B')],
    'credits 11.5–21.5',
    '',
  ],
  [
    'a caption is shown on both sides of what comes into its middle',
    [words(caption('b', 4.5, 3)), four(), spoken()],
    [{ type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 6.5, duration: 2 } }],
    'b 4.5–6.5, b_b 8.5–9.5',
    '',
  ],
  [
    'a caption stays whose words are cut out in their middle',
    [words(caption('b', 4.5, 3)), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5.5 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 7 } },
      remove('B_b_a'),
    ],
    'b 4.5–6',
    '',
  ],
  [
    'a voice that ends just behind its picture goes with it',
    [words(), four(), spoken(sound('b', 4.5, 3.7, true), sound('c', 8.5, 3.7, true))],
    [remove('B')],
    '',
    'c 4.5–8.2',
  ],
])('%s', (_, tracks, edits, texts, voices) => {
  const edited = run(project(tracks), ...edits)
  // An empty track reads as an empty string, which is why the rows bring a words and a voice track
  // even when nothing lies on them.
  expect([layout(edited, 'words'), layout(edited, 'voice')]).toEqual([texts, voices])
})

test('a voice that is longer than its trimmed picture leaves all later ones at theirs', () => {
  // The voices start at 0.2, 4.2, 8.2 and 12.2 and last 3.6 seconds, so each ends 0.2 seconds
  // before its picture does.
  const voices = ['a', 'b', 'c', 'd'].map((id, at) => sound(id, at * 4 + 0.2, 3.6, true))
  const behind = (clipId: string, time: number) =>
    ({ type: 'TRIM_AWAY_BEHIND', payload: { clipId, time } }) as const
  // The picture track comes first and is left out; the remaining tracks become one string each, so
  // a voice that had to move to another track appears in a string of its own.
  const rowsOf = (...edits: EditorAction[]) => {
    const { tracks } = run(project([four(), spoken(...voices)]), ...edits)
    return tracks
      .slice(1)
      .map(({ clips }) => clips.map(({ id, start }) => `${id} ${round(start)}`).join(', '))
  }
  // Trimming A by 0.3 seconds brings b to 3.9, just behind the end of a at 3.8, so one track is
  // enough.
  expect(rowsOf(behind('A', 3.7))).toEqual(['a 0.2, b 3.9, c 7.9, d 11.9'])
  // Trimming A to 2 seconds brings b to 2.2 while a sounds until 3.8, so they can't share a track.
  // C then lies at 6–10, and cutting it at 8 does the same to c and d.
  expect(rowsOf(behind('A', 2), behind('C', 8))).toEqual(['b 2.2, d 8.2', 'a 0.2, c 6.2'])
})

test('a voice goes with its deleted picture where others speak over the rest', () => {
  const longer = [sound('a', 0.2, 3, true), sound('b', 4.2, 6, true), sound('c', 10.4, 1.5, true)]
  const spokenIn = (voices: TimelineClip[]) =>
    layout(run(project([four(), spoken(...voices)]), remove('B')), 'voice')
  // The voice b reaches 2.2 seconds into C with nobody else speaking there, so it stays and starts
  // at the cut. With its pictures c would come to 6.4, inside b's new 4–10, so it is not on this
  // track any more.
  expect(spokenIn(longer)).toBe('a 0.2–3.2, b 4–10')
  // Here c speaks from 8.4, over nearly all that b has beyond its own picture. Deleting B
  // therefore takes b along, and c moves from 8.4 to 4.4.
  expect(spokenIn([...longer.slice(0, 2), sound('c', 8.4, 3.5, true)])).toBe('a 0.2–3.2, c 4.4–7.9')
})

// The plate's own track has no syncLock. It moves from 9 to 5 because it shares a group with the
// title, whose track is locked.
test('a plate goes with the title of its group', () => {
  const groupId = 'g'
  const plates = track('v2', [clip('Plate', 9, 2, { groupId })])
  const before = project([words(text('Name', 9, 2, { groupId })), plates, four()])
  expect(layout(run(before, remove('A')), 'v2')).toBe('Plate 5–7')
})

test('a group stays together when the film closes up, but whoever moves one of it means that alone', () => {
  const groupId = 'g'
  const before = project(
    [
      track('v2', [clip('Logo', 9, 2, { groupId }), clip('Rest', 5, 2)]),
      track('t1', [film('A', 0, 4), film('B', 4, 4), { ...film('C', 8, 4), groupId }]),
      track('a1', [{ ...film('c', 8, 4), type: 'audio' as const }]),
    ],
    { linkedPairs: [linkPair('C', 'c')] },
  )
  const closed = run(before, { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } })
  // The last two tracks are the pictures and their sound, checked separately. Logo comes to 5–7,
  // where Rest already lies, so the two end up on separate tracks.
  const rows = closed.tracks.slice(0, -2).map(({ id }) => layout(closed, id))
  expect([rows, layout(closed, 't1'), layout(closed, 'a1')]).toEqual([
    ['Logo 5–7', 'Rest 5–7'],
    'A 0–4, C 4–8',
    'c 4–8',
  ])
  // Moving C by hand leaves Logo at 9–11, although both are in the same group.
  const moved = run(before, { type: 'MOVE_CLIP', payload: { clipId: 'C', newStart: 0, beforeClipId: 'A' } })
  expect(layout(moved, 'v2')).toBe('Rest 5–7, Logo 9–11')
})

const volume = (...points: [number, number][]) => ({
  volume: points.map(([time, value]) => ({ time, value })),
})

// The curve is quiet from 6 to 10 with a ramp of one second on either side. Deleting B takes out
// the time from 4 to 8 and with it the ramp down, so two points at 4 remain: 100 just before the
// cut and 20 just after it. Leaving a gap moves no time and thus no point.
test.each<[string, EditorAction, [number, number][]]>([
  [
    'an earlier clip is deleted',
    { type: 'DELETE_CLIP', payload: { clipId: 'A', forceRipple: true } },
    [
      [1, 100],
      [2, 20],
      [6, 20],
      [7, 100],
    ],
  ],
  [
    'the quiet one is deleted',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } },
    [
      [4, 100],
      [4, 20],
      [6, 20],
      [7, 100],
    ],
  ],
  [
    'a gap is left',
    { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: false } },
    [
      [5, 100],
      [6, 20],
      [10, 20],
      [11, 100],
    ],
  ],
  [
    'a clip comes before them',
    { type: 'INSERT_FROM_SOURCE', payload: { mediaId: 'new', targetTime: 0 } },
    [
      [7, 100],
      [8, 20],
      [12, 20],
      [13, 100],
    ],
  ],
])('a volume that was drawn sounds the same over the same clips when %s', (_, edit, points) => {
  const drawn = volume([5, 100], [6, 20], [10, 20], [11, 100])
  const base = start()
  const tracks = [
    ...base.tracks.map((one) => (one.id === 't1' ? { ...one, automationKeyframes: drawn } : one)),
    track('t2', [], { type: 'audio', isMainAudioTrack: true, automationKeyframes: drawn }),
  ]
  // The first composition gets the same tracks as the state itself, so the two don't disagree
  // about the curves when the edit runs.
  const edited = run({ ...base, tracks, compositions: [{ ...base.compositions[0]!, tracks }] }, edit)
  // The same result is expected on the track that is edited and on the main audio track. The id is
  // passed as the message that names the track on failure.
  for (const id of ['t1', 't2'])
    expect(edited.tracks.find((one) => one.id === id)!.automationKeyframes, id).toEqual(volume(...points))
})

test('what is trimmed with its picture comes back with that', () => {
  // This yields six trims in the order A, B for 2, then 3, then 4 seconds. The first two shorten
  // both clips, the rest lengthen them again step by step.
  const trims = [2, 3, 4].flatMap((newDuration) =>
    ['A', 'B'].map(
      (clipId): EditorAction => ({
        type: 'RIPPLE_TRIM_CLIP',
        payload: { clipId, newDuration, newInPoint: 10, newOutPoint: 10 + newDuration },
      }),
    ),
  )
  const trimmed = run(start(), ...trims.slice(0, 2))
  // With A ending at 2, u1 loses its second half, and u3 comes forward by the 4 seconds that both
  // trims removed.
  expect(layout(trimmed, 'captions')).toBe('u1 1–2, u2 3–5, u3 5–7')
  const whole = run(trimmed, ...trims.slice(2))
  // The caption must regain its lost second, so a trim can't simply forget what it cut off.
  expect(layout(whole, 'captions')).toBe(STAYED.captions)
  expect(['b', 'c'].map((id) => clipOf(whole, id).start)).toEqual([4.5, 8.5])
})

test('a slider that is drawn to and fro leaves what lies over its picture as it was', () => {
  const history = createEditorHistory(start())
  // At rate 8 the picture lasts half a second, too short for the words over it. The last rate is
  // the original one, so working from that squeezed state would leave damage that rate 1 doesn't
  // undo.
  for (const rate of [1.5, 8, 1])
    history.apply(
      [{ type: 'UPDATE_CLIP_SPEED', payload: { clipId: 'B', speed: { mode: 'standard', rate } } }],
      { merge: 'speed', anew: true },
    )
  expect(placesOf(history.getState())).toEqual(STAYED)
  history.undo()
  // One undo empties the history, so the three changes were merged into a single step.
  expect(history.canUndo).toBe(false)
})

// Deleting B alone reports the caption, title and voice that go with it. When these are selected
// too, nothing was lost unasked, and a split deletes nothing, so a single message is expected.
// Each undo restores the full scene for the next edit.
test('what is deleted along by hand is told, and what was meant is not', () => {
  const told: string[] = []
  const history = createEditorHistory(start(), { onLostAlong: (clips) => told.push(clipsInWords(clips)) })
  const remove = (...clipIds: string[]) =>
    history.dispatch({ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds, forceRipple: true } })
  remove('B')
  history.undo()
  remove('B', 'u2', 'B-Name', 'b')
  history.undo()
  history.dispatch({ type: 'SPLIT_ALL_AT_TIME', payload: { time: 5.5 } })
  expect(told).toEqual(['1 Untertitel, „B-Name“ und „b“'])
})
