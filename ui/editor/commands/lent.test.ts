/*
 * Checks, mostly through the tools that the assistant calls, that commands and edits do what was
 * asked or say why not. callTool takes a tool name, its input and a project state, and gives back
 * the result and the state after it; where steps build on one another, that state goes into the
 * next call. Commands are registered and lent once at load, and the tests share them. The last
 * three tests go to lentEditor directly or carry out a written plan.
 */
import { expect, test } from 'vitest'
import { type EditorAction, editorReducer, filmOf } from '@/common/editing'
import { clipOf, project, track } from '@/common/editing/testing'
import { Desk } from '@/common/graphics/testing'
import { type EditorState, MAIN_COMPOSITION_ID } from '@/common/project'
import { clip } from '@/common/project/testing'
import { callTool, openProject } from '@/making/agent/testing'
import { carriedOut, filmOf as emptyFilm, mainOf } from '@/making/pro/testing'
import { provideWorld } from '@/making/world'
import { lentEditor, registerBuiltInCommands } from '.'

registerBuiltInCommands()
// The two empty lists come after the spread and so win over entries of the same name in
// lentEditor.
provideWorld({ editor: { ...lentEditor, panels: () => [], mediaSources: () => [] } })

const film = project([track('v', [clip('a', 0, 8)]), track('w', [clip('b', 2, 6)])])
const run = (input: object) => callTool('run_command', input, film)

test('the assistant runs the commands that change the project, and no others', async () => {
  const { result } = await run({})
  const ids = (result.commands as { id: string }[]).map(({ id }) => id)
  expect(ids).toContain('clip.duplicate')
  expect(ids).not.toContain('edit.undo')
  // At 3 s both clips are hit: a becomes 0–3 and 3–8, b becomes 2–3 and 3–8.
  const split = await run({ command_id: 'timeline.splitAll', args: { time: 3 } })
  expect(split.after.tracks.map(({ clips }) => clips.length)).toEqual([2, 2])
  const copied = await run({ command_id: 'clip.duplicate', args: { clipIds: ['a'] } })
  const [copy] = copied.result.newClipIds as string[]
  expect(copied.after.tracks[0]!.clips.map(({ id }) => id)).toEqual(['a', copy])
  expect((await run({ command_id: 'edit.undo' })).result.error).toContain(
    'edit.undo cannot be run by the agent, only by the user: Ctrl+Z Rückgängig. Available: timeline.split',
  )
  // No clip is named or selected here, so there is nothing to copy. An id that doesn't exist and a
  // command that finds nothing to change each get an answer of their own.
  expect((await run({ command_id: 'clip.duplicate' })).result.error).toContain('not available in the current')
  expect((await run({ command_id: 'clip.fly' })).result.error).toContain('unknown command clip.fly')
  const apart = await run({ command_id: 'clip.ungroup', args: { clipIds: ['a'] } })
  expect(apart.result.error).toContain('had nothing to do')
})

test('a film that the assistant copies brings the sound that lies beside it', async () => {
  // Taking the sound out of a links the two as one pair. Only a is named for copying, yet a second
  // pair has to appear, or the copy would be without its sound.
  const apart = editorReducer(film, { type: 'EXTRACT_AUDIO_FROM_CLIP', payload: { clipId: 'a' } })
  const input = { command_id: 'clip.duplicate', args: { clipIds: ['a'] } }
  const { after } = await callTool('run_command', input, apart)
  expect(after.linkedPairs).toHaveLength(2)
})

test('what lies over a clip stays when the assistant joins its halves again', async () => {
  // The captions cover 1–3 and 5–7, one over each half of a, which is cut at 4.
  const said = [clip('cap_1', 1, 2), clip('cap_2', 5, 2)].map((one) => ({ ...one, type: 'text' as const }))
  const whole = project([track('w', said), track('t1', [clip('a', 0, 8)]), track('v', [clip('b', 0, 8)])])
  const { after: halves } = await callTool('split_clip', { clipId: 'a', splitTime: 4 }, whole)
  const join = (...clipIds: string[]) =>
    callTool('run_command', { command_id: 'clip.merge', args: { clipIds } }, halves)
  const { result, after } = await join('a_a', 'a_b')
  expect(result.deleted_along).toBeUndefined()
  expect(after.tracks.map((one) => one.clips.map(({ duration }) => duration))).toEqual([[2, 2], [8], [8]])
  expect((await join('a_a', 'b')).result.error).toContain('would change nothing')
})

test.each(['timeline.split', 'timeline.rippleTrimPrev', 'timeline.rippleTrimNext'])(
  '%s never takes another clip than the one that the assistant names',
  async (id) => {
    // The playhead at 2 stands in a, so without a time the command would hit a although b was
    // named, and is refused. A time of 6 lies within b, from 4 to 8, and the call goes through.
    const cut = project([track('v', [clip('a', 0, 4), clip('b', 4, 4)])], { playheadPosition: 2 })
    const call = (args: object) => callTool('run_command', { command_id: id, args }, cut)
    expect((await call({ clipIds: ['b'] })).result.error).toContain('would change clip a, not b')
    expect((await call({ clipIds: ['b'], time: 6 })).result.ok).toBe(true)
  },
)

test.each([
  ['to the side', 'Anna Müller, Geschäftsführerin', { posX: -700, posY: 400 }, 'posX from -564 to 564'],
  ['up, with all its lines', 'Zutaten\nTomaten\nSalz', { posY: -450, fontSize: 90 }, 'posY from -378 to 378'],
])('the assistant hears how far %s a title can stand', async (_, text, props, warning) => {
  const { result } = await callTool('add_clip', { clip: { text, start: 0, duration: 4, props } }, film)
  // Exactly one warning is expected: in the first row -700 is beyond -564, while posY 400 adds no
  // warning of its own.
  expect(result.warnings).toEqual([expect.stringContaining(warning)])
})

test('a title whose lines break by themselves is not cut off at the top without a word', async () => {
  const upright = { ...film, canvasSettings: { ...film.canvasSettings!, width: 1080, height: 1920 } }
  // Positions count from the middle, so -850 of a half height of 960 leaves 110 above the title's
  // middle. One line of size 120 fits there, but two already need 120. The text has no line break
  // of its own, so the lines must be counted after wrapping.
  const props = { posY: -850, fontSize: 120 }
  const clip = { text: 'Mein großer wunderschöner Garten im Sommer', start: 0, duration: 4, props }
  const { result } = await callTool('add_clip', { clip }, upright)
  expect(result.warnings).toContainEqual(expect.stringContaining('reaches out of the picture'))
})

test('the assistant lays looks over the film that there are, and hears their names', async () => {
  const call = (effectId: string) =>
    callTool('add_clip', { clip: { type: 'effect', effectId, start: 0, duration: 8 } }, film)
  expect((await call('grain')).result.error).toContain('film-grain "')
  const { after, result } = await call('film-grain')
  expect(clipOf(after, String(result.clipId)).effectId).toBe('film-grain')
})

test('a transition is made between no other clips than those that the assistant names', async () => {
  // The clips meet at 4 and at 8. a and c don't touch, so that pair is refused; for b and c the
  // transition is kept on the later clip, c.
  const cut = project([track('v', [clip('a', 0, 4), clip('b', 4, 4), clip('c', 8, 4)])])
  const call = (clipIds: string[]) =>
    callTool('run_command', { command_id: 'clip.addTransition', args: { clipIds } }, cut)
  expect((await call(['a', 'c'])).result.error).toContain('use set_transition')
  const { after } = await call(['b', 'c'])
  expect(['a', 'b', 'c'].map((id) => Boolean(clipOf(after, id).transitionIn))).toEqual([false, false, true])
})

test('titles and guide lines stay in the picture when the assistant makes a film upright', async () => {
  // Locked, because a change of format has to move such a title too, and must leave it locked.
  const title = clip('t', 0, 4, { type: 'text', locked: true, props: { text: 'Hallo', posX: 800 } })
  const guides = [{ id: 'g', orientation: 'vertical' as const, position: 1440 }]
  const wide = project([track('t', [title])], { guides })
  const { result, after } = await callTool('set_canvas', { width: 1080, height: 1920 }, wide)
  expect(result.ok).toBe(true)
  const { locked, props } = after.tracks[0]!.clips[0]!
  expect(locked).toBe(true)
  expect(props!.posX).toBeLessThan(500)
  // The guide keeps its share of the width: 1440 of 1920 is three quarters, and so is 810 of 1080.
  expect(after.guides![0]!.position).toBe(810)
})

test('a picture that was enlarged doesn’t grow once more when the assistant fills an upright film', async () => {
  const media = [{ id: 'm', name: 'Strand', type: 'video' as const, width: 1920, height: 1080 }]
  const wide = project([track('t1', [clip('a', 0, 4, { mediaId: 'm', props: { scale: 130 } })])], { media })
  const { after } = await callTool('set_canvas', { width: 1080, height: 1920, fill: true }, wide)
  // Cover alone fills the frame; the earlier 130 on top would crop the picture further, so the
  // scale returns to 100.
  expect(clipOf(after, 'a').props).toMatchObject({ fitMode: 'cover', scale: 100 })
})

test('long words of the assistant break at the sides of the picture, as if they were typed by hand', async () => {
  const upright = project([track('t', [], { type: 'text' })], {
    canvasSettings: { ...film.canvasSettings, width: 1080, height: 1920 },
  })
  const text = 'Willkommen zu unserem Sommerurlaub 2026 an der Ostsee'
  const added = await callTool(
    'add_clip',
    { clip: { text, start: 0, duration: 4, props: { posX: 50 } } },
    upright,
  )
  const { clipId } = added.result
  const set = (state: EditorState, property: string, value: unknown) =>
    callTool('update_clip_prop', { clipId, property, value }, state)
  const propsOf = ({ after }: typeof added) => after.tracks[0]!.clips[0]!.props
  // 972 is nine tenths of 1080, and the posX of 50 gives way to 0.
  expect(propsOf(added)).toMatchObject({ posX: 0, textWidth: 972, wrapToWidth: true })
  const larger = await set(added.after, 'scale', 150)
  // Scaling enlarges the line width too, so it is divided by the scale: 972 / 1.5 = 648, which
  // still covers 972 in the picture.
  expect(propsOf(larger)).toMatchObject({ scale: 150, textWidth: 648 })
  expect(larger.result.warnings).toEqual([expect.stringContaining('its lines break at the sides')])
  expect(propsOf(await set(larger.after, 'color', 'rot'))).toMatchObject({ textWidth: 648 })
  // One short word needs no wrapping, so the flag that the long text brought goes away again.
  expect(propsOf(await set(larger.after, 'text', 'Hallo'))!.wrapToWidth).toBeUndefined()
})

test('the assistant hears when words that grow over time lose letters at the sides', async () => {
  const words = { type: 'text', props: { text: 'Willkommen zu unserem Sommerurlaub 2026' } } as const
  const call = (
    value: unknown,
    property = 'scale',
    state = project([track('t', [clip('t', 0, 4, words)])]),
  ) => callTool('update_clip_prop', { clipId: 't', property, value }, state)
  // What counts is the largest size on the way: 110 still fits, 300 doesn't. The change is made
  // even with a warning.
  const slow = await call({ from: 100, to: 110 })
  expect(slow.result.warnings).toBeUndefined()
  const warnings = [expect.stringContaining('may lose letters on both sides')]
  expect((await call({ from: 100, to: 300 })).result).toMatchObject({ ok: true, warnings })
  const longer = 'Willkommen zu unserem Sommerurlaub 2026 an der Ostsee und an der Nordsee'
  // Its lines are broken for the largest size that it gets.
  expect((await call(longer, 'text', slow.after)).result.warnings).toBeUndefined()
})

test('the assistant knows how large captions are, and hears when long words keep them smaller', async () => {
  const said = { type: 'text', captionData: { text: 'Alle Sehenswürdigkeiten' } } as const
  const all = ['s', ...Array(60).keys()].map((id, at) => clip(`${id}`, 2 * at, 2, said))
  const upright = project([track('t', all, { type: 'text' })], {
    canvasSettings: { ...film.canvasSettings, width: 1080, height: 1920 },
  })
  const { result } = await callTool('list_state', {}, upright)
  expect((result.state as EditorState).tracks[0]!.clips[0]!.props).toMatchObject({ fontSize: 24 })
  // s is a single caption and t the track that holds them all; both have to get the same answer
  // for the same size.
  const sizes = [
    ['s', 28, false],
    ['t', 28, false],
    ['s', 60, true],
    ['t', 60, true],
  ] as const
  for (const [clipId, value, isTooLarge] of sizes) {
    const { result } = await callTool('update_clip_prop', { clipId, property: 'fontSize', value }, upright)
    // In a template, missing warnings become the text "undefined", so includes works in either
    // case.
    expect(`${result.warnings}`.includes('captions with long words stay smaller')).toBe(isTooLarge)
  }
})

// The second and third rows differ only in textAlign: at x 100 the word is cut off unless it is
// aligned left. Text that is cut off is still added.
test.each([
  [{ text: 'Willkommen zu unserem Sommerurlaub 2026 an der Ostsee und an der Nordsee' }, 'loses letters'],
  [{ text: 'Sommerurlaub', x: 100 }, 'loses letters'],
  [{ text: 'Sommerurlaub', x: 100, textAlign: 'left' }, undefined],
  [{ text: 'Sommerurlaub' }, undefined],
])('in a graphic, the assistant hears whether the text %j is cut off', async (input, warning) => {
  const graphic = project([], { graphicDocument: new Desk().doc })
  const { result } = await callTool('add_text', input, graphic)
  expect(result.ok).toBe(true)
  expect(result.warnings).toEqual(warning && [expect.stringContaining(warning)])
})

test('a copy of a title has lines of the same width where the user chose it', async () => {
  const copied = async (textWidth: number) => {
    const text = 'Willkommen zu unserem Sommerurlaub 2026 an der Ostsee und an der Nordsee und auf dem Meer'
    const props = { text, textWidth, wrapToWidth: true }
    const state = project([track('t', [clip('t', 0, 4, { type: 'text', props })])])
    const { result } = await callTool('list_state', {}, state)
    return (result.state as EditorState).tracks[0]!.clips[0]!.props!.textWidth
  }
  // 500 is a choice and is told. 1728 is nine tenths of 1920, the width that comes about by
  // itself, and is left out.
  expect([await copied(500), await copied(1728)]).toEqual([500, undefined])
})

test('keys are told as they stand on the keyboard', () => {
  expect(lentEditor.shortcut('playback.play')?.key).toBe('Leertaste')
  expect(lentEditor.shortcut('clip.fly')).toBeNull()
})

test('each does the same while the user looks into a nested composition', () => {
  const choice: EditorAction = { type: 'SELECT_CLIPS', payload: ['a'] }
  // Carries out one command on the film while the composition in shown is open. The scene is
  // created in both runs, so they differ only in what the user looks at.
  const tracksAfter = (id: string, shown: string) => {
    const { history, project: open } = openProject({ ...film, playheadPosition: 3 })
    history.dispatch({ type: 'CREATE_COMPOSITION', payload: { id: 'scene', name: 'Szene' } })
    history.dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId: shown } })
    const place = filmOf(open)
    // The plan is made on a state in which a is already selected, so the same selection has to be
    // applied ahead of the planned actions.
    const planned = lentEditor.plan(id, editorReducer(place.state(), choice), {})
    place.apply([choice, ...planned])
    // Ids are left out, since clips that a command makes may get new ones in each run.
    return place.state().tracks.map(({ clips }) => clips.map(({ start, duration }) => [start, duration]))
  }
  for (const { id } of lentEditor.commands())
    expect([id, tracksAfter(id, 'scene')]).toEqual([id, tracksAfter(id, MAIN_COMPOSITION_ID)])
})

test('a run’s upright film that is asked for as a wide one weeks later shows whole pictures in their places', async () => {
  // Boxes give left, top, width and height: Mitte gets the lower half, Mond the upper one.
  const cut = [
    'Format: 9:16',
    'Clip [Anfang]: Main Track from 2 for 6 s — target 1.mp4',
    'Clip [Mitte]: Main Track from 10 for 6 s — target 2.mp4',
    'Auf Box begrenzen [Anfang]: 0%,0%,100%,100%',
    'Auf Box begrenzen [Mitte]: 0%,50%,100%,50%',
    'Insert [Mond]: Inserts at 6 for 6 s',
    'Auf Box begrenzen [Mond]: 0%,0%,100%,50%',
  ]
  const { state: upright } = await carriedOut(emptyFilm(), { plan: cut })
  const placesOf = (film: EditorState) =>
    mainOf(film).clips.map(({ props }) => [Math.round(props!.scale!), props!.posY])
  // A 16:9 picture fitted to a width of 1080 is 607.5 high. Filling 1920 takes 316 percent,
  // filling half of it 158, and the middle of the lower half lies 480 below the centre.
  expect(placesOf(upright)).toEqual([
    [316, 0],
    [158, 480],
  ])
  // This plan names only the format, so the boxes have to come from the film itself; the lower
  // one's middle moves to a quarter of 1080, which is 270.
  const { state: wide } = await carriedOut(upright, { plan: 'Format: 16:9', runId: 'r2' })
  expect(placesOf(wide)).toEqual([
    [100, 0],
    [100, 270],
  ])
})
