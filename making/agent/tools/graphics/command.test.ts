/*
 * Runs the composition editor's commands through the gfx_run_command tool, the way a model would
 * call it, and checks either the graphic that results or the words of the refusal. A test usually
 * makes layers with add_text or draw, passes the returned state on as the project of the next
 * call, and then reads it by list_graphic or straight from the document. State travels only
 * through these returned values, so a step that used an earlier state would miss what came
 * between. Refusals arrive as result.error and hints as result.warnings.
 */
import { expect, test } from 'vitest'
import { project } from '@/common/editing/testing'
import { asGraphicDocument, layerValueAt } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import type { EditorState } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import { callTool } from '../../testing'
import type { ToolInput } from '../../types'

/**
 * Builds a new Desk for each call, so no test sees the layers of another.
 */
const graphic = () => project([], { graphicDocument: new Desk().doc })

// The parameters are functions because the layer's id is known only once add_text has run. Values
// come in loose forms and are expected in the editor's own: opacity 0.5 becomes 50 percent, and
// inPoint 1 with outPoint 3.5 becomes a start of 1 and a duration of 2.5.
test.each<[string, (layerId: string) => ToolInput, object]>([
  ['prop.set', (layerId) => ({ layerId, path: 'text/color', value: 'rot' }), { fill: '#ff0000' }],
  ['prop.set', (layerId) => ({ layerId, path: 'text/content', value: 2025 }), { text: '2025' }],
  ['prop.set', (layerId) => ({ layerId, path: 'transform/opacity', value: 0.5 }), { opacity: 50 }],
  [
    'prop.set',
    (layerId) => ({ layerId, path: 'transform/position', value: { x: 9, y: 8 } }),
    { position: [9, 8] },
  ],
  ['layer.shift', (layerId) => ({ layerId, delta: 2 }), { start: 2 }],
  ['layer.timing', (layerId) => ({ layerId, inPoint: 1, outPoint: 3.5 }), { start: 1, duration: 2.5 }],
  ['layer.rename', (layerId) => ({ layerIds: [layerId], name: 'Gruß' }), { name: 'Gruß' }],
  ['layer.stretch', (layerId) => ({ layerId, stretch: 0.5 }), { duration: 5, time: { stretch: 50 } }],
])('%s takes colours, seconds and layers as models give them', async (id, params, expected) => {
  const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo' }, graphic())
  const call = { id, params: params(String(made.id)) }
  const { result, after } = await callTool('gfx_run_command', call, drawn)
  expect(result.ok).toBe(true)
  // The expected layer stands in a list of one, so the match also fails if the command adds or
  // drops a layer; fields that the row doesn't name are not compared.
  expect((await callTool('list_graphic', {}, after)).result.layers).toMatchObject([expected])
})

// Each row leaves out or misnames something that nobody could guess, and expects a piece of the
// command's entry in FORMS. That text is added whether the editor gives a reason of its own or
// only says that the value is wrong.
test.each([
  ['layer.matte.set', { matteId: 'x' }, 'matte is {layerId, mode}'],
  ['layer.blendMode', { mode: 'bunt' }, 'mode is one of normal, dissolve'],
  ['style.enable', { style: 'dropShadow' }, 'and enabled true or false'],
  ['style.enable', { style: 'Schatten', enabled: true }, 'style is one of bevelEmboss'],
  ['layer.new.shape', { shape: 'star' }, 'shape is {type}'],
])('%s with %j is told what it takes', async (id, given, told) => {
  const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo' }, graphic())
  const params = { layerId: made.id, ...given }
  const { result } = await callTool('gfx_run_command', { id, params }, drawn)
  expect(result.error).toContain(told)
})

test('a command for one layer says so to whoever names several', async () => {
  const { after: drawn } = await callTool('draw', { script: 'rect A 0 0 9 9\nrect B 0 0 9 9' }, graphic())
  // Both ids are real layers of the composition. Only then does the refusal say to call once for
  // each layer; an id that doesn't exist would get the answer that no such layer is found.
  const layerIds = asGraphicDocument(drawn.graphicDocument)!.items[0]!.comp.layers.map(({ id }) => id)
  const params = { layerIds, path: 'transform/opacity', value: 50 }
  const { result } = await callTool('gfx_run_command', { id: 'prop.set', params }, drawn)
  expect(result.error).toContain('call it for each layer')
})

// 150 and "150%" are percentages and 1.5 is a share; a single number counts for both axes, while a
// list or a record names each of them.
test.each([150, '150%', 1.5, [1.5, 1.5], { x: 1.5, y: 1.5 }])(
  'a layer is scaled by %j to one and a half',
  async (value) => {
    const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo' }, graphic())
    const params = { layerId: made.id, path: 'transform/scale', value }
    const { after } = await callTool('gfx_run_command', { id: 'prop.set', params }, drawn)
    const [layer] = asGraphicDocument(after.graphicDocument)!.items[0]!.comp.layers
    expect(layerValueAt(layer!, 'transform/scale', 0)).toEqual([150, 150])
  },
)

// The first row lists compId and layerId, which the refusal of wrong values leaves out: it comes
// from the later check for parameters that the command never read. The pattern ending in toIndex$
// holds because layer.reorder has no entry in FORMS to follow the names. The row with "bold" gets
// the present value, 400, as a model of what fits.
test.each<[string, ToolInput, string | RegExp]>([
  ['layer.timing', { start: 2, duration: 3 }, 'it takes compId, layerId, inPoint, outPoint, startTime'],
  ['layer.blendMode', { blendMode: 'multiply' }, 'it takes mode'],
  ['layer.reorder', { index: 0 }, /it takes toIndex$/],
  ['prop.set', { path: 'text/weight', value: 'bold' }, 'it is 400 now'],
  ['prop.set', { path: 'opacity', value: 50 }, 'such as transform/opacity'],
])('%s %j is refused with what would do', async (id, params, error) => {
  const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo' }, graphic())
  const call = { id, params: { layerId: made.id, ...params } }
  expect((await callTool('gfx_run_command', call, drawn)).result.error).toMatch(error)
})

test('a text that flies in is moved where it is seen, and comes later with its move', async () => {
  const animations = [{ property: 'x', from: -500, to: 960 }]
  const { result, after } = await callTool('add_text', { text: 'Hallo', animations }, graphic())
  const layerId = result.id
  // The layerId goes in first, so a step could still name another layer in its own parameters.
  const run = (id: string, params: ToolInput, state: EditorState) =>
    callTool('gfx_run_command', { id, params: { layerId, ...params } }, state)
  const cut = await run('layer.timing', { inPoint: 3 }, after)
  // The layer began at 0 and now begins at 3, after its first key, so the advice is a shift of 3 -
  // 0 = 3.
  expect(cut.result.warnings).toContainEqual(expect.stringContaining('layer.shift with delta 3'))
  const up = await run('prop.set', { path: 'transform/position', value: [960, 200] }, cut.after)
  // toEqual allows this one warning and no other: the position has keys, so the value is set as a
  // key and the answer tells at what time.
  expect(up.result.warnings).toEqual([expect.stringContaining('at the playhead')])
  // list_graphic tells values as they are at the playhead, so it is put at 5, well inside of the
  // layer that now starts at 3.
  const seen = await callTool('list_graphic', {}, { ...up.after, playheadPosition: 5 })
  expect(seen.result.layers).toMatchObject([{ position: [960, 200] }])
})

// The text ends at 5 at first. With 8 the difference is 8 - 5 = 3, told as later; with 4 it is 4 -
// 5 = -1, told as 1s earlier.
test.each([
  [8, '3s later'],
  [4, '1s earlier'],
])('a text that ends at %d s instead is told to leave %s', async (outPoint, told) => {
  // The fade starts at 4 and lasts 1, so its last key lies exactly on the old end at 5. The
  // warning depends on that: a key elsewhere would not count as a way out.
  const animations = [{ property: 'opacity', from: 100, to: 0, start: 4, duration: 1 }]
  const { result: made, after: drawn } = await callTool(
    'add_text',
    { text: 'Hallo', duration: 5, animations },
    graphic(),
  )
  const call = { id: 'layer.timing', params: { layerId: made.id, outPoint } }
  const { result } = await callTool('gfx_run_command', call, drawn)
  expect(result.warnings).toContainEqual(expect.stringContaining(told))
})

test('what a layer hangs on, and how it mixes with those below, is read again', async () => {
  const script = 'rect Balken 0 0 90 90\ntext Titel Hallo 45 45'
  const { after: drawn } = await callTool('draw', { script }, graphic())
  const layersOf = async (state: EditorState) =>
    (await callTool('list_graphic', {}, state)).result.layers as { id: string }[]
  // The list begins with the layer on top, so the title comes first although the script draws the
  // bar first.
  const [title, bar] = (await layersOf(drawn)).map(({ id }) => id)
  const run = async (id: string, params: ToolInput, state: EditorState) =>
    (await callTool('gfx_run_command', { id, params: { layerId: title, ...params } }, state)).after
  const hung = await run('layer.parent.set', { parentId: bar }, drawn)
  const mixed = await run('layer.blendMode', { mode: 'multiply' }, hung)
  // The empty record matches whatever the bar holds but keeps the list at two layers.
  expect(await layersOf(mixed)).toMatchObject([{ parentId: bar, blendMode: 'multiply' }, {}])
})

// The bar takes 0.5 s from 0 to come in; before that it lies outside at x -900 or has scale 0.
// Parenting at that moment would work out the title's place from there. The command looks at the
// middle of the bar's life instead, (0 + 5) / 2 = 2.5 s, when it is at rest.
test.each(['x:-900>200', 'scale:0>100'])('a name on a bar that comes in by %s is seen on it', async (way) => {
  const script = `rect Balken 200 800 800 120 len=5 ${way}@0+0.5\ntext Name Anna 600 860 len=5`
  const { after: drawn } = await callTool('draw', { script }, graphic())
  const [title, bar] = (await callTool('list_graphic', {}, drawn)).result.layers as { id: string }[]
  const params = { layerId: title!.id, parentId: bar!.id }
  const { after } = await callTool('gfx_run_command', { id: 'layer.parent.set', params }, drawn)
  // At 3 s the bar has arrived, so the title must be back at the 600, 860 it was drawn at.
  const seen = await callTool('list_graphic', {}, { ...after, playheadPosition: 3 })
  expect(seen.result.layers).toMatchObject([{ position: [600, 860] }, {}])
})

test('an effect is put on the one layer that is named', async () => {
  const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo' }, graphic())
  const call = { id: 'effect.add', params: { layerId: made.id, effectId: 'blur' } }
  expect((await callTool('gfx_run_command', call, drawn)).result.ok).toBe(true)
})

// Numbers may come as text, and 29.97 has to become the exact fraction 30000/1001. A bare true for
// motionBlur turns into a whole record with 16 samples.
test.each<[ToolInput, object]>([
  [{ fps: 25 }, { fps: { num: 25, den: 1 } }],
  [{ fps: '29.97' }, { fps: { num: 30_000, den: 1001 } }],
  [
    { width: '1080', height: '1920' },
    { width: 1080, height: 1920 },
  ],
  [{ duration: '0:05' }, { duration: secondsToTicks(5) }],
  [{ motionBlur: true }, { motionBlur: { enabled: true, samples: 16 } }],
])('a composition takes %j as it is meant', async (params, expected) => {
  const { after } = await callTool('gfx_run_command', { id: 'comp.settings', params }, graphic())
  expect(asGraphicDocument(after.graphicDocument)!.items[0]!.comp).toMatchObject(expected)
})

test('a further composition is like the one that shows, and takes a text by its words', async () => {
  const params = { name: 'Abspann' }
  const { after: made } = await callTool('gfx_run_command', { id: 'comp.new', params }, graphic())
  const text = { id: 'layer.new.text', params: { text: 'Danke!' } }
  // No compId is given, so the text goes to the active composition, which after comp.new is the
  // new one.
  const { after } = await callTool('gfx_run_command', text, made)
  const [first, second] = asGraphicDocument(after.graphicDocument)!.items
  const { width, height, fps, duration } = first!.comp
  expect(second).toMatchObject({ name: 'Abspann', comp: { width, height, fps, duration } })
  expect(second!.comp.layers).toMatchObject([{ name: 'Danke!' }])
})

test('a ground takes the names of colours, and refuses what is none', async () => {
  const paint = (background: string) =>
    callTool('gfx_run_command', { id: 'comp.settings', params: { background } }, graphic())
  const { after } = await paint('blau')
  expect(asGraphicDocument(after.graphicDocument)!.items[0]!.comp.background).toBe('#0000ff')
  expect((await paint('schön')).result.error).toContain('background must be a colour')
})

test('colours inside of a text are read too, and what a new layer does not take is refused', async () => {
  const make = (params: ToolInput) => callTool('gfx_run_command', { id: 'layer.new.text', params }, graphic())
  const { after } = await make({ text: { content: 'Hallo', color: 'rot' } })
  expect((await callTool('list_graphic', {}, after)).result.layers).toMatchObject([{ fill: '#ff0000' }])
  // Here content stands beside name instead of inside of text. It is refused although the command
  // could run without it, so that the words are not lost silently.
  const { error } = (await make({ content: 'Hallo', name: 'Gruß' })).result
  expect(error).toMatch(/does not take content — it takes .*name, position, text/)
})

test('keys are meant by their property and time, and a mask by its corners', async () => {
  const animations = [{ property: 'opacity', from: 0, to: 100, duration: 1, easing: 'linear' }]
  const { result: made, after: drawn } = await callTool('add_text', { text: 'Hallo', animations }, graphic())
  const layerId = String(made.id)
  const path = 'transform/opacity'
  const run = async (state: EditorState, id: string, params: ToolInput) => {
    const { result, after } = await callTool('gfx_run_command', { id, params: { layerId, ...params } }, state)
    // Checked at each step, so a refusal shows here and not as a puzzling value further on.
    expect(result.error).toBeUndefined()
    const [layer] = asGraphicDocument(after.graphicDocument)!.items[0]!.comp.layers
    return {
      after,
      // layerValueAt counts in ticks, while the test speaks of seconds.
      at: (seconds: number) => layerValueAt(layer!, path, secondsToTicks(seconds)),
      layer: layer!,
    }
  }
  const { after, at } = await run(drawn, 'keys.easyEase', { path, side: 'both' })
  // The linear fade would be at 25 after a quarter of its second; less than 20 shows that the ease
  // has slowed its start.
  expect(at(0.25)).toBeLessThan(20)
  // With the key at 1 gone, the one at 0 is all that is left, and its value 0 holds from there on.
  expect((await run(after, 'keys.delete', { path, t: 1 })).at(1)).toBe(0)
  const corners = [
    [0, 0],
    [90, 0],
    [90, 40],
  ]
  // For this command path is an outline and not the name of a property. The corners are looked for
  // in the layer's text form, so the test doesn't depend on where in the tree a mask is kept.
  const { layer } = await run(after, 'mask.add', { path: { vertices: corners } })
  expect(JSON.stringify(layer.root)).toContain(JSON.stringify(corners))
})
