/*
 * Drives the whole agent loop with scripted model replies and checks the project, the messages
 * sent and the final result. A script entry is a list of calls, a text, a raw reply or a function
 * that acts when its turn comes; runScript feeds them to the loop and hands back requests,
 * results, events and history. The cases go from undo steps and outdated times, over review plans
 * and a caller's own tools, to answers that come empty, too early or too often. The usual film has
 * clip a at 0–4 and clip b at 4–8 on track v2.
 */
import { expect, test, vi } from 'vitest'
import type { EditorAction } from '@/common/editing'
import { clip, layout, project, track } from '@/common/editing/testing'
import { asGraphicDocument } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { sourceRange } from '@/common/project'
import { provideWorld, world } from '@/making/world'
import { OMITTED_TOOL_RESULT } from '../conversation'
import { type AgentPlan, applyPlan } from '../plan'
import { beach, openProject, runScript, type Said } from '../testing'
import { refuse } from '../tools/input'
import type { RunTool } from '../types'
import { seenFrom } from '../view'
import { EMPTY_AFTER_TOOLS_TEXT, EMPTY_FALLBACK_TEXT, PROMISES_MORE_FOR_TEST, runQwenAgentLoop } from '.'
import { EMPTY_BEFORE_REVIEW_TEXT, IN_CIRCLES_TEXT, NOTHING_DONE_TEXT } from './texts'

const split: Said = [['split_clip', { clipId: 'a', splitTime: 2 }]]
/**
 * A tool as a caller would bring it. Fields in more win, also run: where a case brings its own
 * run, the returned spy is not the one that gets called. Left without touchesLiveTimeline, it
 * counts as working on the project itself.
 */
const recut = (more: Partial<RunTool> = {}) => {
  const run = vi.fn(() => ({ started: true }))
  const tool: RunTool = { name: 'recut', description: '', input: {}, run, ...more }
  return { tool, run }
}
/**
 * Looks at the last message of a request alone. A note stays in the conversation for later
 * requests, so searching whole requests would count it again and again.
 */
const notesOf = ({ requests }: Awaited<ReturnType<typeof runScript>>) =>
  requests.flatMap(({ messages }) => {
    const { content } = messages.at(-1)!
    return typeof content === 'string' && content.startsWith('[Editor note') ? [content] : []
  })

test('a request becomes one step of undo, and the model hears what came of it', async () => {
  const { history, result, results, requests } = await runScript([split, 'Der Clip ist geteilt.'])
  expect(result).toMatchObject({ kind: 'final', text: 'Der Clip ist geteilt.', turns: 2 })
  expect(results).toEqual([
    { ok: true, clipId: 'a', splitTime: 2, newClipIds: ['a_a', 'a_b'], checked: true },
  ])
  expect(requests[1]!.messages.at(-1)).toMatchObject({ role: 'tool', tool_call_id: 'c0' })
  expect(layout(history.getState(), 'v2')).toBe('a_a 0–2, a_b 2–4, b 4–8')
  expect(history.historyStack.at(-1)!.actionLabel).toBe('KI: Teile den Clip bei 2 s')
  history.undo()
  expect(layout(history.getState(), 'v2')).toBe('a 0–4, b 4–8')
})

test('calls that stand together are one step, the tool of a caller parts them', async () => {
  const { tool } = recut()
  const script: Said[] = [
    [
      ['split_clip', { clipId: 'a', splitTime: 2 }],
      ['split_clip', { clipId: 'b', splitTime: 6 }],
      ['recut', {}],
      ['delete_clip', { clipId: 'a_a' }],
    ],
    'Fertig, alles ist so, wie du es wolltest.',
  ]
  const { history, results } = await runScript(script, { extraTools: [tool] })
  expect(results.map(({ ok }) => ok)).toEqual([true, true, true, true])
  // The stack starts with one entry. The two splits share a batch and add the second, the delete
  // behind recut gets a batch of its own and adds the third; recut changes nothing here.
  expect(history.historyStack).toHaveLength(3)
})

test('a clip that the user cuts while the assistant works is not cut back to times from before', async () => {
  const cut = (newDuration: number) => ({
    clipId: 'a',
    newStart: 0,
    newDuration,
    newInPoint: 0,
    newOutPoint: newDuration,
  })
  // With touchesLiveTimeline false the loop does not look at the film again after the tool, so its
  // change counts as one made by the user's hand.
  const { tool } = recut({
    touchesLiveTimeline: false,
    run(open) {
      open.apply([{ type: 'TRIM_CLIP_FULL', payload: cut(1.5) }])
      return {}
    },
  })
  // Clip a goes from 4 s to 3.5 s by the model, then to 1.5 s by hand. The trim to 3 s still
  // builds on the old length and is refused; the refusal names the new times, and the trim to 1 s
  // goes through.
  const script: Said[] = [
    [['trim_clip', cut(3.5)]],
    [['recut', {}]],
    [['trim_clip', cut(3)]],
    [['trim_clip', cut(1)]],
    'Fertig, er ist kürzer.',
  ]
  const { history, results } = await runScript(script, { extraTools: [tool] })
  expect(results.map(({ ok }) => ok)).toEqual([true, true, false, true])
  expect(results[2]!.error).toMatch(/changed clip a by hand meanwhile. It now starts at 0s, lasts 1.5s/)
  expect(layout(history.getState(), 'v2')).toBe('a 0–1, b 4–8')
})

test('who opens another composition while the assistant works finds nothing of its work there unless it asks', async () => {
  const { doc } = new Desk()
  const { history, project: open } = openProject(project([], { graphicDocument: doc }))
  const rect: Said = [['add_shapes', { shapes: [{ type: 'rect' }] }]]
  // Runs when the model's second reply is due: the user adds a composition first, then the reply
  // draws its rectangle.
  const byHand = () => {
    const payload = { id: 'comp.new', params: { ...doc.items[0]!.comp } }
    history.apply([{ type: 'GFX_COMMAND', payload }])
    return rect
  }
  const seen = seenFrom(open, history.getState())
  const whenAsked = () => {
    seen.lookAt(history.getState())
    return rect
  }
  const ownComp: Said = [['gfx_run_command', { id: 'comp.new', params: { name: 'Abspann' } }]]
  await runScript([rect, byHand, whenAsked, ownComp, rect, 'Fertig, alles steht da.'], {
    project: seen,
    toolsets: { graphics: true },
  })
  const { items } = asGraphicDocument(history.getState().graphicDocument)!
  // The first two rectangles stay in the composition where the work began, the one after lookAt
  // lands in the user's new one, and the last goes to “Abspann”, which the assistant made itself.
  expect(items.map(({ comp }) => comp.layers.length)).toEqual([2, 1, 1])
})

test.each<[string, (time: number) => [string, object]]>([
  ['title', (start) => titleAt(start)],
  ['marker', (time) => ['update_marker', { marker_id: 'k', time }]],
])('a %s for a picture that the user moves while the assistant works is asked for anew', async (_, at) => {
  // As this tool says that it leaves the timeline alone, the loop takes no new look, and the
  // model's times stay those of the film before the deletion.
  const { tool } = recut({
    touchesLiveTimeline: false,
    run(open) {
      open.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'a', forceRipple: true } }])
      return {}
    },
  })
  const film = project([track('t1', [clip('a', 0, 4), clip('b', 4, 4), clip('c', 8, 4)])], {
    markers: [{ id: 'k', time: 0, label: 'Tor' }],
  })
  // Without clip a the rest lies 4 s earlier: c moves from 8–12 to 4–8, so what was at 9 is at 5.
  // The call for 9 is refused, the one for 5 accepted.
  const script: Said[] = [[['recut', {}]], [at(9)], [at(5)], 'Fertig, er steht da.']
  const { results } = await runScript(script, { extraTools: [tool] }, film)
  expect(results.map(({ ok }) => ok)).toEqual([true, false, true])
  expect(results[1]!.error).toContain('what lay at 9s lies at 5s now')
})

test.each([false, true])(
  'ranges that are taken out together are those of the film as it was; reviewed: %s',
  async (reviewMode) => {
    const out = (...ranges: [number, number][]): Said =>
      ranges.map(([in_time, out_time]): [string, object] => ['extract_range', { in_time, out_time }])
    const film = project([track('t1', [clip('a', 0, 4), clip('b', 4, 4)])])
    const cut = async (...script: Said[]) =>
      (await runScript([...script, 'Beide Stellen sind raus.'], { reviewMode }, film)).results
    expect(await cut(out([5, 6], [1, 2]))).toMatchObject([{ ok: true }, { ok: true }])
    // Taken from the front, the cut at 1–2 moves the film behind it by 1 s, so 5–6 no longer means
    // what the model saw. The refusal names 4 s, and 4–5 in the next reply is right. From the
    // back, as above, nothing in front moves. In review the calls get no run.places, yet the
    // outcome must be the same.
    expect(await cut(out([1, 2], [5, 6]), out([4, 5]))).toMatchObject([
      { ok: true, moved: 'what lay behind 2s lies 1s earlier now' },
      { ok: false, error: expect.stringContaining('moved what lay at 5s to 4s') },
      { ok: true },
    ])
  },
)

/**
 * The photo lasts 5 s once inserted and pushes what lies behind it by as much.
 */
const photoAt = (timeline_time: number): [string, object] => [
  'insert_from_source',
  { media_id: 'p', mode: 'insert', timeline_time },
]
/**
 * Ripples: what lay behind a moves 4 s towards the start.
 */
const WITHOUT_A: [string, object] = ['delete_clip', { clipId: 'a', forceRipple: true }]
const quieter = (value: unknown): [string, object] => [
  'update_clip_prop',
  { clipId: 'song', property: 'volume', value },
]
/**
 * An earlier test uses this too; that works because its arrow runs when the tests do, after the
 * whole module has been evaluated.
 */
const titleAt = (start: number): [string, object] => ['add_clip', { clip: { text: 'Hallo', start } }]

// The film has a at 0–4, b at 4–8 and c at 8–12, with a title t at 6–7. Photos at 4 and 8: the
// first pushes c from 8 to 13, so 8 is refused; in the reverse order both hold. Photos at 0, 5 and
// 10 hold, since the next starts where the one before ended. Without a, b lies at 0–4, so a title
// at 4 no longer meets the picture it was meant for and is refused.
test.each<[string, [string, object][], boolean[]]>([
  ['between clips, from the first', [photoAt(4), photoAt(8)], [true, false]],
  ['between clips, from the last', [photoAt(8), photoAt(4)], [true, true]],
  ['one behind the other', [photoAt(0), photoAt(5), photoAt(10)], [true, true, true]],
  ['at the end', [photoAt(12), photoAt(17), titleAt(18)], [true, true, true]],
  ['with words on it', [photoAt(4), titleAt(5)], [true, true]],
  ['before the film, with words', [photoAt(0), titleAt(0)], [true, true]],
  ['on what lay there before', [WITHOUT_A, titleAt(4)], [true, false]],
  [
    'as cuts in one clip',
    [1, 2, 3].map((splitTime) => ['split_clip', { clipId: 'a', splitTime }]),
    [true, true, true],
  ],
  ['behind clips that changed places', [['move_clip', { clipId: 'b', start: 0 }], titleAt(9)], [true, true]],
  ['on clips that changed places', [['move_clip', { clipId: 'b', start: 0 }], titleAt(5)], [true, false]],
  [
    'behind a clip that lasts longer now',
    [['trim_clip', { clipId: 'a', newDuration: 6 }], photoAt(6)],
    [true, true],
  ],
  [
    'into a clip that lasts longer now',
    [['trim_clip', { clipId: 'a', newDuration: 6 }], photoAt(4)],
    [true, false],
  ],
  ['behind the end of before', [photoAt(0), titleAt(14)], [true, true]],
  ['in a title’s new place', [WITHOUT_A, ['move_clip', { clipId: 't', start: 9 }]], [true, false]],
  [
    'where a title begins',
    [WITHOUT_A, ['trim_clip', { clipId: 't', newStart: 6, newDuration: 2 }]],
    [true, false],
  ],
  ['behind a title’s end', [WITHOUT_A, ['trim_clip', { clipId: 't', newDuration: 2 }]], [true, true]],
  ['where music becomes quieter', [WITHOUT_A, quieter({ to: 30, start: 5, end: 7 })], [true, false]],
  ['in all of the music', [WITHOUT_A, quieter(30)], [true, true]],
  ['in a row that is shorter now', [WITHOUT_A, ['move_clip', { clipId: 'c', start: 4 }]], [true, false]],
  [
    'in a row that is as long as before',
    [
      ['move_clip', { clipId: 'c', start: 0 }],
      ['move_clip', { clipId: 'b', start: 4 }],
    ],
    [true, true],
  ],
  [
    'at the former end, where another clip begins now',
    [['trim_clip', { clipId: 'a', newDuration: 8 }], photoAt(12)],
    [true, false],
  ],
  ['at the same place', [photoAt(12), photoAt(12)], [true, false]],
  ['behind a title that moved', [['move_clip', { clipId: 't', start: 1 }], titleAt(8)], [true, true]],
])('what one reply puts %s lies where it was meant, or is asked for anew', async (_, calls, done) => {
  const row = ['a', 'b', 'c'].map((id, index) => clip(id, index * 4, 4))
  const words = track('words', [clip('t', 6, 1, { type: 'text' })], { type: 'text' })
  const media = [{ id: 'p', name: 'Foto', type: 'image' as const, url: 'local-media://foto.jpg' }]
  const music = track('a1', [clip('song', 0, 12, { type: 'audio' })])
  const film = project([words, track('t1', row), music], { media })
  const { results } = await runScript([calls, 'Fertig.'], {}, film)
  expect(results.map(({ ok }) => ok)).toEqual(done)
})

// Clip a takes 2 s, so its deletion moves 9 to 7. The first two actions carry the time themselves;
// the third names just a length, and its time comes in with the arguments.
test.each<[EditorAction, object?]>([
  [{ type: 'FREEZE_FRAME', payload: { clipId: 'c', freezeTime: 9, duration: 2 } }],
  [{ type: 'SPLIT_ALL_AT_TIME', payload: { time: 9 } }],
  [
    { type: 'RIPPLE_TRIM_CLIP', payload: { clipId: 'c', newDuration: 3, newInPoint: 0, newOutPoint: 3 } },
    { time: 9 },
  ],
])('a command of the editor means the film as it was before its reply: %j', async (action, args) => {
  const can = { isKnown: () => true, isEnabled: () => true, plan: () => [action] }
  const commands = () => [{ id: 'x', label: 'X', category: 'Clip' }]
  provideWorld({ editor: { ...world.editor, ...can, commands } })
  const row = [clip('a', 0, 2), clip('b', 2, 6), clip('c', 8, 6)]
  const film = project([track('t1', row)], { playheadPosition: 9 })
  const calls: Said = [WITHOUT_A, ['run_command', { command_id: 'x', args }]]
  const { results } = await runScript([calls, 'Fertig.'], {}, film)
  expect(results[1]!.error).toContain('moved what lay at 9s to 7s')
})

test('clips beside another camera are all made shorter in one reply, which names no times', async () => {
  const ids = ['a', 'b', 'c']
  const row = ids.map((id, at) =>
    clip(id, 15 * at, 15, { mediaId: 'm', ...sourceRange(20 * at, 20 * at + 15) }),
  )
  const camera = clip('k', 0, 45, { mediaId: 'n', type: 'video', ...sourceRange(0, 45) })
  // Trims by length alone: the calls hold no place in the film that an earlier trim could have
  // made wrong, so none may be refused.
  const calls: Said = ids.map((clipId): [string, object] => ['trim_clip', { clipId, newDuration: 10 }])
  const { results } = await runScript(
    [calls, 'Fertig.'],
    {},
    project([track('v2', [camera]), track('t1', row)]),
  )
  expect(results.map(({ ok }) => ok)).toEqual([true, true, true])
})

test.each([false, true])(
  '“here” is the picture at the playhead, also once a clip before it is gone; in one reply: %s',
  async (isOne) => {
    const row = ['a', 'b', 'c'].map((id, index) => clip(id, index * 4, 4))
    const media = [{ id: 'p', name: 'Foto', type: 'image' as const }]
    const { history, project: open } = openProject(
      project([track('t1', row)], { media, playheadPosition: 8 }),
    )
    const photo: [string, object] = ['insert_from_source', { media_id: 'p', mode: 'insert' }]
    const calls = isOne ? [[WITHOUT_A, photo]] : [[WITHOUT_A], [photo]]
    await runScript([...calls, 'Fertig.'], { project: seenFrom(open, history.getState()) })
    // The playhead stood at 8, where c began. Without a, c begins at 4, so the photo goes to 4–9
    // and c to 9–13.
    expect(layout(history.getState(), 't1')).toMatch(/^b 0–4, \S+ 4–9, c 9–13$/)
  },
)

test('what is to lie over a picture that was put at the beginning finds it “here”', async () => {
  const media = [{ id: 'p', name: 'Foto', type: 'image' as const }]
  const { history, project: open } = openProject(project([track('t1', [clip('a', 0, 4)])], { media }))
  const seen = seenFrom(open, history.getState())
  const photo: Said = [['insert_from_source', { media_id: 'p', mode: 'insert' }]]
  await runScript([photo, 'Fertig.'], { project: seen })
  expect(layout(history.getState(), 't1')).toMatch(/^\S+ 0–5, a 5–9$/)
  // Staying at 0 is what makes the photo “here”; moved along with a, the playhead would stand at 5
  // and a title put “here” would miss the photo.
  expect(seen.state().playheadPosition).toBe(0)
})

test('without anybody to judge them, edits are made and marked', async () => {
  // Says that no check took place, which is not the same as a check that found a problem: the edit
  // is kept and its result carries checked: false.
  const check = async () => ({ unchecked: true, error: 'not signed in' }) as const
  const { results, history } = await runScript([split, 'Geteilt.'], { check })
  expect(results[0]).toMatchObject({ ok: true, checked: false, checkError: 'not signed in' })
  expect(results[0]!.newClipIds).toEqual(['a_a', 'a_b'])
  expect(layout(history.getState(), 'v2')).toContain('a_b 2–4')
})

test('in review the project stays as it is and the answer brings a plan', async () => {
  const { history, result, events } = await runScript([split, 'Vorbereitet.'], { reviewMode: true })
  expect(history.historyStack).toHaveLength(1)
  expect(result).toMatchObject({
    plan: { checked: true, steps: [{ label: '„Strand“ bei 2 s teilen', status: 'ok' }] },
  })
  expect(events.at(-1)!.kind).toBe('review')
  // A reply without edits stages nothing, so the result has no plan at all rather than an empty
  // one.
  const { result: question } = await runScript(['Es ist ein Strand.'], { reviewMode: true })
  expect(question).not.toHaveProperty('plan')
})

test.each([true, false])(
  'a tool that works on the project itself waits for the plan, and the plan builds on what it did (it ended well: %s)',
  async (ok) => {
    // Deletes b on the live project in both cases; the refusal comes after the deletion, so a
    // failed result does not mean that nothing changed.
    const { tool } = recut({
      run(open) {
        open.apply([{ type: 'DELETE_CLIP', payload: { clipId: 'b' } }])
        return ok ? {} : refuse('Der neue Clip liegt bei den Medien.')
      },
    })
    // set_playhead stages nothing, so the first recut may run. The split does stage something,
    // which is why the second recut is refused.
    const script: Said[] = [
      [['set_playhead', { time: 1 }]],
      [['recut', {}]],
      split,
      [['recut', { again: true }]],
      'Vorbereitet.',
    ]
    const { results, result, project } = await runScript(script, { reviewMode: true, extraTools: [tool] })
    expect(results.map(({ ok }) => ok)).toEqual([true, ok, true, false])
    // Outside review the deletion counts as an act even if the tool then refused, because the film
    // is compared before and after.
    expect((await runScript([[['recut', {}]], 'Erledigt.'], { extraTools: [tool] })).result).toMatchObject({
      hasActed: true,
    })
    expect(results[3]!.error).toContain('recut cannot run while edits are staged for review')
    const { plan } = result as { plan: AgentPlan }
    expect(await applyPlan(plan, project)).toMatchObject({ ok: true })
    // Clip b is gone and a is split: the shadow was made anew after recut, so the plan fits the
    // film without b.
    expect(layout(project.state(), 'v2')).toBe('a_a 0–2, a_b 2–4')
  },
)

test('a call that comes again and again is told so, in the words that fit', async () => {
  const bad: Said = [['split_clip', { clipId: 'z', splitTime: 2 }]]
  const look: Said = [['list_state', { query: 'Strand' }]]
  const { results } = await runScript([bad, bad, look, look, look, 'Das geht nicht.'])
  // Counted by name and input over the whole run: the second bad call is number 2, while the first
  // list_state starts at 1, which leaves repeated unset.
  expect(results.map(({ repeated }) => repeated)).toEqual([undefined, 2, undefined, 2, 3])
  expect(results[1]!.note).toContain('refused each time')
  expect(results[4]!.note).toContain('3 times; it was done each time')
})

test('a tool that the request names itself is called, also where the model never does; edits go through', async () => {
  const { tool, run } = recut({ owed: { clip: 3 }, input: { clip: { type: 'number' } } })
  const asked = await runScript([split, 'Erledigt.', 'Es läuft jetzt.'], { extraTools: [tool] })
  // After “Erledigt.” the loop calls the tool in the model's place with the input from owed; that
  // answer is dropped and the model speaks once more.
  expect(run.mock.calls).toEqual([[asked.project, { clip: 3 }]])
  expect(asked.results.map(({ ok }) => ok)).toEqual([true, true])
  await runScript([[['recut', { clip: 3 }]], 'Es läuft jetzt.'], { extraTools: [tool] })
  // One call more than before: the model made it itself, which clears run.owed, so no second one
  // follows.
  expect(run).toHaveBeenCalledTimes(2)
})

test('of a tool that the request may need the model hears once, and then its word holds', async () => {
  const { tool, run } = recut({ reminder: 'If this asks for a new cut, call recut.' })
  const { requests, result, results } = await runScript([split, 'Geteilt.'], { extraTools: [tool] })
  const notes = requests.at(-1)!.messages.filter(({ content }) => content === tool.reminder)
  expect([notes.length, results.map(({ ok }) => ok), run.mock.calls.length]).toEqual([1, [true], 0])
  expect(result).toMatchObject({ text: 'Geteilt.' })
})

/**
 * An empty text that ended for length: judgeAnswer takes it as stuck, not as empty.
 */
const cut = { fullText: '', finishReason: 'length' }

// The last column lists the notes in the order sent. Once a script runs out, its last entry comes
// again, so the one promise at the end is heard four times: three notes answer it, the most
// allowed, and the fourth time it stands as the answer.
test.each<[string, Said[], object, string[]]>([
  [
    'one that only says what comes, also in a new chat',
    ['Ich kürze den Anfang.', split, 'Gekürzt.'],
    { text: 'Gekürzt.', hasActed: true },
    ['have not called any tool'],
  ],
  ['silence', ['', ''], { text: EMPTY_FALLBACK_TEXT, empty: true }, ['was empty']],
  [
    'silence after work',
    [split, '', ''],
    { text: EMPTY_AFTER_TOOLS_TEXT, empty: true },
    ['The request, again'],
  ],
  ['no space twice', [cut, cut], { text: '', stuck: true, truncated: true }, ['ran out of space']],
  [
    'an offer that waits for the user',
    [split, 'Geteilt. Soll ich den Titel noch animieren?'],
    { text: 'Geteilt. Soll ich den Titel noch animieren?' },
    [],
  ],
  [
    'promises without end',
    [split, 'Jetzt füge ich Text ein.'],
    { text: 'Jetzt füge ich Text ein.' },
    Array(3).fill('called no tool'),
  ],
])('an answer without calls: %s', async (_, script, final, notes) => {
  const run = await runScript(script)
  expect(run.result).toMatchObject({ kind: 'final', ...final })
  expect(notesOf(run)).toEqual(notes.map((note) => expect.stringContaining(note)))
})

// “Outlets” holds “let” inside a word, and “Let me know” begins like “Let me add” but announces no
// work; neither may count as a promise.
test.each([
  ['Let me add the title.', true],
  ['Now we’ll draw the line', true],
  ['Der Titel fehlt noch.', true],
  ['Die Musik muss noch leiser werden', true],
  ['Der Clip ist geteilt.', false],
  ['Outlets are open.', false],
  ['Let me know if you want more.', false],
])('"%s" announces a step: %s', (text, promises) => {
  expect(PROMISES_MORE_FOR_TEST.test(text)).toBe(promises)
})

test('a stop ends the question that waits and leaves what was done', async () => {
  const stop = new AbortController()
  const { project, history } = openProject()
  const cancelBlocking = vi.fn()
  // The question stays open for good, so the run can end through the signal alone. The timer fires
  // after chatBlocking has returned, which puts the stop in the middle of the wait.
  const transport = {
    chatBlocking: () => {
      setTimeout(() => stop.abort())
      return new Promise<never>(() => {})
    },
    cancelBlocking,
  }
  const result = await runQwenAgentLoop({ project, transport, instruction: 'Hallo', signal: stop.signal })
  expect(result).toMatchObject({ kind: 'error', error: 'aborted', aborted: true })
  expect(cancelBlocking).toHaveBeenCalledOnce()
  expect(history.historyStack).toHaveLength(1)
})

test('a model that broke down is a failure, not the user’s stop', async () => {
  const { result } = await runScript([{ ok: false, error: 'Verbindung verloren' }])
  expect(result).toMatchObject({ kind: 'error', error: 'Verbindung verloren', aborted: false })
})

// The first empty answer gets a note, the second is replaced. The refused split and the listing
// leave hasActed false, which picks NOTHING_DONE_TEXT; the staged split sets it and fills
// run.planned, which picks EMPTY_BEFORE_REVIEW_TEXT.
test.each<[string, Said, object, string]>([
  ['refused calls', [['split_clip', { clipId: 'z', splitTime: 2 }]], {}, NOTHING_DONE_TEXT],
  ['a look', [['list_state', {}]], {}, NOTHING_DONE_TEXT],
  ['staged changes', split, { reviewMode: true }, EMPTY_BEFORE_REVIEW_TEXT],
])('silence after %s is not taken for work that is done', async (_, calls, options, text) => {
  const { result } = await runScript([calls, '', ''], options)
  expect(result).toMatchObject({ kind: 'final', text, empty: true })
})

test('a model that only repeats itself comes to an end, and what it has staged stays', async () => {
  const look: Said = [['list_state', {}]]
  // The first list_state is news, those after it repeat it and raise run.circles, which ends the
  // run. It ends as an answer, not as an error, so the staged split is still in the plan.
  const { result, requests } = await runScript([split, look], { reviewMode: true, maxTurns: undefined })
  expect(requests.length).toBeLessThan(30)
  expect(result).toMatchObject({ kind: 'final', text: IN_CIRCLES_TEXT, plan: { steps: [{}] } })
})

test('calls that no server would take back are told so that the conversation can go on', async () => {
  const named = (name: string, args: string, id?: string) => ({ id, function: { name, arguments: args } })
  const toolCalls = [named('list_state', '{"query":', 'a'), named('', '{}', 'b'), named('list state', '{}')]
  const { requests } = await runScript([
    { toolCalls, message: { role: 'assistant', tool_calls: toolCalls } },
    'Ein Strand.',
  ])
  const [asked, ...answers] = requests[1]!.messages.slice(-3)
  const calls = asked!.tool_calls as { id: string; function: { name: string; arguments: string } }[]
  // Two of the three calls remain. The nameless one is dropped, the arguments that broke off
  // become {}, and “list state” is taken for list_state.
  expect(calls.map((call) => call.function)).toEqual([
    { name: 'list_state', arguments: '{}' },
    { name: 'list_state', arguments: '{}' },
  ])
  // A call that goes back needs its tool message under the same id, also the one that came without
  // an id.
  expect(answers.map((answer) => answer.tool_call_id)).toEqual(calls.map(({ id }) => id))
})

test('what is locked does not count as changed when nobody could check it', async () => {
  const locked = project([track('v2', [clip('a', 0, 4)], { locked: true })])
  const check = async () => ({ unchecked: true, error: 'not signed in' }) as const
  const { results, history } = await runScript([split, 'Geht nicht.'], { check }, locked)
  // The refusal must win over the missing check: were the call marked as merely unchecked, it
  // would count as a change.
  expect(results[0]).toMatchObject({ ok: false, code: 'LOCKED' })
  expect(layout(history.getState(), 'v2')).toBe('a 0–4')
})

test('a drawing is compared with its request once, word by word', async () => {
  const circle: Said = [['add_shapes', { shapes: [{ shapeType: 'circle', strokeWidth: 4, name: '' }] }]]
  const script = [circle, 'Gezeichnet.', 'Alles passt.']
  const options = {
    toolsets: { drawing: true },
    instruction: 'Ein Kreis mit strokeWidth 4 und dashArray 5',
  }
  const film = await runScript(script, options)
  const [check] = notesOf(film)
  expect(film.result).toMatchObject({ text: 'Alles passt.' })
  expect(check).toContain('"shapes":[{"id":"shape_clip')
  expect(check).toContain('set on NO layer: dashArray — set each')
  // With a graphic document the note lists the calls instead of reading the layers back, and the
  // empty name is dropped from them.
  const graphic = await runScript(script, options, beach({ graphicDocument: new Desk().doc }))
  expect(notesOf(graphic)[0]).toContain('1. add_shapes {"shapes":[{"shapeType":"circle","strokeWidth":4}]}')
  expect(notesOf(graphic)[0]).toContain('sent in NO call: dashArray — add them')
})

test('a clip for the tracks of a film is refused in a graphic', async () => {
  const add: Said = [['add_clip', { clip: { type: 'text', name: 'A', start: 0, duration: 4 } }]]
  const state = beach({ graphicDocument: new Desk().doc })
  const { results, history } = await runScript([add, 'Geht nicht.'], { toolsets: { graphics: true } }, state)
  expect(results[0]).toMatchObject({ ok: false, error: expect.stringContaining('use add_text') })
  expect(history.getState().tracks).toEqual(state.tracks)
})

test('a graphic written as one script ends with it', async () => {
  const state = beach({ graphicDocument: new Desk().doc })
  const draw = (script: string): Said => [['draw', { script }]]
  const options = { toolsets: { script: true }, instruction: 'Ein rotes Feld' }
  // The first script fails, so its result is not clean and the loop goes on; the second succeeds
  // and ends the run without asking the model for closing words, which makes two requests.
  const { requests, result } = await runScript([draw('star A'), draw('bg red')], options, state)
  expect(requests[0]!.tools).toHaveLength(1)
  expect(requests).toHaveLength(2)
  expect(result).toMatchObject({ text: 'Drawn.', turns: 2 })
})

test('too many turns end a run and say what was lost', async () => {
  // The split uses up the single turn, and no answer follows that could carry the plan, so the
  // error counts the one staged change as lost.
  const { result } = await runScript([split], { reviewMode: true, maxTurns: 1 })
  expect(result).toMatchObject({
    error: 'agent loop exceeded 1 turns — 1 vorbereitete Änderungen wurden verworfen',
  })
})

test('an earlier conversation goes on without its old, long results', async () => {
  const long = 'x'.repeat(2000)
  const earlier = Array.from({ length: 6 }, (_, index) => [
    {
      role: 'assistant' as const,
      content: '',
      tool_calls: [{ id: `${index}`, function: { name: 'list_markers' } }],
    },
    { role: 'tool' as const, tool_call_id: `${index}`, content: long },
  ]).flat()
  const { requests, result } = await runScript(['Ja.'], { conversation: earlier })
  const tools = requests[0]!.messages.filter(({ role }) => role === 'tool').map(({ content }) => content)
  // Six long results go in; the last four stay whole and the two oldest become the placeholder.
  expect(tools).toEqual([OMITTED_TOOL_RESULT, OMITTED_TOOL_RESULT, long, long, long, long])
  expect(result.conversation.at(-1)).toMatchObject({ role: 'assistant', content: 'Ja.' })
})

test('the state of a fresh project is offered to a model that was never told anything', async () => {
  const { requests } = await runScript([[['list_state', {}]], 'Zwei Clips.'], {}, beach())
  const { state } = JSON.parse(requests[1]!.messages.at(-1)!.content as string)
  expect(state.tracks[0].clips.map(({ id }: { id: string }) => id)).toEqual(['a', 'b'])
})

test('a place is shown at once and waits in no plan', async () => {
  const { history, result, events } = await runScript(
    [[['set_playhead', { time: 2.4 }]], 'Das ist die Stelle.'],
    { reviewMode: true },
  )
  // Review holds edits back, but the playhead is moved on the live project at once; as nothing is
  // planned, there is no plan and no review event.
  expect(history.getState().playheadPosition).toBe(2.4)
  expect(result).not.toHaveProperty('plan')
  expect(events.map(({ kind }) => kind)).not.toContain('review')
})
