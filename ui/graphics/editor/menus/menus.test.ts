/*
 * Tests the menus together with the commands behind them. A Desk holds the document, menusOf
 * builds the entries for a selection on it, and the tests run commands with the parameters that
 * the entries carry. A wrong parameter therefore shows up in the resulting layers as well as in
 * the entry. The last test gives newCompParams values that a composition cannot have and passes
 * the results on to the command.
 */
import { expect, test } from 'vitest'
import {
  buildLayerTree,
  fallbackTextMeasurer,
  findGroup,
  listGraphicCommands,
  mat3TransformPoint,
  shapeHandleTargets,
} from '@/common/graphics'
import { COMP, Desk } from '@/common/graphics/testing'
import { frameToTicks } from '@/common/time'
import { graphicMenuContext } from './context'
import { buildGraphicMenus, type GraphicMenuEntry } from './model'
import { newCompParams } from './newComp'

/**
 * The entries are a snapshot of the desk, so this has to be called again after a command has
 * changed the document.
 */
function menusOf(desk: Desk, selectedLayerIds: string[] = [], recent: string[] = []) {
  const view = { selectedLayerIds, selectedKeyIds: [], time: 0 }
  const context = graphicMenuContext(desk.doc, desk.compId, view, fallbackTextMeasurer, recent)
  const menus = buildGraphicMenus(listGraphicCommands(), context)
  const entries = menus.flatMap(({ groups }) => groups.flatMap((group) => group.entries))
  return {
    menus,
    // The # ends the id, so that an id does not also find longer ones that begin with it.
    of: (id: string) => entries.filter(({ key }) => key.startsWith(`${id}#`)),
    // Builtin entries are no commands of the desk and count as runnable here.
    can: ({ action }: GraphicMenuEntry) =>
      action.kind === 'command' ? desk.can(action.id, action.params) : true,
  }
}

const paramsOf = ({ action }: GraphicMenuEntry) => (action.kind === 'command' ? action.params : {})

test('every entry of a new composition that needs no selection can run', () => {
  const { menus, of, can } = menusOf(new Desk())
  expect(menus.map(({ label }) => label)).toEqual([
    'Datei',
    'Bearbeiten',
    'Komposition',
    'Ebene',
    'Effekt',
    'Animation',
    'Ansicht',
  ])
  for (const id of ['comp.new', 'layer.new.solid', 'layer.new.shape', 'layer.new.text', 'layer.new.null'])
    expect(of(id).map(can), id).not.toContain(false)
  expect(of('layer.new.shape').map(({ detail }) => detail)).toEqual([
    'Rechteck',
    'Ellipse',
    'Stern',
    'Polygon',
  ])
  // With nothing selected, the answer must be a reason in words instead of true.
  expect(of('layer.delete').map(can)).toEqual([expect.any(String)])
})

test('entries are filled in from the selection', () => {
  const desk = new Desk()
  for (const layerId of ['a', 'b', 'c', 'd']) desk.run('layer.new.solid', { layerId })
  desk.run('layer.switch', { layerId: 'b', switch: 'shy', value: true })
  const { of, can } = menusOf(
    desk,
    ['b'],
    ['nothing', 'blur', 'glow', 'tint', 'sharpen', 'noise', 'pixelate'],
  )
  // New layers go on top, so the order is d, c, b, a. Layer b is at index 2, and index 3 is one
  // step further back.
  expect(paramsOf(of('layer.reorder')[1]!)).toMatchObject({ layerId: 'b', toIndex: 3 })
  const shy = of('layer.switch').find(({ detail }) => detail === 'Scheu')!
  // Layer b is already shy: its entry is checked and carries false, so choosing it switches the
  // property off.
  expect([shy.checked, paramsOf(shy)]).toEqual([true, expect.objectContaining({ value: false })])
  expect(of('layer.sequence')[0]!.blocked).toBe('Mindestens zwei Ebenen auswählen')
  // Seven recent ids are given, but no more than five may become entries, and the loop below wants
  // each of those to be runnable.
  expect(of('effect.add').length).toBeLessThanOrEqual(5)
  expect(of('effect.add')[0]!.key).toBe('effect.add#0')
  for (const id of ['mask.add', 'layer.reverse', 'layer.precompose', 'layer.stretch', 'effect.add'])
    expect(of(id).map(can), id).toEqual(of(id).map(() => true))
})

test('arranging, switches and new masks take all chosen layers', () => {
  const desk = new Desk()
  for (const layerId of ['a', 'b', 'c', 'd']) desk.run('layer.new.solid', { layerId })
  // Also one that is not to be seen right now.
  desk.run('layer.switch', { layerId: 'a', switch: 'visible', value: false })
  // Builds the menus anew for each choice, so that the parameters fit what the previous commands
  // left behind. Without a detail it picks the entry that has none.
  const choose = (id: string, detail?: string) => {
    const entry = menusOf(desk, ['a', 'b'])
      .of(id)
      .find((one) => one.detail === detail)!
    desk.run(id, paramsOf(entry))
  }
  choose('layer.reorder', 'Ganz nach vorne')
  choose('mask.add')
  choose('layer.switch', 'Gesperrt')
  // The order was d, c, b, a. The chosen two move to the front and keep their order there,
  // although they were selected as a, b.
  expect(desk.layers.map(({ id }) => id)).toEqual(['b', 'a', 'd', 'c'])
  expect(desk.layers.map(({ switches }) => switches.locked)).toEqual([true, true, false, false])
  expect(desk.layers.map(({ root }) => findGroup(root, 'masks')?.children.length ?? 0)).toEqual([1, 1, 0, 0])
})

test('a new mask of an adjustment layer is the whole picture, wherever the layer was moved', () => {
  const desk = new Desk()
    .run('layer.new.adjustment', { layerId: 'a' })
    .run('prop.set', { layerId: 'a', path: 'transform/position', value: [100, 50] })
  const [entry] = menusOf(desk, ['a']).of('mask.add')
  desk.run('mask.add', paramsOf(entry!))
  const frame = buildLayerTree(desk.doc, desk.compId, 0)
  const [{ world, masks }] = frame.layers as [(typeof frame.layers)[0]]
  // The mask's corners are in the layer's own coordinates, and world takes them to those of the
  // composition. The layer was moved to [100, 50], so the path has to make up for that to reach
  // from [0, 0] to the full size.
  const corners = masks[0]!.path.vertices.map((corner) => mat3TransformPoint(world, corner))
  expect([corners[0], corners[2]]).toEqual([
    [0, 0],
    [COMP.width, COMP.height],
  ])
})

test('a text converts both ways, and all shapes of the chosen layers to paths', () => {
  const desk = new Desk()
    .run('layer.new.text', { layerId: 'text', text: { content: 'Hallo' } })
    .run('layer.new.shape', { layerId: 'shape', shape: { type: 'star' } })
  // Of the two entries, one can run and the other is refused, because the text already is point
  // text.
  expect(
    menusOf(desk, ['text'])
      .of('text.convert')
      .map(menusOf(desk, ['text']).can),
  ).toEqual([true, 'Bereits Punkttext'])
  desk
    .run('shape.addDrawn', { layerId: 'shape', shape: { type: 'rect' } })
    .run('layer.new.shape', { layerId: 'other', shape: { type: 'ellipse' } })
  // The text layer is chosen too and must not keep the shapes of the others from being converted.
  // As a function it gives a fresh entry after the conversion, which the last check needs.
  const convert = () => menusOf(desk, ['text', 'shape', 'other']).of('shape.toPath')[0]!
  desk.run('shape.toPath', paramsOf(convert()))
  const drawn = ['shape', 'other'].map((id) => shapeHandleTargets(desk.layer(id)).primitive?.kind)
  expect(drawn).toEqual(['path', 'path'])
  // Once everything is a path, nothing is left to convert and the command answers with its reason.
  expect(menusOf(desk).can(convert())).toMatch(/^Nur Rechteck/)
})

/**
 * About 59.94 frames a second. Ten seconds are some 599.4 frames, of which 599 whole ones remain;
 * thirty seconds are 1798.2, hence 1798.
 */
const NTSC_60 = { num: 60000, den: 1001 }

test.each([
  [
    { width: 20_000, height: 0 },
    { width: 16_384, height: 1080 },
  ],
  [
    { width: 639.6, duration: Number.NaN, background: '' },
    { width: 640, background: '#000000' },
  ],
  // Ten seconds are no whole frames there.
  [{ fps: NTSC_60 }, { duration: frameToTicks(599, NTSC_60) }],
  [{ fps: NTSC_60, duration: frameToTicks(900, COMP.fps) }, { duration: frameToTicks(1798, NTSC_60) }],
])('a new composition takes only what it can have: %#', (given, made) => {
  // Only the fields named in the row are compared. A width of 20,000 is cut to 16,384, a height of
  // 0 gives way to 1080, and 639.6 is rounded to 640.
  expect(newCompParams(given)).toMatchObject(made)
  new Desk().run('comp.new', newCompParams(given))
})
