/*
 * Runs the graphic tools as a model would call them and checks what the project, the history and
 * the model's own view hold afterwards. Calls are chained by passing the state that one leaves to
 * the next, and list_graphic is mostly the eye: it tells places as seen in the picture at the
 * playhead, so moving the playhead shows an animation at other times. One group works on a graphic
 * with layers, one on a film where shapes are clips on tracks. The tests at the end cover finding
 * a graphic by name, laying it over a film and starting a new graphic project.
 */
import { describe, expect, test, vi } from 'vitest'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import {
  asGraphicDocument,
  layerPropertyAt,
  layerValueAt,
  layerWorldMatrix,
  leavesOf,
  mat3TransformPoint,
} from '@/common/graphics'
import { Desk, SECOND } from '@/common/graphics/testing'
import { keyframeValueAt } from '@/common/keyframes'
import type { EditorState } from '@/common/project'
import { callTool } from '../../testing'
import type { ToolInput } from '../../types'
import { STATE_CHARACTERS } from '../state/fit'
import { createGraphicTool } from './create'
import { matchGraphicProject } from './insert'

/**
 * Starts without tracks and without layers, so layer counts and orders in the tests come from
 * their own calls alone. The one picture in the media is what the image tests look for.
 */
const graphic = () =>
  project([], {
    graphicDocument: new Desk().doc,
    media: [{ id: 'p', name: 'Logo.png', type: 'image', url: 'local-media://x/logo.png' }],
  })

/**
 * Takes the first composition of the document. What a test moves into a further composition is not
 * seen through this helper.
 */
const compOf = (state: EditorState) => asGraphicDocument(state.graphicDocument)!.items[0]!.comp
const layerNamed = (state: EditorState, name: string) =>
  compOf(state).layers.find((layer) => layer.name === name)!

/** Several calls after each other; the last one's answer. */
async function calls(list: [string, ToolInput | ((state: EditorState) => ToolInput)][], from = graphic()) {
  // Each input may be a function of the state so far, because ids of layers are not known before
  // an earlier call has made them.
  let state = from
  let answer: Awaited<ReturnType<typeof callTool>> | undefined
  for (const [name, input] of list) {
    answer = await callTool(name, typeof input === 'function' ? input(state) : input, state)
    state = answer.after
  }
  // The list has to hold at least one call, or there is no answer to spread and the state is all
  // that comes back.
  return { ...answer!, state }
}

/**
 * Builds the input for gfx_run_command that hangs one layer on another, looking up both ids by
 * name in the given state.
 */
const hung = (state: EditorState, name: string, parent: string) => {
  const [layerId, parentId] = [name, parent].map((one) => layerNamed(state, one).id)
  return { id: 'layer.parent.set', params: { layerId, parentId } }
}

/**
 * Reads the layers with the topmost first, so index 0 is the top one and .at(-1) is the lowest.
 */
const list = async (state: EditorState) => {
  const { result } = await callTool('list_graphic', {}, state)
  return result.layers as Record<string, unknown>[]
}

/**
 * Its middle is at 960, 540, since 860 + 200 / 2 = 960 and 490 + 100 / 2 = 540. Many expected
 * numbers below follow from that middle.
 */
const box = { shapeType: 'rectangle', name: 'Box', x: 860, y: 490, w: 200, h: 100, fill: '#ff0000' }

// The answer may be cut in detail but not in layers: all 90 are listed, with a note that says so.
// The search ignores case and matches parts of names, so 'feld7' finds Feld7 and Feld70 to Feld79,
// which makes 11.
test('of a graphic with many layers a model reads as much as it can take, and finds all of the others', async () => {
  const script = Array.from(
    { length: 90 },
    (_, i) => `rect Feld${i} ${10 * i} 60 80 20 fill=#ff0000 x:0>50@0+1:out`,
  )
  const { after } = await callTool('draw', { script: script.join('\n') }, graphic())
  const { result } = await callTool('list_graphic', {}, after)
  expect(JSON.stringify(result).length).toBeLessThan(STATE_CHARACTERS + 1000)
  const layers = result.layers as { id: string; name: string }[]
  expect(layers).toHaveLength(90)
  expect(result.note).toContain('of 90 layers')
  const found = await callTool('list_graphic', { query: 'feld7' }, after)
  expect((found.result.layers as { name: string }[]).map(({ name }) => name)).toContain('Feld77')
  expect(found.result.layers).toHaveLength(11)
})

describe('in a graphic', () => {
  // The script names the lowest layer first while the composition keeps the topmost first, so the
  // names come back in reverse. All four layers reach the history as one step, which is why a
  // single undo empties the composition.
  test('one script draws all layers, and one undo removes them', async () => {
    const script = [
      'bg #101020',
      'rect Box 40 60 80 20 fill=#ff0000 x:0>50@0+1:out',
      'text Titel "Hallo Welt" 960 540 font=Inter/700/48 op:0>100@1+0.5 type=H|Ha/0.1',
      'camera 960 540 scale:100>120@0+2',
    ].join('\n')
    const { result, after, history } = await callTool('draw', { script }, graphic())
    expect(result).toEqual({ ok: true, layers: 4, checked: true })
    expect(compOf(after).layers.map(({ name }) => name)).toEqual(['Camera', 'Titel', 'Box', 'Background'])
    const title = layerNamed(after, 'Titel')
    expect(layerPropertyAt(title, 'text/content')!.keys.map(({ v }) => v)).toEqual(['H', 'Ha'])
    history.undo()
    expect(compOf(history.getState()).layers).toHaveLength(0)
  })

  // The x and y moves overlap in time but don't share it, and a layer has one position for both.
  // The list must still give back two separate moves with the times and easings that were asked
  // for, not the keys they were stored as.
  test('whoever is told to make a move quicker learns of it, however it is kept', async () => {
    const script = 'text Titel Hallo 960 540 x:-400>960@0+1:out y:-200>540@0.5+1:in op:100>0@4+1:lin'
    const { state } = await calls([['draw', { script }]])
    expect((await list(state))[0]!.moves).toEqual([
      { property: 'x', from: -400, to: 960, start: 0, duration: 1, easing: 'ease-out' },
      { property: 'y', from: -200, to: 540, start: 0.5, duration: 1, easing: 'ease-in' },
      { property: 'opacity', from: 100, to: 0, start: 4, duration: 1, easing: 'linear' },
    ])
  })

  // A setting that can't be read is dropped and told, yet its layer is drawn. An opacity of 0.5 is
  // taken as 50 percent with a remark, while 40% passes silently.
  test('a script reads its settings as the single tools do, and tells those that nobody can read', async () => {
    const script =
      'rect Box 50% 60 80 20 op=0.5 fill=#00000080\ntext Titel Hallo 960 540 op=40%\ntext Zeile Du 50% 540'
    const { result, after } = await callTool('draw', { script }, graphic())
    expect(result.problems).toEqual([
      'Box.x is in pixels, got "50%"',
      'Box.opacity 0.5 was read as 50 percent',
      'Zeile.x is in pixels, got "50%"',
    ])
    const opacity = (name: string) => layerValueAt(layerNamed(after, name), 'transform/opacity', 0)
    expect([opacity('Box'), opacity('Titel')]).toEqual([50, 40])
    // The 50 inside the contents belongs to the fill, not to the layer: the last two digits of
    // #00000080 are 128 of 255, about half.
    expect((await list(after)).at(-1)).toMatchObject({ contents: [{ items: [{}, {}, { opacity: 50 }] }] })
  })

  // Places go in and come out as they appear in the picture, so the tools have to undo the
  // camera's scale and shift before they store anything.
  test('places are those of the picture, also when a camera carries the layer', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_camera', { animations: [{ property: 'scale', from: 100, to: 200, start: 2, duration: 1 }] }],
    ])
    expect((await list(state)).at(-1)).toMatchObject({ x: 860, y: 490, w: 200, h: 100, size: [200, 100] })
    // At 3 s the camera has reached 200 percent. The box of 200 × 100 is therefore seen as 400 ×
    // 200, and x 0, y 0 means the corner of what is seen then.
    const zoomed = await calls([['update_shape', { id: layerNamed(state, 'Box').id, x: 0, y: 0 }]], {
      ...state,
      playheadPosition: 3,
    })
    expect((await list(zoomed.state)).at(-1)).toMatchObject({ x: 0, y: 0, w: 400, h: 200 })
    const { id } = layerNamed(state, 'Box')
    const moved = await calls([['update_shape', { id, x: 100 }]], state)
    expect((await list(moved.state)).at(-1)).toMatchObject({ x: 100, y: 490 })
    // The move gives no start value, so it has to begin at the y that the layer has now: 490 at 0
    // s, then 0 at 1 s.
    const flown = await calls(
      [['animate_shape', { id, animations: [{ property: 'y', to: 0, duration: 1, easing: 'linear' }] }]],
      moved.state,
    )
    const at = async (time: number) => (await list({ ...flown.state, playheadPosition: time })).at(-1)
    expect(await at(0)).toMatchObject({ x: 100, y: 490 })
    expect(await at(1)).toMatchObject({ x: 100, y: 0 })
  })

  // At the playhead, 0 s, the bar is still at -700 and carries the box with it. Were x 500 worked
  // out from there, the box would end up far to the right once the bar has arrived.
  test('what hangs on something that flies in is placed where it will be seen, whatever the playhead shows', async () => {
    const { state } = await calls([
      ['draw', { script: 'rect Balken 300 800 600 100 x:-700>300@0+1:out\nrect Box 400 820 40 40' }],
      ['gfx_run_command', (now) => hung(now, 'Box', 'Balken')],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, x: 500 })],
    ])
    // The third number of the matrix is the shift in x, and it points at the middle of the layer:
    // 500 + 40 / 2 = 520. At 2 s the bar has been at rest for a second.
    const [, , x] = layerWorldMatrix(compOf(state), layerNamed(state, 'Box').id, 2 * SECOND)
    expect(x).toBe(520)
  })

  // The script word bg draws a layer called Background, so 'bg' in except matches no layer. The
  // camera is added all the same, and the warning tells the model that the ground is not left out.
  test('a camera tells of a ground that it should leave and nobody has drawn', async () => {
    const { result } = await calls([
      ['draw', { script: 'bg #101020\nrect Box 0 0 9 9' }],
      ['add_camera', { except: ['bg'] }],
    ])
    expect(result.warnings).toEqual([expect.stringContaining('no layer named or numbered "bg"')])
  })

  // Of the two moves the scale is fine; the one warning is about the opacity, which a camera
  // doesn't pass on to the layers it carries.
  test('a camera tells that nothing fades with it', async () => {
    const { result } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_camera', { animations: [move('opacity', 100, 0), move('scale', 100, 200)] }],
    ])
    expect(result.warnings).toEqual([expect.stringContaining('opacity')])
  })

  // The two moves together run from 0 to 1.5 s. One key for each thirtieth of a second, both ends
  // counted, makes 46.
  test('moves to the side and up with times of their own share one position', async () => {
    const animations = [
      { property: 'x', from: 0, to: 300, start: 0, duration: 1, easing: 'linear' },
      { property: 'y', from: 0, to: 300, start: 0.5, duration: 1, easing: 'linear' },
    ]
    const { state, result } = await calls([['add_shapes', { shapes: [{ ...box, animations }] }]])
    expect(result).not.toHaveProperty('warnings')
    const layer = layerNamed(state, 'Box')
    expect(layerPropertyAt(layer, 'transform/position')!.keys).toHaveLength(46)
    // Position is the middle of the box. At 1 s the left edge is at 300 and the top is half way at
    // 150, so the middle is at 300 + 100 and 150 + 50.
    expect(layerValueAt(layer, 'transform/position', SECOND)).toEqual([400, 200])
  })

  // Many settings at once must pass without a warning. The shape runs from 8 to 12 s, and the
  // composition is made longer to hold it.
  test('a shape ends later than the graphic, with a gradient, a shadow and a stroke that draws itself', async () => {
    const shape = {
      ...box,
      start: 8,
      duration: 4,
      gradient: { type: 'radial', stops: ['red', 'blue'] },
      stroke: { color: 'white', width: 6, lineCap: 'round' },
      shadow: { blur: 20 },
      blend: 'Multiplizieren',
      animations: [
        { property: 'trimEnd', from: 0, to: 100 },
        { property: 'blur', from: 20, to: 0 },
      ],
    }
    const { state, result } = await calls([['add_shapes', { shapes: [shape] }]])
    expect(result).not.toHaveProperty('warnings')
    expect(compOf(state).duration).toBe(12 * SECOND)
    // Read at 8 s, when the shape begins. The gradient takes the place of the red fill, so the
    // plain fill is told as 'none', and colour names come back as hex values. The blur has an
    // animated radius; the shadow has no animated parameter to tell.
    const [told] = await list({ ...state, playheadPosition: 8 })
    expect(told).toMatchObject({
      fill: 'none',
      gradient: { type: 'radial', stops: ['#ff0000', '#0000ff'] },
      stroke: { color: '#ffffff', width: 6 },
      effects: [{ effectId: 'blur', animatedParams: ['radius'] }, { effectId: 'dropShadow' }],
    })
    expect(JSON.stringify(told!.contents)).toContain('"kind":"gfill"')
    expect(layerNamed(state, 'Box').blendMode).toBe('multiply')
    const caps = leavesOf(layerNamed(state, 'Box').root).filter(({ matchName }) => matchName === 'cap')
    expect(caps.map(({ value }) => value)).toEqual(['round'])
  })

  // A radial gradient has no use for an angle, so the 90 in the first form must be skipped and not
  // be read as a colour. Both forms give a start of 0, 0, which is the middle of the shape.
  test.each(['radial/90/', 'radial/'])('a round gradient begins in the middle: grad=%s', async (gradient) => {
    const script = `ellipse Sonne 100 100 300 300 grad=${gradient}white@0,orange@1`
    const { state } = await calls([['draw', { script }]])
    expect(JSON.stringify((await list(state))[0]!.contents)).toMatch(/"type":"radial".*"start":\[0,0\]/)
  })

  // The media entry gives the proportions: 800 × 400 with a wanted width of 300 makes a height of
  // 300 × 400 / 800 = 150.
  test('a picture keeps its shape where only one side is given', async () => {
    const wide = graphic()
    const media = wide.media.map((item) => ({ ...item, width: 800, height: 400 }))
    const { state } = await calls([['add_image', { image: 'logo.png', w: 300 }]], { ...wide, media })
    expect(await list(state)).toMatchObject([{ size: [300, 150] }])
  })

  // Changing the canvas moves no layer, so a box placed for a wide picture may now lie off centre.
  // The note tells the model that placing them anew is up to it.
  test('who makes a graphic upright hears that its layers stay where they were', async () => {
    const { result } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['set_canvas', { width: 1080, height: 1920 }],
    ])
    expect(result.note).toContain('The layers keep their places')
  })

  // A model may name a picture by its file in any case, with a folder before it, or by its full
  // address. All three lead to the same media entry, and the layer stores that entry's address.
  test.each(['logo.png', 'Bilder/Logo.png', 'local-media://x/logo.png'])(
    'a picture is found by its file: %s',
    async (image) => {
      const { state } = await calls([['add_image', { image, w: 100, h: 100 }]])
      expect(layerNamed(state, 'Bild').source!.image).toBe('local-media://x/logo.png')
      expect(await list(state)).toMatchObject([{ name: 'Bild', picture: 'Logo.png', fill: null }])
    },
  )

  // The two entries share a name and differ in id and address. A name that fits both is refused
  // with a list of the ids, and a call with one of these ids then gets exactly that picture.
  test('of two pictures with one name, neither is taken for the other', async () => {
    const { media, ...state } = graphic()
    const both = { ...state, media: [...media, { ...media[0]!, id: 'q', url: 'local-media://y/logo.png' }] }
    const { result } = await callTool('add_image', { image: 'logo.png' }, both)
    expect(result.error).toContain('known here: p "Logo.png", q "Logo.png"')
    const drawn = await calls([['add_image', { image: 'q' }]], both)
    expect(layerNamed(drawn.state, 'Bild').source!.image).toBe('local-media://y/logo.png')
  })

  // Widening keeps the middle at 960, so the left edge goes to 960 - 400 / 2 = 760. The box was
  // drawn with fill 'none', and giving it a colour has to make the fill visible again.
  test('a new size keeps the middle, a colour brings back a hidden fill', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, fill: 'none' }] }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, w: 400, fill: '#00ff00', roundness: 4 })],
    ])
    expect(await list(state)).toMatchObject([{ x: 760, w: 400, h: 100, fill: '#00ff00' }])
  })

  // Scale and stored size are two things, and the list tells their product. At 150 percent the box
  // is seen as 300 × 150 around its middle, so its corner is at 960 - 150 = 810 and 540 - 75 =
  // 465.
  test('a shape that was made larger by hand is as large as it is seen, and becomes as large as asked for', async () => {
    const { state } = await calls([['add_shapes', { shapes: [box] }]])
    const { id } = layerNamed(state, 'Box')
    const params = { layerId: id, path: 'transform/scale', value: [150, 150] }
    const scaled = await calls([['gfx_run_command', { id: 'prop.set', params }]], state)
    expect(await list(scaled.state)).toMatchObject([{ x: 810, y: 465, w: 300, h: 150 }])
    // The wanted 600 is the width as seen. With the scale left at 150 percent, the stored width
    // becomes 600 / 1.5 = 400, and the height of 100 isn't touched.
    const { state: wide } = await calls([['update_shape', { id, w: 600 }]], scaled.state)
    expect(await list(wide)).toMatchObject([
      { w: 600, contents: [{ items: [{ size: [400, 100] }, {}, {}] }] },
    ])
  })

  // After the conversion there is no size to read from the shape any more, so the height has to
  // come from the points of the path and still be 200.
  test('a star that became a path is as large as before', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, w: 200, h: 200, shapeType: 'star' }] }],
      ['gfx_run_command', (now) => ({ id: 'shape.toPath', params: { layerId: layerNamed(now, 'Box').id } })],
    ])
    expect(await list(state)).toMatchObject([{ h: 200 }])
  })

  // A stroke given as a bare colour changes the colour alone. Falling back to a default width here
  // would turn the outline of 7 into another one.
  test('an outline takes another colour and keeps its width', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, stroke: { color: '#ff0000', width: 7 } }] }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, stroke: '#00ff00' })],
    ])
    expect(await list(state)).toMatchObject([{ stroke: { color: '#00ff00', width: 7 } }])
  })

  // A new outline without a width gets 4, because a width of 0 would show nothing. Words keep
  // theirs in the text fields, shapes in a stroke of their own, and the same request has to reach
  // both.
  test('an outline is seen where there was none, also around words', async () => {
    const stroke = { color: 'rot' }
    const { state } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_text', { text: 'Hallo' }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, stroke })],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Hallo').id, stroke })],
    ])
    expect(await list(state)).toMatchObject([
      { textFields: { strokeColor: '#ff0000', strokeWidth: 4 } },
      { stroke: { color: '#ff0000', width: 4 } },
    ])
  })

  // Precomposing moves both layers into a second composition while the first stays open. Search,
  // update_shape and a raw command must then find them by layer id alone, without being told which
  // composition holds them.
  test('what lies in a composition that is not open is found and changed there', async () => {
    const { state } = await calls([
      ['draw', { script: 'rect Balken 0 0 90 9\ntext Name Anna 50 50' }],
      [
        'gfx_run_command',
        (now) => ({
          id: 'layer.precompose',
          params: { layerIds: compOf(now).layers.map(({ id }) => id), name: 'Szene' },
        }),
      ],
    ])
    const find = async (query: string, now: EditorState) =>
      (await callTool('list_graphic', { query }, now)).result.layers as { id: string }[]
    // The empty defaults satisfy the types. If the search found nothing, the id would be '' and
    // the calls after it would fail to change anything.
    const [{ id = '' } = {}] = await find('balken', state)
    const [{ id: layerId = '' } = {}] = await find('name', state)
    const words = { id: 'prop.set', params: { layerId, path: 'text/content', value: 'Bea' } }
    const { after } = await calls(
      [
        ['update_shape', { id, fill: 'blau' }],
        ['gfx_run_command', words],
      ],
      state,
    )
    const inner = asGraphicDocument(after.graphicDocument)!.items[1]!.id
    // The id of a composition works as a search as well and gives the layers in it, with the text
    // above the bar as before.
    expect(await find(inner, after)).toMatchObject([{ text: 'Bea' }, { fill: '#0000ff' }])
  })

  // Each row is a call that must fail with a message from which the model can go on: the allowed
  // values, what is known here, or the tool to call next.
  test.each<[string, ToolInput, string]>([
    ['draw', { script: 'star A 0 0 1 1' }, 'line 1: unknown "star"'],
    ['add_shapes', { shapes: [{ shapeType: 'heart' }] }, 'shapes[0].shapeType must be one of rectangle'],
    ['add_text', {}, 'missing: text'],
    ['add_image', { image: 'katze.jpg' }, 'picture katze.jpg not found — known here: p "Logo.png"'],
    ['update_shape', { id: 'x', w: 5 }, 'layer x not found — call list_graphic'],
    ['update_clip_prop', { clipId: 'x', property: 'text', value: 'Neu' }, 'it has layers, no clips'],
    ['gfx_run_command', { id: 'fly' }, 'unknown command "fly". Known: comp.new'],
    ['gfx_run_command', { id: 'layer.delete', params: {} }, 'give layerId or layerIds'],
    ['gfx_run_command', { id: 'layer.delete', params: { layerId: 'x' } }, 'needs its compId, too'],
  ])('%s %j changes nothing and says why', async (name, input, error) => {
    const { result, history } = await callTool(name, input, graphic())
    expect(result).toMatchObject({ ok: false, error: expect.stringContaining(error) })
    // The one entry is the state that the history began with, so the failed call left no step that
    // an undo would have to pass.
    expect(history.historyStack).toHaveLength(1)
  })

  test('a picture takes no colour, which nobody would see', async () => {
    const { result } = await calls([
      ['add_image', { image: 'Logo.png', name: 'Logo' }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Logo').id, fill: 'rot' })],
    ])
    expect(result).toMatchObject({ ok: false, error: expect.stringContaining('keine Füllung') })
  })

  // 1e308 is still a finite number, so a check for infinity would let it through. The refusal has
  // to come from a limit on size.
  test('numbers that nobody could save are refused', async () => {
    const { result } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_camera', { x: 1e308 }],
    ])
    expect(result).toMatchObject({ ok: false, error: expect.stringContaining('a number is too large') })
  })

  // Stands after some tests that use it, which works because their bodies run later. The table of
  // test.each below is built at once, so this helper and the ring must come before it.
  const move = (property: string, from: number, to: number, start = 0, duration = 1) => ({
    property,
    from,
    to,
    start,
    duration,
    easing: 'linear',
  })
  /** Where a layer stands at some times, in the words of the assistant. */
  const seenAt = async (state: EditorState, field: string, times: number[]) => {
    // The last entry of the list is the lowest layer, so the layer to be watched has to lie below
    // the others.
    const seen = []
    for (const playheadPosition of times)
      seen.push((await list({ ...state, playheadPosition })).at(-1)![field])
    return seen
  }
  // An outer square of 100 with a hole of 20 in it. The two run in opposite directions, which
  // keeps the hole open under the nonzero rule, too.
  const ring = 'M-50 -50L50 -50L50 50L-50 50Z M-10 -10L-10 10L10 10L10 -10Z'

  // Each row gives changes to the box, its moves, the field to watch, the times and the values
  // then. The second turn starts again at 0, so 1.5 s shows 180 as 0.5 s does. The bar grows to
  // the right with its left edge at 100. The line has a height of -50, so its top is 50 above the
  // moved y: 250, then 350. The jump holds 0 until its end at 1.8 + 2 = 3.8 s.
  test.each<[string, object, object[], string, number[], number[]]>([
    [
      'a wheel turns twice',
      {},
      [move('rotation', 0, 360), move('rotation', 0, 360, 1)],
      'rotation',
      [0.5, 1.5],
      [180, 180],
    ],
    ['a bar keeps its corner', { x: 100 }, [move('width', 100, 600)], 'x', [0, 0.5, 1], [100, 100, 100]],
    [
      'a ring begins where it stands',
      { shapeType: 'path', pathData: ring, x: 100, w: 100, h: 100 },
      [move('x', 100, 300)],
      'x',
      [0, 1],
      [100, 300],
    ],
    ['a line goes up', { shapeType: 'line', y: 300, h: -50 }, [move('y', 300, 400)], 'y', [0, 1], [250, 350]],
    [
      'a jump comes',
      {},
      [{ ...move('x', 0, 500, 1.8, 2), easing: 'hold' }, move('y', 0, 100)],
      'x',
      [3, 4],
      [0, 500],
    ],
  ])('%s', async (_, shape, animations, field, times, expected) => {
    const { state } = await calls([['add_shapes', { shapes: [{ ...box, ...shape, animations }] }]])
    expect(await seenAt(state, field, times)).toEqual(expected)
  })

  // The second call adds a y move that is over before the x move starts. At 2 s y must already be
  // at 490, and x must wait at 860 until 3 s, though both are kept in one position.
  test('a move that comes later leaves the earlier one as it is', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, animations: [move('x', 860, 0, 3)] }] }],
      ['animate_shape', (now) => ({ id: layerNamed(now, 'Box').id, animations: [move('y', 0, 490)] })],
    ])
    expect(await seenAt(state, 'y', [0, 1, 2, 4])).toEqual([0, 490, 490, 490])
    expect(await seenAt(state, 'x', [0, 3, 4])).toEqual([860, 860, 0])
  })

  // The box stretches the ring to 200 × 100 first, then the update makes it 200 × 200. Outer
  // square and hole must grow together, or the size told would be that of one part.
  test('a path with a hole is listed and resized as a whole, and a gradient gives way to a colour', async () => {
    const gradient = { type: 'linear', stops: ['red', 'blue'] }
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, shapeType: 'path', pathData: ring, gradient }] }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, w: 200, h: 200, fill: 'grün' })],
    ])
    const [told] = await list(state)
    expect(told).toMatchObject({ w: 200, h: 200, fill: '#00a000' })
    // The gradient stays in the layer with an opacity of 0, so the green fill is seen instead of
    // being covered.
    expect(JSON.stringify(told!.contents)).toMatch(/"kind":"gfill".*?"opacity":0/)
  })

  // An opaque shape that covers the whole canvas would hide the words drawn before it, so it is
  // put at the bottom although it was added later. It has no duration of its own and grows with
  // the graphic: 12 + 6 = 18 s.
  test('a ground that comes later lies below, and lasts as long as the graphic', async () => {
    const ground = { shapeType: 'rect', name: 'Grund', x: 0, y: 0, w: 1920, h: 1080 }
    const { state } = await calls([
      ['add_text', { text: 'Hallo' }],
      ['add_shapes', { shapes: [ground] }],
      ['add_text', { text: 'Später', start: 12, duration: 6 }],
    ])
    expect(compOf(state).layers.map(({ name }) => name)).toEqual(['Später', 'Hallo', 'Grund'])
    expect(layerNamed(state, 'Grund').outPoint).toBe(18 * SECOND)
  })

  // Four scenes of 5 s fill 20 s. The graphic is then cut to 5 s and made 24 s long, and the
  // scenes must come out of this with their old times while the ground reaches to the new end.
  test('scenes follow each other over one ground, also in a graphic that was shorter for a while', async () => {
    const scene = (at: number) => `scene ${at} 5\ntext T${at} Hallo 960 540`
    const { state } = await calls([
      ['draw', { script: ['bg #101020', scene(0), scene(5)].join('\n') }],
      ['draw', { script: [scene(10), scene(15)].join('\n') }],
      ...[5, 24].map((seconds): [string, ToolInput] => [
        'gfx_run_command',
        { id: 'comp.settings', params: { duration: seconds * SECOND } },
      ]),
    ])
    // A layer counts from its inPoint up to, but not including, its outPoint, so neighbouring
    // scenes never show at the same time. The prefix of S, a digit and a space is cut off the
    // names to compare them with what the script called them.
    const seenAt = (seconds: number) =>
      compOf(state)
        .layers.filter(({ inPoint, outPoint }) => inPoint <= seconds * SECOND && outPoint > seconds * SECOND)
        .map(({ name }) => name.replace(/^S\d /, ''))
    expect([2, 7, 12, 17, 22].map(seenAt)).toEqual([
      ...[0, 5, 10, 15].map((at) => [`T${at}`, 'Background']),
      ['Background'],
    ])
  })

  // The counterpart to the ground: these shapes cover the canvas as well, but one is half
  // transparent, one has no fill and one fades out. What lies below can be seen through them, so
  // they go on top in the order they were added.
  test('a veil, a flash and a frame around the picture lie over what was there', async () => {
    const whole = { shapeType: 'rect', x: 0, y: 0, w: 1920, h: 1080 }
    const { state } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_shapes', { shapes: [{ ...whole, name: 'Schleier', fill: 'schwarz', opacity: 50 }] }],
      ['add_shapes', { shapes: [{ ...whole, name: 'Rahmen', fill: 'none', stroke: { width: 30 } }] }],
      ['add_shapes', { shapes: [{ ...whole, name: 'Blitz', animations: [move('opacity', 100, 0)] }] }],
    ])
    expect(compOf(state).layers.map(({ name }) => name)).toEqual(['Blitz', 'Rahmen', 'Schleier', 'Box'])
  })

  // The box hangs on the first camera and that one on the second. As the second goes from 960 to
  // 1060, the box is carried 100 to the right, from 860 to 960.
  test('a second camera carries the first with all that hangs on it', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [box] }],
      ['add_camera', { name: 'Eins' }],
      ['add_camera', { name: 'Zwei', animations: [move('x', 960, 1060)] }],
    ])
    expect(await seenAt(state, 'x', [0, 1])).toEqual([860, 960])
  })

  // The text is there from 4 to 6 s. Counted from its own start, a move at 4 would begin at 8 s,
  // when it is gone, and the text would stay hidden at opacity 0. It has to be seen at 5 s in its
  // place, with its first words and one warning.
  test('a text whose moves and words were given in times of the graphic stays there to be seen', async () => {
    const text = {
      text: 'Hallo',
      start: 4,
      duration: 2,
      animations: [move('opacity', 0, 100, 4), move('x', 0, 960, 4)],
      text_over_time: [{ at: 4, text: 'Welt' }],
    }
    const { state, result } = await calls([['add_text', text]])
    expect(result.warnings).toHaveLength(1)
    const seen = { position: [960, 540], opacity: 100, text: 'Hallo' }
    expect(await list({ ...state, playheadPosition: 5 })).toMatchObject([seen])
  })

  test('any command of the graphic editor can be run', async () => {
    const { state } = await calls([['gfx_run_command', { id: 'layer.new.null', params: { name: 'Punkt' } }]])
    expect(layerNamed(state, 'Punkt').kind).toBe('null')
  })

  // The parent is on its way to 400 at 3 s. Parting from it or deleting it must fix the child
  // where it is seen at that moment; a command that took another time would make the child jump.
  test('commands act at the playhead', async () => {
    const from = new Desk()
      .run('layer.new.null', { layerId: 'parent' })
      .run('prop.toggleAnimated', { layerId: 'parent', path: 'transform/position', t: 0 })
      .run('prop.set', { layerId: 'parent', path: 'transform/position', value: [400, 0], t: 4 * SECOND })
      .run('layer.new.shape', { layerId: 'child', shape: { type: 'rect' } })
      .run('layer.parent.set', { layerId: 'child', parentId: 'parent' })
    const at3s = project([], { graphicDocument: from.doc, playheadPosition: 3 })
    const placeAt3s = (state: EditorState) => {
      const comp = compOf(state)
      return mat3TransformPoint(layerWorldMatrix(comp, 'child', 3 * SECOND), [0, 0])
    }
    const parting = { id: 'layer.parent.set', params: { layerId: 'child', parentId: null } }
    // Both ways of losing the parent begin from the same state, and the name of the call is given
    // to expect so that a failure tells which one moved the child.
    for (const call of [['gfx_run_command', parting] as const, ['delete_shape', { id: 'parent' }] as const]) {
      const { state } = await calls([[...call]], at3s)
      expect(placeAt3s(state), call[0]).toEqual(placeAt3s(at3s))
    }
  })

  // The new y move covers the same second as the x move that exists, so the box would come in
  // diagonally. The old move is kept, and the warning names the values that would still it. Layers
  // and clips must answer alike, hence the two projects.
  test('whoever moves something from above hears that it still comes from the left, too', async () => {
    for (const from of [graphic(), project([track('v', [])])]) {
      const added = await callTool(
        'add_shapes',
        { shapes: [{ ...box, animations: [move('x', 0, 300)] }] },
        from,
      )
      const [id] = added.result.ids as string[]
      const wish = { id, animations: [move('y', -200, 490)] }
      const { result } = await callTool('animate_shape', wish, added.after)
      expect(result.warnings).toEqual([
        'x goes from 0 to 300 meanwhile, as before — if y takes its place, give x from 300 to 300 for these times, too',
      ])
    }
  })

  // Two blur moves on one layer could end up as two effects, whose blurs would add to each other.
  // The second call has to extend the keys of the first.
  test('a layer that becomes sharp and blurred again has one blur', async () => {
    const blur = (from: number, to: number, start: number) => [
      { ...move('blur', from, to, start), duration: 0.5 },
    ]
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, animations: blur(20, 0, 0) }] }],
      ['animate_shape', (now) => ({ id: layerNamed(now, 'Box').id, animations: blur(0, 30, 2) })],
    ])
    const radii = []
    for (const playheadPosition of [0, 1, 3]) {
      const [{ effects }] = (await list({ ...state, playheadPosition })) as [{ effects: object[] }]
      radii.push(effects)
    }
    expect(radii).toMatchObject([20, 0, 30].map((radius) => [{ params: { radius } }]))
    // Three times were read with one effect at each, so the flat list holds three entries.
    expect(radii.flat()).toHaveLength(3)
  })

  // The new values hold for the end of the way, and the way goes along. x shifts by 900 - 300 =
  // 600, so 0 to 300 becomes 600 to 900. The width is scaled by 400 / 200 = 2: at 1 s, half way
  // from 0.5 to 1.5 s, 100 becomes 200. The three playheads stand before, in and after the moves
  // and must not matter.
  test('what moves gets its new place and size with its way, wherever the playhead stands', async () => {
    const shape = { ...box, animations: [move('x', 0, 300), { ...move('width', 0, 200), start: 0.5 }] }
    const { state } = await calls([['add_shapes', { shapes: [shape] }]])
    const update: ToolInput = { id: layerNamed(state, 'Box').id, x: 900, y: 100, w: 400 }
    for (const playheadPosition of [0, 0.7, 6]) {
      const moved = await calls([['update_shape', update]], { ...state, playheadPosition })
      for (const [field, seen] of Object.entries({
        x: [600, 900, 900],
        y: [100, 100, 100],
        w: [0, 200, 400],
      }))
        expect(await seenAt(moved.state, field, [0, 1, 4])).toEqual(seen)
    }
  })

  // The middle stays at 540, so a height of 300 puts the top at 540 - 150 = 390. The width starts
  // at 0 and the left edge stays at 860 all the while; the change of height must disturb neither.
  test('a bar that opens to the side becomes higher around its middle', async () => {
    const { state } = await calls([
      ['add_shapes', { shapes: [{ ...box, animations: [move('width', 0, 200)] }] }],
      ['update_shape', (now) => ({ id: layerNamed(now, 'Box').id, h: 300 })],
    ])
    for (const [field, seen] of Object.entries({ x: [860, 860], y: [390, 390], w: [0, 200], h: [300, 300] }))
      expect(await seenAt(state, field, [0, 4])).toEqual(seen)
  })

  // Each typing step keeps its time and its share of the words. 'Ha' is 2 of 5 letters, and 2 / 5
  // of the 6 new characters is 2.4, which gives 'Ja'. Counted in UTF-16 units there would be 9,
  // and a cut by units could split an emoji in two.
  test('a text that types gets other words at the same pace', async () => {
    const steps = ['', 'Ha', 'Hallo'].map((text, at) => ({ at, text }))
    const { state } = await calls([
      ['add_text', { text: 'Hallo', name: 'Gruß', text_over_time: steps }],
      [
        'gfx_run_command',
        (state) => ({
          id: 'prop.set',
          params: { layerId: layerNamed(state, 'Gruß').id, path: 'text/content', value: 'Ja 😀👍🎉' },
        }),
      ],
    ])
    const { keys } = layerPropertyAt(layerNamed(state, 'Gruß'), 'text/content')!
    expect(keys.map(({ v }) => v)).toEqual(['', 'Ja', 'Ja 😀👍🎉'])
  })
})

describe('in a film', () => {
  // A video track with one clip and a text track with one, without a graphic document. The same
  // tools then work on clips instead of layers.
  const film = () =>
    project([
      track('t1', [clip('a', 0, 4)]),
      { ...track('t', [clip('w', 0, 4, { type: 'text', props: { text: 'Hi' } })]), type: 'text' },
    ])

  // The shape gets a track of its own, and deleting it removes that track again instead of leaving
  // it empty. The list tells shapes apart from the other clips.
  test('a shape is a clip that goes with its track', async () => {
    const { state, result } = await calls([['add_shapes', { shapes: [box] }]], film())
    const [id] = result.ids as string[]
    const told = await callTool('list_graphic', {}, state)
    expect(told.result).toMatchObject({
      shapes: [{ id, x: 860, fill: '#ff0000' }],
      otherClips: [{ id: 'a' }, { id: 'w' }],
    })
    const { after } = await callTool('delete_shape', { id }, state)
    expect(after.tracks.map((entry) => entry.id)).toEqual(['t1', 't'])
  })

  // The photos alone would exceed what the model can read. The shape has to be listed whatever is
  // cut, since it is what the tool is asked for.
  test('of a film with two thousand photos a model reads its shapes, and no more than it can take', async () => {
    const photos = Array.from({ length: 2000 }, (_, i) =>
      clip(`p${i}`, 2 * i, 2, { title: `Urlaub ${i}.jpg` }),
    )
    const { state } = await calls([['add_shapes', { shapes: [box] }]], project([track('t1', photos)]))
    const { result } = await callTool('list_graphic', {}, state)
    expect(result.shapes).toMatchObject([{ name: 'Box' }])
    expect(JSON.stringify(result).length).toBeLessThan(STATE_CHARACTERS)
  })

  // delete_shape is given the id of a video clip. It names the tool that fits and leaves both
  // tracks in place.
  test('deleting a shape never takes other clips or the main track', async () => {
    const { result, after } = await callTool('delete_shape', { id: 'a' }, film())
    expect(result).toMatchObject({ ok: false, error: 'clip a is a video clip, no shape — use delete_clip' })
    expect(after.tracks).toHaveLength(2)
  })

  const circle = { shapeType: 'circle', x: 0, y: 0, w: 100, h: 100, duration: 5 }

  // Neither move gives a start value. The second has to begin at 300, where the first one ended,
  // and must not drift between 1 and 3 s.
  test('a circle that moves goes on from there with the next wish', async () => {
    const to = (x: number, start: number) => ({ property: 'x', to: x, start, duration: 1 })
    const { state } = await calls(
      [
        ['add_shapes', { shapes: [{ ...circle, animations: [to(300, 0)] }] }],
        ['animate_shape', ({ tracks }) => ({ id: tracks[0]!.clips[0]!.id, animations: [to(900, 3)] })],
      ],
      project([]),
    )
    const { keyframes } = state.tracks[0]!.clips[0]!
    // posX is the distance of the middle from the middle of the canvas. Adding 960 and taking off
    // half the width of 100 gives the left edge that the tool was asked for.
    const x = [0, 1, 2.9, 3, 4].map((time) => keyframeValueAt(keyframes, 'posX', time) + 960 - 50)
    expect(x).toEqual([0, 300, 300, 300, 900])
  })

  // A circle takes its size from elsewhere than the width property, and an opacity that goes to
  // 100 from 100 moves nothing. A plain success would mislead the model, so both calls are refused
  // with the way that works.
  test.each<[string, (id: string) => ToolInput, string]>([
    [
      'update_clip_prop',
      (clipId) => ({ clipId, property: 'width', value: 300 }),
      'update_shape changes its size',
    ],
    ['animate_shape', (id) => ({ id, animations: [{ property: 'opacity', to: 100 }] }), 'give from, too'],
  ])('%s that would change nothing of a circle is refused with the way', async (name, input, way) => {
    const drawn = await callTool('add_shapes', { shapes: [circle] }, project([]))
    const { result } = await callTool(name, input(drawn.after.tracks[0]!.clips[0]!.id), drawn.after)
    expect(result).toMatchObject({ ok: false, error: expect.stringContaining(way) })
  })

  // The request mixes good and bad parts: the unknown colour keyframe is told in a warning while
  // the rest is applied. hide_below is in pixels and the clip rectangle in percent, so 1000 of
  // 1080 gives a height of 92.59.
  test('words move, hide, count and change', async () => {
    const request = {
      clipId: 'w',
      keyframes: [
        { property: 'y', from: 357, to: 282, start: 0.2, duration: 0.33, hide_below: 1000 },
        { property: 'opacity', time: 1, value: 50 },
        { property: 'color', to: 3 },
      ],
      count: { from: 0, to: 1000, duration: 1, thousands: true, suffix: '%' },
    }
    const { result, after } = await callTool('animate_text', request, film())
    expect(result).toMatchObject({
      clipRect: { x: 0, y: 0, w: 100, h: 92.59 },
      keyframes: { posY: 2, opacity: 2 },
      count: '0% → 1,000% in 1 s',
      warnings: [expect.stringContaining('keyframes[2]: property "color"')],
    })
    expect(clipOf(after, 'w').sourceTextKeyframes!.at(-1)).toMatchObject({ time: 1, value: '1,000%' })
  })

  // The sign for thousands may be given itself or just be asked for with true. In the second case
  // it has to give way to the decimal comma and become a dot, or 1.000,0 could not be read.
  test.each([
    [{ thousands: '.' }, '1.000 €'],
    [{ thousands: true, decimal: ',', decimals: 1 }, '1.000,0 €'],
  ])('a number counts as German writes it: %j', async (signs, last) => {
    const count = { from: 0, to: 1000, duration: 1, suffix: ' €', ...signs }
    const { after } = await callTool('animate_text', { clipId: 'w', count }, film())
    expect(clipOf(after, 'w').sourceTextKeyframes!.at(-1)).toMatchObject({ value: last })
  })

  // Spaces, underscores and capitals are evened out, and the slot decides the direction:
  // 'fade-out' given as in becomes 'fade-in', and 'pulse' as loop becomes 'loop-pulse'. An unknown
  // name is refused with the list of presets.
  test.each([
    [{ in: 'slide up' }, { in: 'slide-in-up' }],
    [{ in: 'fade-out' }, { in: 'fade-in' }],
    [{ out: { preset: 'Slide_left', seconds: 1 } }, { out: 'slide-out-left' }],
    [{ loop: 'pulse' }, { loop: 'loop-pulse' }],
    [
      { in: 'spin' },
      { ok: false, error: expect.stringContaining('in: unknown preset "spin". Use one of: fade-in') },
    ],
  ])('the preset %j', async (request, expected) => {
    const { result } = await callTool('text_preset', { clipId: 'w', ...request }, film())
    expect(result).toMatchObject(expected)
  })
})

test('a graphic is found by its name or by a part that no other has', () => {
  // The names are stored decomposed, with ü as u and a separate mark, as some file systems give
  // them. A typed 'müller' has one character there, so both sides need the same form before they
  // are compared.
  const all = ['Intro', 'Logo in', 'Outro', 'Bauchbinde Müller'].map((name) => ({
    name: name.normalize('NFD'),
    path: name,
  }))
  expect(matchGraphicProject(all, 'intro').name).toBe('Intro')
  expect(matchGraphicProject(all, 'out').name).toBe('Outro')
  expect(matchGraphicProject(all, 'müller').path).toBe('Bauchbinde Müller')
  // 'in' is a part of Intro, of Logo in and of Bauchbinde, so no single graphic is meant and the
  // available names are told.
  expect(() => matchGraphicProject(all, 'in')).toThrow('Available: Intro, Logo in')
  // Both graphics are called Intro. The third argument is a path in the folder of Ritter, which
  // decides for the one that lies beside it.
  const ofSeries = ['/Piraten/Intro', '/Ritter/Intro'].map((path) => ({ name: 'Intro', path }))
  expect(matchGraphicProject(ofSeries, 'Intro', '/Ritter/Folge 1').path).toBe('/Ritter/Intro')
})

// The film lasts 12 s and the graphic 10 s. Started at 8, it is cut to the 4 s that are left; at
// 11 it still gets 2 s. A given duration is kept without a cut, and so is a start at the film's
// end, where nothing is left to lie over. An opaque ground brings a warning when it covers the
// film.
test.each([
  [{ start: 8 }, 'transparent', 4, ['it ends with the film after 4s; give duration if it shall last 10s']],
  [{ start: 11 }, 'transparent', 2, [expect.stringContaining('it ends with the film')]],
  [{ start: 8, duration: 10 }, 'transparent', 10, undefined],
  [{ start: 12 }, '#000000', 10, undefined],
  [{ start: 0 }, '#000000', 10, [expect.stringContaining('it hides a while it lasts')]],
])(
  "a graphic of the user's that is laid over a film with %j, on a ground of %s, lasts %ss",
  async (place, background, duration, warnings) => {
    const graphicDocument = new Desk().run('comp.settings', { background }).doc
    const row = project([track('v', [clip('a', 0, 12)])])
    // The tool reads projects through the global desktop interface, so the test puts one in place
    // that knows a single graphic and returns its document from the timeline's extensions.
    vi.stubGlobal('desktopApi', {
      projectAPI: {
        listAll: async () => ({ projects: [{ name: 'Intro', path: '/i', projectType: 'graphic' }] }),
      },
      timelineAPI: {
        load: async () => ({ success: true, timeline: { editorExtensions: { graphicDocument } } }),
      },
    })
    const { result, after } = await callTool('insert_graphic', { name: 'Intro', ...place }, row)
    // Taken away before the checks, so that a failing one doesn't leave the global behind for the
    // tests that follow.
    vi.unstubAllGlobals()
    expect(result).toMatchObject({ ok: true, duration })
    expect(result.warnings).toEqual(warnings)
    // The inserted graphic is one clip, so its words can't be changed as those of a text clip. The
    // refusal points to the menu entry for editing the graphic.
    const words = { clipId: result.clipId, property: 'text', value: 'Neu' }
    const refused = await callTool('update_clip_prop', words, after)
    expect(refused.result.error).toContain('› Grafik bearbeiten')
  },
)

test('a new graphic gets a project of its own', async () => {
  const asked: unknown[] = []
  // The callback notes what it was asked for and answers without a projectName, so the tool has to
  // fall back to the name it passed on.
  const tool = createGraphicTool(async (run) => {
    asked.push(run)
    return { ok: true }
  })
  // The open project is not used by the tool, hence the undefined. The spaces around the prompt
  // go, the name of 70 letters is cut to 60, and the unknown format 4:3 becomes 1920 × 1080.
  expect(
    await tool.run(undefined as never, { prompt: ' Logo ', name: 'x'.repeat(70), format: '4:3' }),
  ).toEqual({ projectName: 'x'.repeat(60) })
  expect(asked).toEqual([{ prompt: 'Logo', name: 'x'.repeat(60), resolution: { width: 1920, height: 1080 } }])
})
