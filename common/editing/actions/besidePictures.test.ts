/*
 * Checks where titles, captions, voices and cutaways end up when the pictures below or above them
 * are deleted, trimmed, moved, split or frozen. The tests build a small project, send it through
 * run with one or more actions, and compare layout, which writes a track as ids with start and
 * end. The usual film is four takes of 4 seconds, A to D, from 0 to 16, so deleting one with
 * forceRipple brings what follows 4 seconds forward. Rows with syncLock hold the words and voices,
 * and several tests leave the lock off to show that a group or a link is enough.
 */
import { expect, test } from 'vitest'
import { followingKeyframes } from '@/common/motion'
import type { TimelineClip, TimelineTrack } from '@/common/project'
import { linkPair } from '../ops/links'
import type { EditorAction } from '../reducer/table'
import { caption, clip, clipOf, layout, project, round, run, sound, take, text, track } from '../testing'

test('the last picture takes its words along, too', () => {
  // The second caption, from 5 to 7, lies over B alone, and nothing follows B that could move up.
  const before = project([
    track('captions', [caption('u1', 1, 2), caption('u2', 5, 2)], { type: 'text', syncLock: true }),
    track('t1', [take('A', 0, 4), take('B', 4, 4)]),
  ])
  const left = run(before, { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } })
  // The caption over A is neither moved nor cut.
  expect(layout(left, 'captions')).toBe('u1 1–3')
})

test('captions of a file go with silent pictures, whatever song plays there', () => {
  // This local clip hides the helper of the same name further down.
  const words = text('a', 12, 2, { captionData: { text: 'Am See' } })
  // The song runs from 0 to 40 under all takes, so it could be mistaken for a narration that holds
  // the caption in place.
  const before = project([
    track('words', [words], { type: 'text', syncLock: true }),
    four(),
    track('sounds', [sound('Sommer', 0, 40)], { type: 'audio' }),
  ])
  // Muting the picture track makes its takes silent without touching the clips.
  const silent = { ...before, trackControls: { t1: { muted: true } } }
  const edit: EditorAction = { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['A'], forceRipple: true } }
  // A took 4 seconds, so 12 becomes 8. The caption moves although the song goes on.
  expect(layout(run(silent, edit), 'words')).toBe('a 8–10')
})

test.each<[string, boolean, EditorAction, string]>([
  [
    'a still below them',
    true,
    { type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 6, duration: 2 } },
    'a 1–3, b 5–7, c 9–11 | v 0.5–3.5, w 4.5–7.5, x 8.8–11.5',
  ],
  [
    'a picture that is deleted',
    false,
    { type: 'DELETE_CLIP', payload: { clipId: 'A', forceRipple: true } },
    'a 1–3, b 5–7, c 9–11 | v 0.5–3.5, w 4.5–7.5, x 8.8–11.5',
  ],
])('captions stay with a narrator whom nobody has named, beside %s', (_, hasAudio, edit, expected) => {
  // The flag hasAudio is set for all four media alike. The first case has pictures with sound, the
  // second silent ones.
  const media = ['A', 'B', 'C', 'D'].map((id) => ({ id, name: id, type: 'video' as const, hasAudio }))
  // Each caption lies within one of the sounds: a within v (0.5 to 3.5), b within w (4.5 to 7.5),
  // c within x (8.8 to 11.5). The sound track has a neutral name and no syncLock, so only this
  // overlap can tell that somebody speaks.
  const before = project(
    [
      track('words', [caption('a', 1, 2), caption('b', 5, 2), caption('c', 9, 2)], {
        type: 'text',
        syncLock: true,
      }),
      four(),
      track('Audio 2', [sound('v', 0.5, 3), sound('w', 4.5, 3), sound('x', 8.8, 2.7)], { type: 'audio' }),
    ],
    { media },
  )
  const after = run(before, edit)
  // Both cases expect the starting positions unchanged, though one edit inserts 2 seconds and the
  // other removes 4. Putting the two rows into one string shows a caption that has left its voice.
  expect([layout(after, 'words'), layout(after, 'Audio 2')].join(' | ')).toBe(expected)
})

test('a voice that other pictures have as well stays when one of them is deleted', () => {
  // The length decides the case: 6 seconds reach from 4.5 to 10.5 and so far into C, while 4
  // seconds end at 8.5, just behind B.
  const before = (length: number) =>
    project([
      track('t1', [take('A', 0, 4), take('B', 4, 4), take('C', 8, 4)]),
      track('voice', [sound('v', 4.5, length, true)], { type: 'audio', syncLock: true }),
    ])
  const edit: EditorAction = { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } }
  // The voice keeps its 6 seconds and starts where B was, as 4.5 now lies in the closed part.
  expect(layout(run(before(6), edit), 'voice')).toBe('v 4–10')
  // Only half a second lies over C here, and with takesAlong the voice goes with B. An empty
  // string means that the track has no clips left.
  expect(layout(run(before(4), { ...edit, takesAlong: true }), 'voice')).toBe('')
})

/**
 * Deletes a take and closes the gap in one action.
 */
const remove = (clipId: string): EditorAction => ({
  type: 'DELETE_CLIP',
  payload: { clipId, forceRipple: true },
})
/**
 * These helpers must stand above the table that follows: its rows call them while the module
 * loads, whereas the tests further up call four only once they run.
 */
const words = (...clips: TimelineClip[]) => track('words', clips, { type: 'text', syncLock: true })
const spoken = (...clips: TimelineClip[]) => track('voice', clips, { type: 'audio', syncLock: true })
/**
 * B lies from 4 to 8, C from 8 to 12 and D from 12 to 16. The numbers in the rows below are to be
 * read against these places.
 */
const four = () => track('t1', [take('A', 0, 4), take('B', 4, 4), take('C', 8, 4), take('D', 12, 4)])

// A row holds the name, the tracks, the edits in their order, and the expected words and voices.
// Later edits rely on earlier ones: splitting B gives B_a and B_b, and splitting B_b gives B_b_a,
// which can then be removed. In the first row, cutting Long at 10 instead of 30 takes away 20
// seconds, so what began at 31 begins at 11, and what began at 20 is gone.
test.each<[string, TimelineTrack[], EditorAction[], string, string]>([
  [
    'titles and voices of a part that is cut away go with it',
    [
      words(text('early', 3, 3), text('late', 20, 3), text('next', 31, 3)),
      track('t1', [take('Long', 0, 30), take('Next', 30, 5)]),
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
    'a caption over a cut is shown on both sides of the words that a slide brings between',
    [words(caption('b', 3, 2.5)), four(), spoken()],
    [{ type: 'SLIDE_CLIP', payload: { clipId: 'B', slideAmount: 1 } }],
    'b_b 3–4, b 5–6.5',
    '',
  ],
  [
    'a name keeps its length over a picture that stands still for a while',
    [words(text('b', 4.5, 3)), four(), spoken()],
    [{ type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 6.5, duration: 2 }, takesAlong: true }],
    'b 4.5–7.5',
    '',
  ],
  [
    'a name that is shown before its picture stands still, and longer behind that, is there meanwhile',
    [words(text('b', 4.5, 3)), four(), spoken()],
    [{ type: 'FREEZE_FRAME', payload: { clipId: 'B', freezeTime: 5, duration: 2 }, takesAlong: true }],
    'b 4.5–7.5',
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
    'a name stays over a take of which something is cut out below it',
    [words(text('b', 4.5, 3)), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 7 } },
      remove('B_b_a'),
    ],
    'b 4–6',
    '',
  ],
  [
    'a title over a whole take begins with it, also after something was cut out of that',
    [words(text('b', 4, 4)), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 6 } },
      remove('B_b_a'),
    ],
    'b 4–7',
    '',
  ],
  [
    'a look and a photo over a whole take end with it when something is cut out of that or off it',
    [words(clip('look', 4, 4, { type: 'solid' }), clip('photo', 8, 4, { type: 'image' })), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 5 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 6 } },
      remove('B_b_a'),
      { type: 'SPLIT_CLIP', payload: { clipId: 'C', splitTime: 10 } },
      remove('C_b'),
    ],
    'look 4–7, photo 7–10',
    '',
  ],
  [
    'a photo over a whole take goes on beginning with it when more of its beginning is shown',
    [words(clip('photo', 4, 4, { type: 'image' })), four(), spoken()],
    [
      {
        type: 'RIPPLE_TRIM_START',
        payload: { clipId: 'B', newDuration: 6, newInPoint: 8, newOutPoint: 14 },
      },
    ],
    'photo 4–8',
    '',
  ],
  [
    'a title over several takes begins where it did when what follows is cut out',
    [words(text('t', 5, 9)), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 6 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 7 } },
      remove('B_b_a'),
    ],
    't 5–14',
    '',
  ],
  [
    'black behind a picture goes with it where the next one comes first',
    [
      words(caption('a', 0.3, 2)),
      track('t1', [take('A', 0, 1), take('B', 3, 1)]),
      spoken(sound('v', 1.8, 1, true)),
    ],
    [{ type: 'MOVE_CLIP', payload: { clipId: 'B', newStart: 0, beforeClipId: 'A' } }],
    'a 3.3–5.3',
    'v 4.8–5.8',
  ],
  [
    'pictures change places under a narration that goes on',
    [words(caption('a', 1, 2)), four(), spoken(sound('v', 0.5, 15, true))],
    [{ type: 'MOVE_CLIP', payload: { clipId: 'A', newStart: 0, beforeClipId: null } }],
    'a 1–3',
    'v 0.5–15.5',
  ],
  [
    'a narration from the beginning on goes with its pictures',
    [words(caption('a', 1, 2)), four(), spoken(sound('v', 0, 7, true))],
    [{ type: 'MOVE_CLIP', payload: { clipId: 'D', newStart: 0, beforeClipId: 'A' } }],
    'a 5–7',
    'v 4–11',
  ],
  [
    'a title over two pictures is not shown before the first one when that gets shorter',
    [words(text('t', 5, 5)), four(), spoken()],
    [{ type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 6.4 } }],
    't 5–10',
    '',
  ],
  [
    'a title over two pictures stays over the one that is left',
    [words(text('t', 9, 5)), four(), spoken()],
    [{ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['A', 'B', 'C'], forceRipple: true } }],
    't 0–5',
    '',
  ],
  [
    'a long title that was over before the film is so now, too',
    [words(text('t', 2, 13)), four(), spoken()],
    [{ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['B'], forceRipple: true } }],
    't 2–12',
    '',
  ],
  [
    'a long title is as long again when the end of the film comes back',
    [words(text('t', 2, 13)), four(), spoken()],
    [1, 4].map((newDuration) => ({ type: 'TRIM_CLIP', payload: { clipId: 'D', newDuration, newStart: 12 } })),
    't 2–15',
    '',
  ],
  [
    'a title over two pictures that part goes with the first one',
    [words(text('t', 6, 5)), four(), spoken()],
    [{ type: 'MOVE_CLIP', payload: { clipId: 'C', newStart: 0, beforeClipId: 'A' } }],
    't 10–15',
    '',
  ],
  [
    'the title of the film stays at its beginning',
    [words(text('t', 0, 6)), four(), spoken()],
    [remove('B')],
    't 0–6',
    '',
  ],
  [
    'a mark through the whole film ends with it',
    [words(text('t', 0, 16)), four(), spoken()],
    [remove('B')],
    't 0–12',
    '',
  ],
  [
    'a mark from the first title on ends with the film',
    [words(text('t', 1, 15)), four(), spoken()],
    [remove('B')],
    't 1–12',
    '',
  ],
  [
    'a logo until the end of the film ends with it when a picture before the logo goes',
    [words(clip('t', 5, 11, { type: 'image' })), four(), spoken()],
    [remove('A'), remove('C')],
    't 1–8',
    '',
  ],
  [
    'a photo of which the shorter film has hardly room for any waits whole at its end',
    [words(clip('t', 13, 3, { type: 'image' })), four(), spoken()],
    [{ type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'D', time: 13.2 } }],
    't 13–16',
    '',
  ],
  [
    'a photo over the last picture covers no others when that comes first',
    [words(clip('t', 12, 4, { type: 'image' })), four(), spoken()],
    [{ type: 'MOVE_CLIP', payload: { clipId: 'D', newStart: 0, beforeClipId: 'A' } }],
    't 0–4',
    '',
  ],
  [
    'a photo until the end of the film leaves free what is shown more of the last picture',
    [words(clip('t', 10, 6, { type: 'image' })), four(), spoken()],
    [{ type: 'TRIM_CLIP', payload: { clipId: 'D', newDuration: 8 } }],
    't 10–16',
    '',
  ],
  [
    'a drawn title begins where it did when something behind that is cut out of its recording',
    [words(clip('t', 5, 3, { type: 'graphic' })), four(), spoken()],
    [
      { type: 'SPLIT_CLIP', payload: { clipId: 'B', splitTime: 6 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'B_b', splitTime: 7 } },
      remove('B_b_a'),
    ],
    't 5–7',
    '',
  ],
  [
    'a name over a still is there when that is cut in two and made longer',
    [words(text('t', 1, 3)), four(), spoken()],
    [
      { type: 'FREEZE_FRAME', payload: { clipId: 'A', freezeTime: 2, duration: 2 } },
      { type: 'SPLIT_CLIP', payload: { clipId: 'A_freeze', splitTime: 3 } },
      { type: 'TRIM_CLIP', payload: { clipId: 'A_freeze_b', newDuration: 2 } },
    ],
    't 1–4',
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
  // Frozen at 6.5 for 2 seconds, a caption from 4.5 to 7.5 is split into 4.5 to 6.5 and 8.5 to
  // 9.5, which adds up to its old 3 seconds. A plain title in the same place stays in one piece
  // and keeps its length.
  const edited = run(project(tracks), ...edits)
  // Both rows are compared at once, so a failure shows words and voices together.
  expect([layout(edited, 'words'), layout(edited, 'voice')]).toEqual([texts, voices])
})

test('a voice that is longer than its trimmed picture leaves all later ones at theirs', () => {
  // The voices start 0.2 seconds after their takes and last 3.6: a from 0.2 to 3.8, b from 4.2 to
  // 7.8, c from 8.2, d from 12.2.
  const voices = ['a', 'b', 'c', 'd'].map((id, at) => sound(id, at * 4 + 0.2, 3.6, true))
  const behind = (clipId: string, time: number) =>
    ({ type: 'TRIM_AWAY_BEHIND', payload: { clipId, time } }) as const
  const rowsOf = (...edits: EditorAction[]) => {
    // The tracks are read by position and not by id, since a voice that no longer fits may land on
    // a track that did not exist before.
    const { tracks } = run(project([four(), spoken(...voices)]), ...edits)
    // Starts are rounded, because steps such as 4.2 minus 0.3 are not exact in floating point.
    return tracks
      .slice(1)
      .map(({ clips }) => clips.map(({ id, start }) => `${id} ${round(start)}`).join(', '))
  }
  // A loses 0.3 seconds and the later voices move by as much. Voice a still ends at 3.8, just
  // before b at 3.9, so one row is enough.
  expect(rowsOf(behind('A', 3.7))).toEqual(['a 0.2, b 3.9, c 7.9, d 11.9'])
  // Cutting A at 2 moves b to 2.2 while a sounds until 3.8, so they need two rows. C then lies
  // from 6 to 10, and cutting it at 8 brings d to 8.2, where c still sounds; d therefore shares
  // the row of b.
  expect(rowsOf(behind('A', 2), behind('C', 8))).toEqual(['b 2.2, d 8.2', 'a 0.2, c 6.2'])
})

test('a voice goes with its deleted picture where others speak over the rest', () => {
  // Voice b runs from 4.2 to 10.2, over B and 2.2 seconds of C, and the next voice starts only
  // after it.
  const longer = [sound('a', 0.2, 3, true), sound('b', 4.2, 6, true), sound('c', 10.4, 1.5, true)]
  const spokenIn = (voices: TimelineClip[]) =>
    layout(run(project([four(), spoken(...voices)]), remove('B')), 'voice')
  // Nobody else speaks over the beginning of C, so b stays with its 6 seconds. Voice c would come
  // to 6.4, within b, and is no longer on this row.
  expect(spokenIn(longer)).toBe('a 0.2–3.2, b 4–10')
  // Now c speaks over C from 8.4 on, so b belongs to B and goes with it, and c moves up by 4
  // seconds.
  expect(spokenIn([...longer.slice(0, 2), sound('c', 8.4, 3.5, true)])).toBe('a 0.2–3.2, c 4.4–7.9')
})

test.each([true, false])(
  'a plate goes with the title of its group, its song plays on (Sync Lock: %s)',
  (syncLock) => {
    // Title, plate and song share one group, but the song lies under the whole film and not just
    // under C.
    const groupId = 'g'
    // Run with and without the lock, to show that the group alone carries the plate along.
    const plates = track('v2', [clip('Plate', 9, 2, { groupId, type: 'image' })], { syncLock })
    const song = track('a1', [{ ...sound('song', 0, 16), groupId }], { type: 'audio' })
    const before = project([words(text('Name', 9, 2, { groupId })), plates, four(), song])
    const rowsAfter = (edit: EditorAction) => ['v2', 'a1'].map((id) => layout(run(before, edit), id))
    // The plate moves up with the title over C, from 9 to 5.
    expect(rowsAfter(remove('A'))).toEqual(['Plate 5–7', 'song 0–16'])
    // Without C the title has no picture left, and the plate goes as well. The song keeps its 16
    // seconds although the film is now 12 long.
    expect(rowsAfter(remove('C'))).toEqual(['', 'song 0–16'])
  },
)

test.each<[string, EditorAction, string]>([
  [
    'gets shorter',
    { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 6 } },
    'Sea 5–7 | Title 5.5–6.5',
  ],
  ['is deleted', remove('B'), 'Sea 4–6 | Title 4.5–5.5'],
])('a title stays over the cutaway that it names when the picture below %s', (_, edit, expected) => {
  // The cutaway has a known size and is shown at full scale, unlike the small picture in the next
  // test.
  const size = { width: 1920, height: 1080 }
  const media = [{ id: 'sea', name: 'sea', type: 'video' as const, duration: 60, ...size }]
  // Sea lies from 5 to 7 and the title from 5.5 to 6.5, both wholly over B.
  const sea = clip('Sea', 5, 2, { mediaId: 'sea', props: { scale: 100 } })
  const rows = [words(text('Title', 5.5, 1)), track('v2', [sea], { syncLock: true }), four()]
  const after = run(project(rows, { media }), edit)
  // Cutting B at 6 leaves both in place. Without B the cutaway starts at 4, and the title still
  // begins half a second after it.
  expect(['v2', 'words'].map((id) => layout(after, id)).join(' | ')).toBe(expected)
})

/**
 * Builds a curve with a single point. It has to be declared before the table below, which calls it
 * while the module loads.
 */
const led = (value: number) => followingKeyframes([{ time: 0, value }], 'way')
// The first title names Sea as its parent. The second names no clip, but its curves hold the same
// 600 and 300 at which Sea is placed.
test.each<[string, Partial<TimelineClip>]>([
  ['is led by', { parentClipId: 'Sea' }],
  ['follows something in', { keyframes: { posX: led(600), posY: led(300) } }],
])('a title that %s a small picture stays with it, whatever is deleted below', (_, more) => {
  const media = [{ id: 'sea', name: 'sea', type: 'video' as const, duration: 60, width: 1920, height: 1080 }]
  // Sea lies from 6.5 to 10.5, so it begins over B and ends over C. The title, from 8.5 to 10,
  // lies over C alone.
  const sea = clip('Sea', 6.5, 4, { mediaId: 'sea', props: { scale: 30, posX: 600, posY: 300 } })
  const rows = [words(text('Title', 8.5, 1.5, more)), track('v2', [sea], { syncLock: true }), four()]
  const placesWithout = (id: string) => {
    const after = run(project(rows, { media }), remove(id))
    return ['v2', 'words'].map((row) => layout(after, row)).join(' | ')
  }
  // Without B, both move 2.5 seconds, and the title stays 2 seconds behind the start of Sea. Had
  // it followed C, it would have moved by 4.
  expect(placesWithout('B')).toBe('Sea 4–8 | Title 6–7.5')
  // C is the only take under the title, which still stays, because the picture it belongs to does.
  expect(placesWithout('C')).toBe('Sea 6.5–10.5 | Title 8.5–10')
})

test('the sound with which a title comes goes with it when the picture below them gets shorter or is deleted', () => {
  // The noise begins 0.1 seconds before its title and is tied to it by sfxForClipId; its track has
  // no syncLock.
  const noise = { ...sound('whoosh', 4.9, 0.5), sfxId: 'whoosh', sfxForClipId: 'Name' }
  const before = project([words(text('Name', 5, 2)), four(), track('SFX', [noise], { type: 'audio' })])
  const after = run(before, { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 6 } })
  // B now ends at 6, so the title moves from 5 to 4 to end with it, and the noise keeps its lead
  // of 0.1 seconds.
  expect([layout(after, 'words'), layout(after, 'SFX')]).toEqual(['Name 4–6', 'whoosh 3.9–4.4'])
  const without = run(before, remove('B'))
  // Title and noise lie within B's stretch and disappear together.
  expect([layout(without, 'words'), layout(without, 'SFX')]).toEqual(['', ''])
})

test('a film that is seen in the letters of a title stays there when its picture gets shorter', () => {
  // Sea takes its shape from the title through trackMatteSource, so the two only work at the same
  // time.
  const sea = clip('Sea', 5, 2, { trackMatteSource: 'Name', trackMatteType: 'alpha' })
  const before = project([words(text('Name', 5, 2)), track('v2', [sea], { syncLock: true }), four()])
  const after = run(before, { type: 'TRIM_AWAY_BEHIND', payload: { clipId: 'B', time: 6 } })
  // Both move by 1 second to end with B at 6. A cutaway of the same length without this tie stays
  // at 5 when B is cut there.
  expect([layout(after, 'words'), layout(after, 'v2')]).toEqual(['Name 4–6', 'Sea 4–6'])
})

test('titles of a group that lie over pictures of their own stay there', () => {
  const names = words(text('A-Name', 1, 2, { groupId: 'g' }), text('C-Name', 9, 2, { groupId: 'g' }))
  // C-Name follows its take by 4 seconds while A-Name stays, so the distance within the group
  // shrinks from 8 to 4.
  expect(layout(run(project([names, four()]), remove('B')), 'words')).toBe('A-Name 1–3, C-Name 5–7')
})

test('a group stays together when the film closes up, but whoever moves one of it means that alone', () => {
  const groupId = 'g'
  // Logo and C share a group, Rest belongs to none, and the sound c is tied to C by a linked pair.
  // The upper track has no syncLock.
  const before = project(
    [
      track('v2', [clip('Logo', 9, 2, { groupId }), clip('Rest', 5, 2)]),
      track('t1', [take('A', 0, 4), take('B', 4, 4), { ...take('C', 8, 4), groupId }]),
      track('a1', [{ ...take('c', 8, 4), type: 'audio' as const }]),
    ],
    { linkedPairs: [linkPair('C', 'c')] },
  )
  const closed = run(before, { type: 'DELETE_CLIP', payload: { clipId: 'B', forceRipple: true } })
  // Reads the tracks above the last two, however many there are by then: Logo and Rest both end up
  // from 5 to 7 and cannot share one.
  const rows = closed.tracks.slice(0, -2).map(({ id }) => layout(closed, id))
  expect([rows, layout(closed, 't1'), layout(closed, 'a1')]).toEqual([
    ['Logo 5–7', 'Rest 5–7'],
    'A 0–4, C 4–8',
    'c 4–8',
  ])
  const moved = run(before, { type: 'MOVE_CLIP', payload: { clipId: 'C', newStart: 0, beforeClipId: 'A' } })
  // Moving C by hand to the front leaves Logo at 9, whereas closing the gap took it along.
  expect(layout(moved, 'v2')).toBe('Rest 5–7, Logo 9–11')
})

test('the sound of a picture that is only a guide is none of the film either, until that is', () => {
  const sounds = ['m', 'Rekorder']
  // One sound has the same medium as the picture, the other has a medium of its own. Both are
  // linked to the picture, so the link alone cannot decide.
  const heard = sounds.map((mediaId) => clip(mediaId, 0, 4, { type: 'audio', mediaId }))
  const film = project(
    [track('t1', [clip('Bild', 0, 4, { mediaId: 'm' })]), track('a1', heard, { type: 'audio' })],
    { linkedPairs: sounds.map((id) => linkPair('Bild', id)) },
  )
  // Gives the flags of picture, own sound and recorder in this order; a clip without the flag
  // counts as false.
  const guides = (state: typeof film) =>
    ['Bild', ...sounds].map((id) => Boolean(clipOf(state, id).guideLayer))
  const toggle: EditorAction = { type: 'TOGGLE_GUIDE_LAYER', payload: { clipId: 'Bild' } }
  // The picture's own sound becomes a guide with it, while the separate recording stays in the
  // film.
  expect(guides(run(film, toggle))).toEqual([true, true, false])
  // A second toggle restores the start, so the sound has to follow both ways.
  expect(guides(run(film, toggle, toggle))).toEqual([false, false, false])
  const lock: EditorAction = { type: 'UPDATE_CLIP_PROPS', payload: { clipId: 'm', props: { locked: true } } }
  // A locked sound is left as it is, even though its picture changes.
  expect(guides(run(film, lock, toggle))).toEqual([true, false, false])
})
