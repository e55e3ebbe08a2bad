/*
 * Runs scripted tool calls in review mode, where they end as a plan instead of changing the film,
 * then applies that plan to a project that was mostly edited by hand in between. A test usually
 * goes from `planned` over `project.apply` to `applyPlan`, and then reads the answer and the
 * state. The plan either goes through and lands where its clips lie by now, or is refused, often
 * as `stale`, with the state left as it was. Times in the expectations follow from how the hand
 * edits shift or shorten clips, so the films' numbers and the expected ones belong together.
 */
import { expect, test } from 'vitest'
import { type EditorAction, playInstead } from '@/common/editing'
import { clip, clipOf, layout, project, track } from '@/common/editing/testing'
import { Desk } from '@/common/graphics/testing'
import type { EditorState } from '@/common/project'
import { textOf } from '@/common/text'
import { type AgentPlan, applyPlan, buildPlan } from './plan'
import { readAgentReviewMode, recallPlan, rememberPlan } from './planMemory'
import { beach, openProject, runScript, type Said } from './testing'

/** What a model has staged for the user's word. */
async function planned(calls: Said, state?: EditorState) {
  // The calls are one turn and the closing sentence is the next, which ends the script. The cast
  // below relies on `reviewMode`, as the result is read as one that carries a plan.
  const { history, project, result } = await runScript([calls, 'Vorbereitet.'], { reviewMode: true }, state)
  return { history, project, plan: (result as { plan: AgentPlan }).plan }
}
/**
 * The order matters: `a_b` is the right half that the split makes, so the second call names a clip
 * that isn't there before the first one ran. Clip a at 0–4 becomes `a_a` 0–2 and `a_b` 2–4, and
 * the removal leaves 2–4 empty.
 */
const cut: Said = [
  ['split_clip', { clipId: 'a', splitTime: 2 }],
  ['delete_clip', { clipId: 'a_b' }],
]
/**
 * Start and in point stay at 0, so only the end moves. With 1.5 the clip still holds second 1, so
 * a split planned there is refused because the clip was cut by hand, not because the time misses
 * it.
 */
const trim = (newDuration: number): EditorAction => ({
  type: 'TRIM_CLIP_FULL',
  payload: { clipId: 'a', newStart: 0, newDuration, newInPoint: 0, newOutPoint: newDuration },
})
const remove = (clipId: string): EditorAction => ({ type: 'DELETE_CLIP', payload: { clipId } })
/**
 * It names no track, so finding one is left to the tool. It lasts one second: `title(7)` fills
 * 7–8, the last second of b, and has no film under it once b is removed.
 */
const title = (start: number) => ({ clip: { type: 'text', text: 'Ende', start, duration: 1 } })
/**
 * Stands for an edit by hand, not for a call of the model. Its title differs from that of the
 * film's own clips, so that an error can be seen to name this very clip.
 */
const put = (trackId: string, id: string, start: number): EditorAction => ({
  type: 'ADD_CLIP_TO_TRACK',
  payload: { trackId, clip: clip(id, start, 1, { type: 'text', title: 'Meins' }) },
})

test('a plan is applied whole, as one step, also after changes by hand that leave it its clips', async () => {
  const { history, project, plan } = await planned(cut)
  expect(plan.steps.map(({ status }) => status)).toEqual(['ok', 'ok'])
  // The hand edit touches only b, while the plan cuts only a. The odd start of 4.001 has to come
  // through unrounded, which makes b end at 7.001.
  project.apply([
    {
      type: 'TRIM_CLIP_FULL',
      payload: { clipId: 'b', newStart: 4.001, newDuration: 3, newInPoint: 0, newOutPoint: 3 },
    },
  ])
  expect(await applyPlan(plan, project)).toEqual({
    ok: true,
    applied: 2,
    lines: ['„Strand“ bei 2 s teilen', '„Strand“ (ab 2 s) löschen'],
  })
  expect(layout(history.getState(), 'v2')).toBe('a_a 0–2, b 4.001–7.001')
  // One undo takes back split and removal together, but not the trim by hand before them: a is
  // whole again and b stays at 4.001–7.001.
  history.undo()
  expect(layout(history.getState(), 'v2')).toBe('a 0–4, b 4.001–7.001')
})

test('clips that a plan joins and then moves apart fade no more, as where nobody reviews it', async () => {
  const film = project([track('t1', [clip('a', 0, 4), clip('b', 4, 4), clip('c', 8, 4)])])
  // The first call joins a and b with a dissolve, the second puts c at 4 between them and so
  // pushes b to 8. What the first call set up no longer holds once the second is through.
  const {
    history,
    project: open,
    plan,
  } = await planned(
    [
      ['set_transition', { clipId: 'b', direction: 'in', kind: 'dissolve' }],
      ['move_clip', { clipId: 'c', start: 4 }],
    ],
    film,
  )
  expect(await applyPlan(plan, open)).toMatchObject({ ok: true })
  expect(layout(history.getState(), 't1')).toBe('a 0–4, c 4–8, b 8–12')
  // The call named b, yet the check is on a, the neighbour that b was to fade in from. A rest of
  // the fade there would now run into c.
  expect(clipOf(history.getState(), 'a').transitionOut).toBeFalsy()
  history.undo()
  expect(history.getState().tracks).toEqual(film.tracks)
})

test('afterwards a plan tells what it did, and changes nothing where that was done by hand meanwhile', async () => {
  const film = project([track('t1', [clip('a', 0, 4), clip('b', 4, 4, { title: 'a' })])])
  const { project: open, plan } = await planned([['add_marker', { time: 5, name: 'Kuss' }]], film)
  // The marker was planned at 5, one second into b. With a gone and the gap closed, b starts at 0,
  // so the marker goes to 5 − 4 = 1, and the line tells that time instead of the planned one.
  open.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'a', forceRipple: true } }])
  expect(await applyPlan(plan, open)).toMatchObject({ ok: true, lines: ['Marker „Kuss“ bei 1 s'] })
  // Both clips carry the title a in this film, so the two changes read alike. They are told in one
  // line with (2×), while `applied` still counts 2.
  const quieter = (clipId: string): [string, object] => [
    'update_clip_prop',
    { clipId, property: 'volume', value: 9 },
  ]
  const { project: both, plan: alike } = await planned([quieter('a'), quieter('b')], film)
  expect(await applyPlan(alike, both)).toMatchObject({ applied: 2, lines: [expect.stringContaining('(2×)')] })
  const rename = await planned([['set_project_name', { name: 'Oma' }]])
  // The name is by hand already what the plan wants, so applying would change nothing. That is
  // answered with an error that says so, not with a success of no effect.
  rename.project.apply([{ type: 'SET_PROJECT_NAME', payload: 'Oma' }])
  expect(await applyPlan(rename.plan, rename.project)).toMatchObject({
    ok: false,
    error: expect.stringContaining('schon so'),
  })
})

const smaller = { id: 'small', name: 'Klein', type: 'video', path: '/klein.mp4' } as const

// Each row gives the calls of the plan, the edits by hand after it, and the pattern of the reason.
// Null means that the plan must still go through: a removal does not depend on how long the clip
// is by now, and a split at 1 still fits where only the media behind the clip was swapped.
test.each<[string, Said, EditorAction[], RegExp | null]>([
  [
    'a trim of a clip that was cut by hand',
    [['trim_clip', { clipId: 'a', newStart: 0, newDuration: 3, newInPoint: 0, newOutPoint: 3 }]],
    [trim(1.5)],
    /„Strand“ wurde/,
  ],
  ['a split of it', [['split_clip', { clipId: 'a', splitTime: 1 }]], [trim(1.5)], /„Strand“ wurde/],
  ['its removal', [['delete_clip', { clipId: 'a' }]], [trim(1.5)], null],
  [
    'a split where a smaller copy of the film plays by now',
    [['split_clip', { clipId: 'a', splitTime: 1 }]],
    [
      { type: 'ADD_MEDIA', payload: smaller },
      ...playInstead({ media: [] }, clip('a', 0, 4), smaller, { hasSound: true })!,
    ],
    null,
  ],
  [
    'a transition to a clip that gave way to another one',
    [['set_transition', { clipId: 'a', direction: 'out', kind: 'crossfade', duration: 1 }]],
    [
      remove('b'),
      { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 'v2', clip: { ...clip('b', 4, 4), id: 'c' } } },
    ],
    /Übergang/,
  ],
  ['a cut in a clip that is gone', cut, [remove('a')], /„Strand“ bei 2 s teilen/],
  [
    'a colour where something else lies by now',
    [['add_clip', { trackId: 'v2', clip: { type: 'solid', start: 8, duration: 1 } }]],
    [put('v2', 'mine', 8)],
    /einfügen/,
  ],
  ['a title behind a film that got shorter', [['add_clip', title(7)]], [remove('b')], /„Ende“.* einfügen/],
  [
    'a cut through a clip that lies there since',
    [['extract_range', { in_time: 1, out_time: 2 }]],
    [put('t', 'mine', 1)],
    /„Meins“ liegt inzwischen dort/,
  ],
  [
    'a name at a place that a film has no more since it was made upright',
    [['add_clip', { clip: { text: 'Anna', start: 1, duration: 1, props: { posX: 800 } } }]],
    [{ type: 'SET_CANVAS_SETTINGS', payload: { width: 1080, height: 1920 } }],
    /„Anna“.* einfügen/,
  ],
])('%s is said before anything changes', async (_, calls, byHand, reason) => {
  // An empty text track goes ahead of the film's own, so that one row can put a clip by hand at
  // 1–2 where there was none when the cut was planned.
  const texts = { ...track('t', []), type: 'text' as const }
  const start = beach()
  const { history, project, plan } = await planned(calls, beach({ tracks: [texts, ...start.tracks] }))
  project.apply(byHand)
  // Taken after the edits by hand and before the plan. The last check compares by identity, so a
  // refused plan may not even leave an equal copy of the state behind, let alone half of its
  // steps.
  const now = history.getState()
  const answer = await applyPlan(plan, project)
  // These rows do change the film, so they must leave before the check that it is the same.
  if (!reason) return expect(answer).toMatchObject({ ok: true })
  expect(answer).toMatchObject({ ok: false, stale: true, error: expect.stringMatching(reason) })
  expect(history.getState()).toBe(now)
})

test.each(['t1', 'a1'])(
  'a film is not cut apart from its sound when %s was locked since',
  async (trackId) => {
    const sound = track('a1', [clip('a', 0, 4, { type: 'audio' })], { type: 'audio' })
    const music = track('a2', [clip('m', 0, 4, { type: 'audio' })], { type: 'audio' })
    // Only A and a are linked. The lift names no tracks and so means both, and a lock on either
    // one would leave the other cut alone at 1–2. The music has no partner and is not what the
    // refusal is about.
    const film = project([track('t1', [clip('A', 0, 4)]), sound, music], {
      linkedPairs: [{ id1: 'A', id2: 'a', videoClipId: 'A', audioClipId: 'a' }],
    })
    const {
      history,
      project: open,
      plan,
    } = await planned([['lift_range', { in_time: 1, out_time: 2 }]], film)
    open.apply([{ type: 'BATCH_UPDATE_TRACKS', payload: { updates: { [trackId]: { locked: true } } } }])
    const now = history.getState()
    // The pattern ignores case because the picture is called A and its sound a: one pattern serves
    // whichever of the two tracks was locked.
    const error = expect.stringMatching(/„a“ ist inzwischen gesperrt/i)
    expect(await applyPlan(plan, open)).toMatchObject({ ok: false, stale: true, error })
    expect(history.getState()).toBe(now)
  },
)

const dog = [{ id: 'm', name: 'Hund', type: 'video' as const, duration: 9, url: 'local-media://m' }]

// The last column is the title or id with the start that it must have in the end. Removing a
// closes 4 seconds, so c goes from 8 to 4: a title planned at 8 lands at 4, a marker at 9 lands at
// 5. Music from 0 stays at 0, as it belongs to the whole film and not to c.
test.each<[string, [string, object], string]>([
  ['a title', ['add_clip', { clip: { text: 'Hund', start: 8, duration: 2 } }], 'Hund 4'],
  [
    'a sound',
    ['add_clip', { clip: { type: 'audio', title: 'Hund', mediaId: 'm', start: 9, duration: 1 } }],
    'Hund 5',
  ],
  ['a marker', ['add_marker', { time: 9, name: 'Hund' }], 'Hund 5'],
  [
    'a picture before it',
    ['insert_from_source', { media_id: 'm', mode: 'insert', source_out: 1, timeline_time: 8 }],
    'Hund 4',
  ],
  [
    'a picture over it',
    ['insert_from_source', { media_id: 'm', mode: 'overwrite', source_out: 1, timeline_time: 8 }],
    'Hund 4',
  ],
  [
    'music under all',
    ['add_clip', { clip: { title: 'Lied', mediaId: 'm', type: 'audio', start: 0, duration: 9 } }],
    'Lied 0',
  ],
  ['a cut in it', ['extract_range', { in_time: 9, out_time: 10 }], 'c 5'],
  ['a picture that goes to the front', ['move_clip', { clipId: 'c', start: 0 }], 'c 0'],
])('%s that waits is for the third clip, also when the first one is gone by then', async (_, call, place) => {
  // Four clips without gaps: a 0–4, b 4–8, c 8–12, d 12–16.
  const row = ['a', 'b', 'c', 'd'].map((id, at) => clip(id, at * 4, 4))
  const film = project(
    [
      track('x', [], { type: 'text' }),
      track('t1', row),
      track('s', [], { type: 'audio' }),
      track('s2', [], { type: 'audio' }),
    ],
    {
      media: dog,
    },
  )
  const first = await planned([['delete_clip', { clipId: 'a', forceRipple: true }]], film)
  // Both plans are made from the same film, so this one still counts with a in place. It is then
  // applied to the project of the first plan, where a is gone.
  const then = await planned([call], film)
  expect(await applyPlan(first.plan, first.project)).toMatchObject({ ok: true })
  // Added by hand between the two plans, this covers 0–12, which is the whole film by then. It
  // lies at the same times as c, and must not throw off where the waiting change belongs. The
  // track s stays free for the sounds of the rows.
  const music = clip('neu', 0, 12, { type: 'audio', mediaId: 'lied' })
  first.project.apply([{ type: 'ADD_CLIP_TO_TRACK', payload: { trackId: 's2', clip: music } }])
  expect(await applyPlan(then.plan, first.project)).toMatchObject({ ok: true })
  const { tracks, markers } = first.project.state()
  const clips = tracks.flatMap((one) => one.clips.map(({ id, title, start }) => [title || id, start]))
  const all = [...clips, ...markers.map(({ label, time }) => [label, time])].map((one) => one.join(' '))
  expect(all).toContain(place)
})

// Null means refused as stale. The film shrinks from 12 to 6 seconds: b ends up at 0–2 and c at
// 2–6. So a mark on 0–12 becomes 0–6, and closing words at 12 go to 6. Words at 7.5 lay over the
// last half second of b, which was cut off, and have no place left.
test.each<[string, Said, string | null]>([
  [
    'a name at the beginning of what is shorter now',
    [['add_clip', { clip: { text: 'Anna', start: 4, duration: 2 } }]],
    'Anna 0–2',
  ],
  [
    'words at the end of what is shorter now',
    [['add_clip', { clip: { text: 'Anna', start: 7.5, duration: 0.5 } }]],
    null,
  ],
  [
    'a mark on the whole film',
    [['add_clip', { clip: { text: 'Kanal', start: 0, duration: 12 } }]],
    'Kanal 0–6',
  ],
  [
    'music for the whole film',
    [['add_clip', { clip: { title: 'Neu', mediaId: 'm', type: 'audio', start: 0, end: 12 } }]],
    'Neu 0–6',
  ],
  [
    'music that is cut to the film',
    [['trim_clip', { clipId: 'lied', newStart: 0, newDuration: 12, newInPoint: 3, newOutPoint: 15 }]],
    'lied 0–6',
  ],
  ['closing words', [['add_clip', { clip: { text: 'Danke', start: 12, duration: 2 } }]], 'Danke 6–8'],
  [
    'a film heard in place of another one, below the title',
    [['insert_from_source', { media_id: 'm', mode: 'overwrite', source_out: 1, timeline_time: 5 }]],
    'Hund 0.5–1.5',
  ],
  [
    'music that gets quieter with a picture',
    [['update_clip_prop', { clipId: 'lied', property: 'volume', value: { to: 30, start: 8 } }]],
    null,
  ],
])(
  '%s: a plan from before the first picture was deleted and the second one cut at both ends',
  async (_, calls, place) => {
    const row = ['a', 'b', 'c'].map((id, at) => clip(id, at * 4, 4, { mediaId: 'm' }))
    // Each picture gets a sound of its own at the same times, and the pairs below link them by the
    // ending of the id. The media is made 20 seconds long there, since one row plays 12 seconds of
    // it.
    const sounds = row.map((one) => ({ ...one, id: `${one.id}-ton`, type: 'audio' as const }))
    const film = project(
      [
        track('x', [clip('titel', 0, 3, { type: 'text' })], { type: 'text' }),
        track('t1', row),
        track('s', sounds, { type: 'audio' }),
        track('s2', [clip('lied', 0, 12, { type: 'audio' })], { type: 'audio', name: 'Musik' }),
      ],
      {
        media: [{ ...dog[0]!, duration: 20 }],
        linkedPairs: row.map(({ id }) => {
          const audioClipId = `${id}-ton`
          return { id1: id, id2: audioClipId, videoClipId: id, audioClipId }
        }),
      },
    )
    const { project: open, plan } = await planned(calls, film)
    // After the removal b lies at 0–4; this leaves it 2 seconds, from 0.5 to 2.5 of its source. A
    // place that was at 5 showed second 1 of that source, which now plays at 1 − 0.5 = 0.5, hence
    // 0.5–1.5 for the picture laid over it.
    const trim = { clipId: 'b', newDuration: 2, newInPoint: 0.5, newOutPoint: 2.5 }
    open.apply([
      { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: ['a', 'a-ton'], forceRipple: true } },
      { type: 'RIPPLE_TRIM_CLIP', payload: trim },
    ])
    expect(await applyPlan(plan, open)).toMatchObject(place ? { ok: true } : { ok: false, stale: true })
    const clips = open
      .state()
      .tracks.flatMap((one) => one.clips)
      .map(({ id, title, start, duration }) => `${title || id} ${start}–${start + duration}`)
    if (place) expect(clips).toContain(place)
  },
)

test('a title for a picture that is gone by then, or of a plan from before a start, is said to be late', async () => {
  const film = project([track('x', [], { type: 'text' }), track('t1', [clip('a', 0, 4), clip('b', 4, 4)])])
  const { project: open, plan } = await planned([['add_clip', title(1)]], film)
  open.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'b', forceRipple: true } }])
  const stored = JSON.stringify(plan)
  // A plan is stored as text, so it must stay small and can't bring along everything that it was
  // made from.
  expect(stored.length).toBeLessThan(3000)
  // The copy read back from text is refused although a, under the title at 1, has not moved. The
  // film is no longer the one that it was planned for.
  expect(await applyPlan(JSON.parse(stored), open)).toMatchObject({ ok: false, stale: true })
  // With c at 4–5 the film is still longer than the title at 1–2 needs. What makes the plan late
  // here is that a, the picture under the title, is gone.
  open.apply([put('t1', 'c', 4), remove('a')])
  expect(await applyPlan(plan, open)).toMatchObject({ ok: false, stale: true })
})

test('two plans for one thing add up, and each keeps what was written by hand since', async () => {
  const { project, plan } = await planned([['set_project_notes', { text: 'Titel fehlt', append: true }]])
  // Written after the plan was made. The note has to be appended to what stands there when the
  // plan is applied; text put together at planning time would wipe this out.
  project.apply([{ type: 'SET_PROJECT_NOTES', payload: 'Von Hand' }])
  await applyPlan(plan, project)
  expect(project.state().projectNotes).toBe('Von Hand\nTitel fehlt')

  const text = clip('t', 0, 4, { type: 'text', props: { text: 'Meer' } })
  const film = beach({ tracks: [{ ...track('x', [text]), type: 'text' as const }] })
  const fadeIn = await planned([['text_preset', { clipId: 't', in: 'fade' }]], film)
  const fadeOut = await planned([['text_preset', { clipId: 't', out: 'fade' }]], film)
  await applyPlan(fadeIn.plan, fadeIn.project)
  // Applied to the project of the other plan on purpose. This plan was made from a clip without
  // the fade in, so writing back the whole animation as it was then would lose it.
  await applyPlan(fadeOut.plan, fadeIn.project)
  const both = clipOf(fadeIn.project.state(), 't')
  // The pattern needs `in` to stand before `out` in the text, so it also depends on the order of
  // the keys.
  expect(JSON.stringify(both)).toMatch(/"in":.*fade.*"out":.*fade/)
})

type Asked = { messages: { role: string; content?: unknown }[] }
/**
 * Reads the answer to the latest tool call out of the request. There must have been one, so a turn
 * that uses this can't be the first of a script.
 */
const answered = ({ messages }: Asked) =>
  JSON.parse(String(messages.filter(({ role }) => role === 'tool').at(-1)!.content))

// A turn may be a function of the request, because ids that are made during planning are known
// only from the answers. Applying the plan runs the making and the change again, and the id in the
// later call must still mean the same thing. In the second row `clips[1]` is the inserted one, at
// 4 between a and b.
test.each<[string, Parameters<typeof runScript>[0], string]>([
  [
    'an effect',
    [
      [['apply_effect', { clip_id: 'a', effect_id: 'gaussianBlur' }]],
      (request) => [
        [
          'update_effect',
          { clip_id: 'a', instance_id: answered(request as Asked).instance_id, params: { radius: 17 } },
        ],
      ],
    ],
    '"radius":17',
  ],
  [
    'a clip from the media',
    [
      [['insert_from_source', { media_id: 'm', mode: 'insert', source_out: 1, timeline_time: 4 }]],
      [['list_state', {}]],
      (request) => [
        [
          'update_clip_prop',
          {
            clipId: answered(request as Asked).state.tracks[0].clips[1].id,
            property: 'opacity',
            value: 31,
          },
        ],
      ],
    ],
    '"opacity":31',
  ],
  [
    'a marker',
    [
      [['add_marker', { time: 2, name: 'Hier' }]],
      [['list_markers', {}]],
      (request) => [['update_marker', { marker_id: answered(request as Asked).markers[0].id, name: 'Dort' }]],
    ],
    '"label":"Dort"',
  ],
])('what a plan changes of %s that it has made itself is changed in the film', async (_, calls, expected) => {
  const media = [{ id: 'm', name: 'Meer', type: 'video' as const, duration: 9, url: 'local-media://m' }]
  const { project, result } = await runScript([...calls, 'Bereit.'], { reviewMode: true }, beach({ media }))
  expect(await applyPlan((result as { plan: AgentPlan }).plan, project)).toMatchObject({ ok: true })
  // Looks through the whole state as text, so it doesn't matter where a value is kept. It proves
  // something only while no other part of the film has the same value.
  expect(JSON.stringify(project.state())).toContain(expected)
})

type Told = { layers: { id: string; contents: Part[]; effects: Part[] }[] }
type Part = { path: string; items?: Part[] }

// The third column builds the path of a property from the listed layer. A drawn shape sits one
// level down, among the `items` of the first content, while an effect is reached directly.
test.each<[string, Said, (layer: Told['layers'][number]) => string, string]>([
  [
    'shape',
    [['add_shapes', { shapes: [{ shapeType: 'rectangle' }] }]],
    ({ contents }) => `${contents[0]!.items![0]!.path}/roundness`,
    '"value":17',
  ],
  [
    'blur',
    [['add_text', { text: 'Hallo', blur: 4 }]],
    ({ effects }) => `${effects[0]!.path}/radius`,
    '"value":17',
  ],
])('a part of a %s that a plan draws itself is changed in the graphic', async (_, made, pathIn, expected) => {
  // Takes layer and path from the latest answer, so `list_graphic` has to be the turn right before
  // it. The tracks are emptied and a new document is used, as the first layer listed must be the
  // one that the plan drew.
  const set = (request: unknown): Said => {
    const layer = (answered(request as Asked) as Told).layers[0]!
    const params = { layerId: layer.id, path: pathIn(layer), value: 17 }
    return [['gfx_run_command', { id: 'prop.set', params }]]
  }
  const { project, result } = await runScript(
    [made, [['list_graphic', {}]], set, 'Bereit.'],
    { reviewMode: true, toolsets: { graphics: true } },
    beach({ tracks: [], graphicDocument: new Desk().doc }),
  )
  expect(await applyPlan((result as { plan: AgentPlan }).plan, project)).toMatchObject({ ok: true })
  expect(JSON.stringify(project.state().graphicDocument)).toContain(expected)
})

test('a plan means the place that was looked at when it was made; who looks elsewhere goes on there', async () => {
  const media = [{ id: 'm', name: 'Meer', type: 'video' as const, duration: 9, url: 'local-media://m' }]
  const film = beach({ media, playheadPosition: 4, selectedClipIds: ['a'] })
  // No time is given, so the playhead at planning decides: 4. The playhead goes to 1 afterwards,
  // but the clip still lands at 4–5 and moves b to 5–9.
  const insert: Said = [['insert_from_source', { media_id: 'm', mode: 'insert', source_out: 1 }]]
  const { history, project, plan } = await planned(insert, film)
  history.dispatch({ type: 'SET_PLAYHEAD_POSITION', payload: 1 })
  history.dispatch({ type: 'SELECT_CLIPS', payload: ['b'] })
  expect(await applyPlan(plan, project)).toMatchObject({ ok: true })
  expect(layout(history.getState(), 'v2')).toMatch(/^a 0–4, \S+ 4–5, b 5–9$/)
  // The plan works with the old playhead and selection, but the user keeps the new ones.
  expect(history.getState()).toMatchObject({ playheadPosition: 1, selectedClipIds: ['b'] })
})

test('later calls of a plan find what the earlier ones have made, in the composition that they were planned in', async () => {
  const { history, project, plan } = await planned([['add_clip', title(1)]])
  const added = plan.actions.flatMap((action) =>
    action.type === 'ADD_CLIP_TO_TRACK' ? action.payload.clip.id : [],
  )
  const input = { clipId: added[0]!, property: 'text', value: 'Schluss' }
  // A second call is written by hand onto the first, and it names the clip by the id that it got
  // while planning. It works only if that clip gets the same id again when the plan is applied.
  const more = { ...plan.calls![0]!, name: 'update_clip_prop', input, ids: 'more' }
  history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'nested', name: 'Szene' } })
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'nested' } })
  expect(await applyPlan({ ...plan, calls: [...plan.calls!, more] }, project)).toMatchObject({ ok: true })
  // The nested composition is the open one here and must have stayed empty. The title is found
  // only after going back to the main one, and just once: the second call changed its text instead
  // of adding another.
  expect(project.state().tracks.flatMap(({ clips }) => clips)).toEqual([])
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'comp-main' } })
  const texts = project.state().tracks.flatMap(({ clips }) => clips.filter(({ type }) => type === 'text'))
  expect(texts.map(textOf)).toEqual(['Schluss'])
})

test('a plan for a composition that was dissolved since changes nothing, where nobody would see it', async () => {
  const { history } = openProject()
  const nest = { clipIds: ['a'], name: 'Szene', compositionId: 'scene' }
  history.dispatch({ type: 'PRECOMPOSE_CLIPS', payload: nest })
  // The new nest is selected after clips are put into it. Its id is read before going inside, as
  // it is needed later to dissolve it from the main composition.
  const clipId = history.getState().selectedClipId!
  history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'scene' } })
  const { project, plan } = await planned([['add_clip', title(1)]], history.getState())
  // The user first leaves the scene and then dissolves it, so the composition in which the title
  // was planned no longer exists.
  project.apply([
    { type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: 'comp-main' } },
    { type: 'FLATTEN_COMPOSITION', payload: { clipId } },
  ])
  const now = project.state()
  expect(await applyPlan(plan, project)).toMatchObject({ ok: false, stale: true })
  expect(project.state()).toBe(now)
})

test('a written plan of which nothing could be done still tells its lines', async () => {
  const { project } = openProject()
  const source = { baseState: project.state(), actions: [] }
  // Nothing to do and nothing to tell makes no plan. A line that was not understood is enough to
  // make one, with no steps but with that line among the dropped.
  expect(await buildPlan(source)).toBeNull()
  const lowering = { unrecognizedLines: ['Mach es bunt'] }
  expect(await buildPlan({ ...source, lowering })).toMatchObject({
    steps: [],
    lowering: { dropped: ['Mach es bunt'] },
  })
})

test('a stored plan finds its changes again, and people review unless they switched it off', async () => {
  const { plan } = await planned([['split_clip', { clipId: 'a', splitTime: 2 }]])
  rememberPlan('msg_1', plan)
  // The stored copy comes without its actions, and the remembered plan is given back for the same
  // message. The check is on identity, so it is the very plan and not one rebuilt from the copy.
  expect(recallPlan('msg_1', { ...plan, actions: [] })).toBe(plan)
  // Stands in for the browser's storage with the one method that is read. No entry counts as
  // reviewing, and of these values only the text false switches it off.
  const stored = (value: string | null) => ({ getItem: () => value })
  expect([null, 'true', 'false'].map((value) => readAgentReviewMode(stored(value)))).toEqual([
    true,
    true,
    false,
  ])
})
