/*
 * Checks what happens on other tracks when a tool changes the pictures: captions, titles, voices,
 * cutaways and further cameras should go along where they belong to a picture and stay where they
 * don't. The tests build a small project, send it through callTool, and mostly compare layouts,
 * texts such as 'a 0–2, b 4–6' with the start and end of the clips in a track. Tables of cases
 * share one test body, so a new case there is a new row. Many tests also check the tool's answer,
 * which has to tell what moved or stayed.
 */
import { expect, test } from 'vitest'
import { clip, clipOf, layout, project, track } from '@/common/editing/testing'
import {
  clipEnd,
  type EditorState,
  type MediaItem,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { clipTimeToSourceTime } from '@/common/speed'
import { callTool } from '../testing'
import type { ToolInput } from '../types'

const CLIP_S = 6
const PEOPLE = Array.from({ length: 10 }, (_, i) => `p${i + 1}`)
const media: MediaItem[] = [
  ...PEOPLE.map((id) => ({ id: `m_${id}`, name: id, type: 'video' as const, duration: 60, hasAudio: true })),
  { id: 'photo', name: 'Foto', type: 'image' },
  { id: 'song', name: 'Lied', type: 'audio', duration: 200 },
]

/** Ten people speak for six seconds each, with captions for all they say, a title over the first, and music below. */
function interviews(captions: number, said: Partial<TimelineTrack> = {}): EditorState {
  // With 60 captions each has a second and is shown for 0.9 s of it, so 0.1 s parts neighbours;
  // with 300 they follow every 0.2 s.
  const length = (10 * CLIP_S) / captions
  const words = Array.from({ length: captions }, (_, i) =>
    clip(`cap_${i}`, i * length, length * 0.9, { type: 'text', props: { text: `${i}`, wordTimes: [0] } }),
  )
  // The recordings begin at different points, p1 at 10 s and p2 at 11 s, so heardUnder shows a
  // wrong second as well as a wrong person.
  const film = PEOPLE.map((id, i) =>
    clip(id, i * CLIP_S, CLIP_S, { mediaId: `m_${id}`, inPoint: 10 + i, outPoint: 10 + i + CLIP_S }),
  )
  return project(
    [
      track('titles', [clip('title', 1, 3, { type: 'text', props: { text: 'Sommer' } })], { type: 'text' }),
      track('said', words, { type: 'text', ...said }),
      track('t1', film),
      track('music', [clip('song', 0, 60, { type: 'audio', mediaId: 'song' })], { type: 'audio' }),
    ],
    { media },
  )
}

/** What is heard while each caption is shown: whose recording, from when to when. */
function heardUnder(state: EditorState): Map<string, string> {
  const clipsOf = (id: string) => state.tracks.find((one) => one.id === id)!.clips
  // The bounds are strict, so a time on a cut belongs to nobody. That is why the calls below ask
  // 0.001 s inside a caption; toFixed(2) rounds this away again, also at double speed, where it is
  // 0.002 s.
  const wordAt = (time: number) => {
    const found = clipsOf('t1').find((one) => one.start < time && time < clipEnd(one))
    return found && `${found.mediaId} ${clipTimeToSourceTime(found, time - found.start).toFixed(2)}`
  }
  return new Map(
    clipsOf('said').map((one) => [one.id, `${wordAt(one.start + 0.001)} – ${wordAt(clipEnd(one) - 0.001)}`]),
  )
}

// The columns are the wish, the call, what the answer says was taken along, the captions left of
// 60, and the start of the title. Six captions lie over each person: p3 at double speed takes its
// own 6 and the 42 of p4 to p10, hence 48. The swap moves 12 captions, and the title from 1 s to 7
// s. Cutting 2 s from p4 loses 2 captions and moves the 4 left there with the 36 behind, hence 40.
test.each<[string, [string, ToolInput], string, number, number]>([
  ['Tausche Clip 1 und 2', ['move_clip', { clipId: 'p1', start: 6 }], '12 captions, title', 60, 7],
  ['Mach Clip 3 doppelt so schnell', ['set_speed', { clip_id: 'p3', rate: 2 }], '48 captions', 60, 1],
  ['Clip 1 in Zeitlupe', ['set_speed', { clip_id: 'p1', rate: 0.5 }], '60 captions, title', 60, 2],
  ['Lösche Clip 2', ['delete_clip', { clipId: 'p2', forceRipple: true }], '48 captions', 54, 1],
  [
    'Schneide die ersten 2 Sekunden von Clip 4 weg',
    ['trim_clip', { clipId: 'p4', newStart: 18, newDuration: 4, newInPoint: 15, newOutPoint: 19 }],
    '40 captions',
    58,
    1,
  ],
  ['Schieb Clip 5 ans Ende', ['move_clip', { clipId: 'p5', start: 60 }], '36 captions', 60, 1],
  [
    'Füge das Bild nach Clip 1 ein',
    ['insert_from_source', { media_id: 'photo', mode: 'insert', timeline_time: 6 }],
    '54 captions',
    60,
    1,
  ],
])('%s: captions are shown while their words are said', async (_, [name, input], taken, left, title) => {
  // The second round has 300 captions of 0.18 s. The numbers in taken_along are written for 60, so
  // they are checked in the first round alone.
  for (const times of [1, 5]) {
    const film = interviews(60 * times)
    const { result, after, history } = await callTool(name, input, film)
    if (times === 1) expect(result).toMatchObject({ ok: true, taken_along: taken })
    const [before, now] = [heardUnder(film), heardUnder(after)]
    // Captions whose words were cut away have to be gone: without p2, 54 are left, and 270 in the
    // second round.
    expect(now.size).toBe(left * times)
    // A caption may lie elsewhere now, but the recording and the seconds under it must be the
    // same.
    for (const [id, words] of now) expect(words, id).toBe(before.get(id))
    // The music lies under the whole film, so it keeps 0–60 also when the film gets shorter.
    expect([clipOf(after, 'title').start, layout(after, 'music')]).toEqual([title, 'song 0–60'])
    // One undo has to bring back the pictures and what went with them, so the tool must apply both
    // as one step.
    history.undo()
    expect(history.getState().tracks).toEqual(film.tracks)
  }
})

// The last two columns are the voices and the captions afterwards. In the swap l1 at 0–4 goes with
// p1 to 6–10, and l2 with p2 to 0–5. With p2 twice as fast p3 begins at 9, but l2 keeps its 5 s
// and speaks until 11, so l3 waits until then.
test.each<[string, [string, ToolInput], string, string]>([
  [
    'Tausche',
    ['move_clip', { clipId: 'p1', start: 6 }],
    'l2 0–5, l1 6–10, l3 12–17',
    'b 0–5, a 6–10, c 12–17',
  ],
  ['Lösche', ['delete_clip', { clipId: 'p2', forceRipple: true }], 'l1 0–4, l3 6–11', 'a 0–4, c 6–11'],
  // Nobody speaks at once.
  [
    'Schneller',
    ['set_speed', { clip_id: 'p2', rate: 2 }],
    'l1 0–4, l2 6–11, l3 11–16',
    'a 0–4, b 6–11, c 11–16',
  ],
])(
  '%s: a voice over its picture goes with it, and its captions with the voice',
  async (_, call, voices, words) => {
    const row = PEOPLE.slice(0, 3).map((id, i) => clip(id, i * CLIP_S, CLIP_S, { mediaId: `m_${id}` }))
    // Voices and captions are made from this one list of times, so a difference between them
    // afterwards comes from the tool.
    const said = [clip('a', 0, 4), clip('b', 6, 5), clip('c', 12, 5)]
    const lines = said.map((one, i) => ({ ...one, id: `l${i + 1}`, type: 'audio' as const }))
    const captions = said.map((one) => ({ ...one, type: 'text' as const, isCaption: true }))
    const film = project(
      [track('said', captions), track('t1', row), track('lines', lines, { name: 'Sprecher' })],
      { media },
    )
    const { after } = await callTool(...call, film)
    expect([layout(after, 'lines'), layout(after, 'said')]).toEqual([voices, words])
  },
)

/**
 * spoken and written differ by isCaption alone: the first is a caption of what is heard, the
 * second a title set by hand.
 */
const spoken = (id: string, start: number, duration: number) =>
  clip(id, start, duration, { type: 'text', isCaption: true })
const written = (id: string, start: number, duration: number) => clip(id, start, duration, { type: 'text' })
/**
 * Two stills side by side, at 0–3.3 and 3.3–6.6; films has the same spans as video.
 */
const photos = [0, 3.3].map((start, i) => clip(`p${i + 1}`, start, 3.3, { type: 'image', mediaId: 'photo' }))
const films = photos.map((one, i) => ({ ...one, type: 'video' as const, mediaId: `m_p${i + 1}` }))
const sound = (id: string, start: number, duration: number) => clip(id, start, duration, { type: 'audio' })
/**
 * Puts p1 where p2 begins, which makes the two change places.
 */
const swap: [string, ToolInput] = ['move_clip', { clipId: 'p1', start: 3.3 }]
const LAST = { clipId: 'p2', forceRipple: true }

// Track w holds what should follow; the string is its layout afterwards, and the pattern, where
// given, fits the one warning that something stayed. In the first row b lies 0.7 s into p2, which
// begins at 0 after the swap, so b comes to 0.7–2.7. Where captions begin a little early, c starts
// 0.1 s before p3; moved by 3.3 s it would start at 3.2, still over p1, and is held at 3.3.
test.each<[string, TimelineTrack[], [string, ToolInput], string, RegExp?]>([
  [
    'captions of photos with music',
    [
      track('w', [spoken('a', 0, 2), spoken('b', 4, 2)]),
      track('t1', photos),
      track('Musik', [sound('s', 0, 7)]),
    ],
    swap,
    'b 0.7–2.7, a 3.3–5.3',
  ],
  [
    'captions of photos with a sound that nobody has named',
    [
      track('w', [spoken('a', 0, 2), spoken('b', 4, 2)]),
      track('t1', photos),
      track('a1', [sound('s', 0, 11)]),
    ],
    swap,
    'a 0–2, b 4–6',
    /^2 captions stayed with the sound/,
  ],
  [
    'captions of voices that touch',
    [
      track('w', [spoken('a', 1.1, 2), spoken('b', 3.3, 2)]),
      track('t1', photos),
      track('Sprecher', [sound('s1', 1.1, 2.2), sound('s2', 3.3, 2)]),
    ],
    ['delete_clip', LAST],
    'a 1.1–3.1',
  ],
  [
    'captions of what was said where a photo lies now',
    [track('w', [spoken('a', 0, 2), spoken('b', 3.5, 2)]), track('t1', films)],
    ['insert_from_source', { media_id: 'photo', mode: 'overwrite', timeline_time: 3.3 }],
    'a 0–2',
  ],
  [
    'captions that begin a little before their picture',
    [
      track('w', [spoken('a', 0, 3.25), spoken('b', 3.3, 3), spoken('c', 6.5, 2.5)]),
      track('t1', [...films, clip('p3', 6.6, 3.3, { mediaId: 'm_p3' })]),
    ],
    ['move_clip', { clipId: 'p3', start: 3.3 }],
    'a 0–3.25, c 3.3–5.7, b 6.6–9.6',
  ],
  [
    'first and last words of a film',
    [track('w', [written('a', 0, 2), written('b', 4.6, 2)]), track('t1', films)],
    swap,
    'a 0–2, b 4.6–6.6',
    /^a, b lay over .* and stayed/,
  ],
  [
    'a title as long as the first picture',
    [track('w', [written('a', 0, 3.3)]), track('t1', films)],
    swap,
    'a 0–3.3',
    /^a lay over .* and stayed/,
  ],
  [
    'a title as long as the first picture, which goes,',
    [track('w', [written('a', 0, 3.3)]), track('t1', films)],
    ['delete_clip', { clipId: 'p1', forceRipple: true }],
    'a 0–3.3',
    /^a lay over .* and stayed/,
  ],
  [
    'names of people who change places',
    [track('w', [written('a', 0, 2), written('b', 3.3, 2)]), track('t1', films)],
    swap,
    'b 0–2, a 3.3–5.3',
  ],
  [
    'a title above the names of places',
    [track('w', [written('a', 0, 2), { ...written('b', 3.3, 2), props: { posY: 400 } }]), track('t1', films)],
    swap,
    'a 0–2',
    /^a lay over .* and stayed/,
  ],
  [
    'titles that follow each other over a picture that begins later',
    [track('w', [written('a', 0, 1.5), written('b', 1.5, 1.5)]), track('t1', films)],
    ['trim_clip', { clipId: 'p1', newStart: 0, newDuration: 2.8, newInPoint: 0.5, newOutPoint: 3.3 }],
    'a 0–1, b 1–2.5',
  ],
  [
    'titles that follow each other over a picture that is faster',
    [
      track('w', [written('a', 0, 3), written('b', 3, 3), written('c', 6, 3)]),
      track('t1', [clip('p1', 0, 10), clip('p2', 10, 5)]),
    ],
    ['set_speed', { clip_id: 'p1', rate: 2 }],
    'a 0–1.5, b 1.5–3, c 3–4.5',
  ],
  [
    'words written by hand for all that is said',
    [
      track(
        'w',
        [0, 1, 2, 3, 4, 5].map((at) => written(`w${at}`, at, 1)),
      ),
      track('t1', [clip('p1', 0, 6)]),
    ],
    ['trim_clip', { clipId: 'p1', newStart: 0, newDuration: 4, newInPoint: 2, newOutPoint: 6 }],
    'w2 0–1, w3 1–2, w4 2–3, w5 3–4',
  ],
  [
    'words written by hand whose picture changes places',
    [
      track(
        'w',
        [0, 1.1, 2.2, 3.3, 4.4, 5.5].map((at, i) => written(`w${i}`, at, 1.1)),
      ),
      track('t1', films),
    ],
    swap,
    'w3 0–1.1, w4 1.1–2.2, w5 2.2–3.3, w0 3.3–4.4, w1 4.4–5.5, w2 5.5–6.6',
  ],
  [
    'days of several pictures, of which one is shorter',
    [
      track('w', [written('a', 0, 4), written('b', 4, 8), written('c', 12, 4)]),
      track(
        't1',
        [0, 4, 8, 12].map((at, i) => clip(`p${i + 1}`, at, 4)),
      ),
    ],
    ['trim_clip', { clipId: 'p2', newStart: 4, newDuration: 2, newInPoint: 2, newOutPoint: 4 }],
    'a 0–4, b 4–10, c 10–14',
    /^b lay over .* and stayed/,
  ],
  [
    'names of people of whom the first one goes',
    [track('w', [written('a', 0.5, 1.5), written('b', 3.8, 2.5)]), track('t1', films)],
    ['delete_clip', { clipId: 'p1', forceRipple: true }],
    'b 0.5–3',
  ],
  [
    'a cutaway over a cut that moves',
    [track('w', [{ ...photos[0]!, id: 'c', start: 2.3, duration: 2 }]), track('t1', films)],
    ['trim_clip', { clipId: 'p1', newStart: 0, newDuration: 2.3, newInPoint: 1, newOutPoint: 3.3 }],
    'c 1.3–3.3',
  ],
  [
    'a camera over a cut behind a picture that is faster',
    [track('w', [clip('c', 4, 8)]), track('t1', [clip('p1', 0, 3), clip('p2', 3, 7), clip('p3', 10, 9)])],
    ['set_speed', { clip_id: 'p2', rate: 2 }],
    'c 3–8.5',
  ],
  [
    'a camera over a cut before a picture that is faster',
    [track('w', [clip('c', 2, 7)]), track('t1', [clip('p1', 0, 3), clip('p2', 3, 7), clip('p3', 10, 9)])],
    ['set_speed', { clip_id: 'p2', rate: 2 }],
    'c 2–6.5',
  ],
  [
    'a title over a cut behind a picture that is faster',
    [track('w', [written('c', 4, 8)]), track('t1', [clip('p1', 0, 3), clip('p2', 3, 7), clip('p3', 10, 9)])],
    ['set_speed', { clip_id: 'p2', rate: 2 }],
    'c 3–8.5',
  ],
  [
    'a sound at a cut of which one picture goes',
    [track('w', [{ ...sound('s', 3.1, 0.5) }], { type: 'audio' }), track('t1', films)],
    ['delete_clip', { clipId: 'p1', forceRipple: true }],
    's 0–0.5',
  ],
  [
    'lines that reach over a cut',
    [track('w', [sound('a', 0.2, 3.4), sound('b', 3.8, 2.6)], { name: 'Sprecher' }), track('t1', photos)],
    swap,
    'b 0.5–3.1, a 3.5–6.9',
  ],
  [
    'words over a picture that is only split',
    [track('w', [written('a', 3.8, 2)]), track('t1', films)],
    ['split_clip', { clipId: 'p2', splitTime: 4.2 }],
    'a 3.8–5.8',
  ],
  [
    'names that last as long as their pictures',
    [track('w', [written('a', 0, 3.3), written('b', 3.3, 3.3)]), track('t1', films)],
    ['delete_clip', LAST],
    'a 0–3.3',
  ],
  [
    'last words of a film',
    [track('w', [written('a', 0, 1), written('b', 4.6, 2)]), track('t1', films)],
    ['delete_clip', LAST],
    'a 0–1, b 1.3–3.3',
  ],
])(
  '%s are where they belong, and what may belong elsewhere is told',
  async (_, tracks, call, words, told) => {
    const { result, after } = await callTool(...call, project(tracks, { media }))
    // In the rows with a faster p2 of 7 s, that picture ends at 6.5 instead of 10. A clip that
    // ended at 12, 2 s into p3, therefore ends at 8.5.
    expect(layout(after, 'w')).toBe(words)
    // Warnings about other things are let through; those with 'stayed' are compared in full, and a
    // row without a pattern demands that there be none.
    const warnings = ((result.warnings ?? []) as string[]).filter((warning) => warning.includes('stayed'))
    expect(warnings).toEqual(told ? [expect.stringMatching(told)] : [])
  },
)

// Splitting off the first second and deleting it must lead to the same as trimming it: 2.3 s from
// inPoint 1. At rate 2 the 3.3 s become 1.65 s.
test.each<[string, [string, ToolInput][], object]>([
  [
    'trimmed',
    [['trim_clip', { clipId: 'p1', newStart: 0, newDuration: 2.3, newInPoint: 1, newOutPoint: 3.3 }]],
    { start: 0, duration: 2.3, inPoint: 1 },
  ],
  [
    'cut, and its beginning deleted',
    [
      ['split_clip', { clipId: 'p1', splitTime: 1 }],
      ['delete_clip', { clipId: 'p1_a', forceRipple: true }],
    ],
    { start: 0, duration: 2.3, inPoint: 1 },
  ],
  ['faster', [['set_speed', { clip_id: 'p1', rate: 2 }]], { start: 0, duration: 1.65, speed: { rate: 2 } }],
])('who was filmed at the same time stays in step with a picture that is %s', async (_, calls, wanted) => {
  // face has p1's place, length and source under an id of its own, and voice is its linked sound.
  // The calls name neither of them, so what changes in them comes from the tool.
  const face = { ...films[0]!, id: 'face' }
  const pair = { id1: 'face', id2: 'voice', videoClipId: 'face', audioClipId: 'voice' }
  const own = track('a1', [{ ...face, id: 'voice', type: 'audio' }])
  let film = project([track('v2', [face]), track('t1', films), own], { media, linkedPairs: [pair] })
  // Each call starts from the state that the one before left, so p1_a exists when it is to be
  // deleted.
  for (const call of calls) film = (await callTool(...call, film)).after
  expect(clipOf(film, 'face')).toMatchObject(wanted)
  expect(clipOf(film, 'voice')).toMatchObject(wanted)
})

test('the other cameras of a concert stay in time with a film into which something comes', async () => {
  const [wide, near, far, cutaway] = [
    clip('wide', 0, 50, { mediaId: 'm_p1', inPoint: 5 }),
    clip('near', 2, 40, { mediaId: 'm_p2', inPoint: 0 }),
    clip('far', 5, 16, { mediaId: 'm_p3', inPoint: 0 }),
    clip('cutaway', 19, 2, { mediaId: 'm_p4', inPoint: 0 }),
  ]
  const tracks = [track('v4', [cutaway]), track('v3', [far]), track('v2', [near]), track('t1', [wide])]
  // Five seconds come in at 20 s. Cameras that run across this point are cut there and go on 5 s
  // later: near, at 2–42, becomes 2–20 and 25–47.
  const input = { media_id: 'm_p5', source_out: 5, timeline_time: 20, mode: 'insert' }
  const { after } = await callTool('insert_from_source', input, project(tracks, { media }))
  expect(['v2', 'v3'].map((id) => layout(after, id))).toEqual([
    'near_a 2–20, near_b 25–47',
    'far_a 5–20, far_b 25–26',
  ])
  // The cutaway at 19–21 spans the same point but must not be cut in two.
  expect(after.tracks[0]!.clips).toHaveLength(1)
})

test('titles that come to stand on each other are told of', async () => {
  // The two stand apart when both stay and also when both go with their pictures. If just one goes
  // they overlap, and the answer has to name them.
  const titles = track('w', [written('film', 0, 3), written('place', 3.8, 2)])
  const { result } = await callTool(...swap, project([titles, track('t1', films)], { media }))
  expect(result.warnings).toContainEqual(expect.stringMatching(/^film and place stand on each other/))
})

test('captions on a locked track stay where they are, and the answer says so', async () => {
  // The swap would take 12 captions along, 6 from each person. On a locked track they stay, and
  // only the title is reported as taken.
  const film = interviews(60, { locked: true })
  const { result, after } = await callTool('move_clip', { clipId: 'p1', start: 6 }, film)
  expect(result).toMatchObject({ taken_along: 'title', warnings: ['locked, so they stayed: 12 captions'] })
  expect(layout(after, 'said')).toBe(layout(film, 'said'))
})

test('all captions are deleted in one call, and nothing else', async () => {
  const film = interviews(60)
  // The id given is that of the track, not of a clip, and stands for the whole row of captions.
  const { result, after } = await callTool('delete_clip', { clipId: 'said', forceRipple: true }, film)
  expect(result).toMatchObject({ ok: true, captions: 60 })
  expect(after.tracks.flatMap(({ clips }) => clips).map(({ id }) => id)).toEqual(['title', ...PEOPLE, 'song'])
})

test('a title or cutaway that is deleted leaves the later ones at their pictures', async () => {
  const film = project([track('w', [written('a', 0, 2), written('b', 4, 2)]), track('t1', films)], { media })
  // Even with forceRipple the gap on w stays open, as b belongs over p2 and not behind a.
  const { result, after } = await callTool('delete_clip', { clipId: 'a', forceRipple: true }, film)
  expect(layout(after, 'w')).toBe('b 4–6')
  expect(result.note).toContain('the later clips of its track stay')
})

test('a recorder that was cut beside an interview without a link is in step again as the answer tells', async () => {
  const row = PEOPLE.slice(0, 4).map((id, i) => clip(id, i * CLIP_S, CLIP_S, { mediaId: `m_${id}` }))
  const beside = row.map((one) => ({
    ...one,
    id: `r_${one.id}`,
    type: 'audio' as const,
    mediaId: 'recorder',
  }))
  const film = project([track('t1', row), track('a1', beside)], { media })
  // The pictures close up, so p3 lies at 6–12, while the recorder's clips have no link that would
  // bind them to the pictures. The answer has to tell how to bring them back in step.
  const cut = await callTool('delete_clip', { clipId: 'p2', forceRipple: true }, film)
  const told = expect.stringMatching(/recorded with the pictures delete_clip .* move_clip .* withLater/)
  expect(cut.result.warnings).toEqual([told])
  // The order matters: deleting r_p2 first frees 6–12, and then withLater takes r_p4 along by the
  // same 6 s when r_p3 moves from 12 to 6.
  const { after: without } = await callTool('delete_clip', { clipId: 'r_p2' }, cut.after)
  const { after } = await callTool('move_clip', { clipId: 'r_p3', start: 6, withLater: true }, without)
  expect(layout(after, 't1')).toBe('p1 0–6, p3 6–12, p4 12–18')
  expect(layout(after, 'a1')).toBe('r_p1 0–6, r_p3 6–12, r_p4 12–18')
})

test('a caption that is deleted leaves the later ones at their words', async () => {
  const film = interviews(60)
  const { after } = await callTool('delete_clip', { clipId: 'cap_3', forceRipple: true }, film)
  // Comparing the whole map shows both that the others are still over their words and that no
  // other caption went.
  expect(heardUnder(after)).toEqual(new Map([...heardUnder(film)].filter(([id]) => id !== 'cap_3')))
})

test('a short picture that lies over a shot which goes stays, also beside a long one on its track', async () => {
  // long covers 5–13 and short 14–16, so both lie over B at 10–20, but only long also reaches over
  // A.
  const over = [clip('long', 5, 8, { mediaId: 'sea' }), clip('short', 14, 2, { mediaId: 'bird' })]
  const shots = ['A', 'B', 'C'].map((id, at) => clip(id, 10 * at, 10, { mediaId: id }))
  const film = project([track('over', over), track('t1', shots)])
  const { after } = await callTool('delete_clip', { clipId: 'B', forceRipple: true }, film)
  expect(layout(after, 't1')).toBe('A 0–10, C 10–20')
  expect(layout(after, 'over')).toContain('short')
})

// The number is where the clip begins while p2 runs at rate 2. It stood at 8, 2 s into p2; the
// title comes to 1 s into it, at 7, and ends with p2 at 9. The cutaway keeps its 3 s and so begins
// at 6.
test.each<[string, Partial<TimelineClip>, number]>([
  ['a title', { type: 'text', props: { text: 'Am See' } }, 7],
  ['a cutaway', { type: 'video', mediaId: 'm_p9', inPoint: 3, outPoint: 6 }, 6],
])('%s is at its place again once a clip is no longer twice as fast', async (_, more, start) => {
  const row = PEOPLE.slice(0, 3).map((id, i) => clip(id, i * CLIP_S, CLIP_S, { mediaId: `m_${id}` }))
  const film = project([track('over', [clip('one', 8, 3, more)]), track('t1', row)], { media })
  const fast = await callTool('set_speed', { clip_id: 'p2', rate: 2 }, film)
  expect(layout(fast.after, 'over')).toBe(`one ${start}–9`)
  // Back at rate 1 both are at 8–11 again, so the title also regains the second that it lost.
  const { after } = await callTool('set_speed', { clip_id: 'p2', rate: 1 }, fast.after)
  expect(layout(after, 'over')).toBe('one 8–11')
})

// The last column gives the shift by the old times. Without p1, what lay behind 6 s is 6 s
// earlier; p2 at half speed lasts 12 s, so what lay behind 12 s is 6 s later. The swap shifts
// nothing behind it, so moved is undefined.
test.each<[string, ToolInput, string | undefined]>([
  ['delete_clip', { clipId: 'p1', forceRipple: true }, 'what lay behind 6s lies 6s earlier now'],
  ['set_speed', { clip_id: 'p2', rate: 0.5 }, 'what lay behind 12s lies 6s later now'],
  [
    'insert_from_source',
    { media_id: 'photo', mode: 'insert', timeline_time: 9 },
    'what lay behind 9s lies 5s later now',
  ],
  ['move_clip', { clipId: 'p1', start: 6 }, undefined],
])('who has read the film hears what lies elsewhere since %s', async (name, input, moved) => {
  const { result } = await callTool(name, input, interviews(10))
  expect(result.moved).toBe(moved)
})
