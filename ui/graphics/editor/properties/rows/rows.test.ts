/*
 * Runs editing commands on a `Desk`, builds the property rows of the layer that results, and
 * checks their names, paths, depths and field specs. The rows describe the layer as it was when
 * they were built, so a test that runs a further command builds them again to see its effect. The
 * expected names are the German labels of the interface, while commands and lookups go by path.
 * Some tests also follow the rows into what is made from them, the menu entries and the matching
 * places on other layers.
 */
import { expect, test } from 'vitest'
import { Desk, SECOND } from '@/common/graphics/testing'
import { alikePlaces, buildLayerPropertyRows, type GroupRow, type PropertyRow, type PropertyTreeRow } from '.'
import { shapeItemMenuItems, textAnimatorMenuItems } from './actions'

/**
 * Every call starts a desk of its own, so the tests can all use the id 'a'. `params` is spread
 * last and would win over that id.
 */
const add = (kind: string, params: object = {}) =>
  new Desk().run(`layer.new.${kind}`, { layerId: 'a', ...params })
const rowsOf = (desk: Desk) => buildLayerPropertyRows(desk.layer('a'))
/**
 * Throws with the path, so a missing row fails by name and not as an undefined further on. The
 * cast isn't checked: a group's path comes back as a `PropertyRow` too, so read only the shared
 * fields such as `depth` from one.
 */
const at = (rows: readonly PropertyTreeRow[], path: string) => {
  const row = rows.find((entry) => entry.path === path)
  if (!row) throw new Error(`no row ${path}`)
  return row as PropertyRow
}
/**
 * Two spaces for each level of depth, so one list of strings checks names, order and nesting
 * together.
 */
const shown = (rows: readonly PropertyTreeRow[]) =>
  rows.map(({ depth, name }) => `${'  '.repeat(depth)}${name}`)

test('a shape layer shows its transform and its contents by their names, and no empty groups', () => {
  const rows = rowsOf(add('shape', { shape: { type: 'rect' } }))
  // Only the first twelve rows are fixed here; what follows the rectangle's position is left open.
  expect(shown(rows).slice(0, 12)).toEqual([
    'Transformation',
    '  Ankerpunkt',
    '  Position',
    '  Skalierung',
    '  Drehung',
    '  Deckkraft',
    'Inhalt',
    '  Gruppe',
    '    Inhalt',
    '      Rechteck',
    '        Größe',
    '        Position',
  ])
  expect(rows.some(({ name }) => name === 'Masken' || name === 'Effekte')).toBe(false)
})

test('a polygon offers what only stars have once it is one', () => {
  const desk = new Desk().run('layer.new.shape', { layerId: 'a', shape: { type: 'polygon' } })
  // Builds the rows anew at each call, since the same count is taken before and after the type
  // changes.
  const inner = () => rowsOf(desk).filter(({ name }) => name.startsWith('Innere')).length
  expect(inner()).toBe(0)
  // The path comes from the row's label, so the test needn't know which id the polygon was given.
  const { path } = rowsOf(desk).find(({ name }) => name === 'Typ')!
  desk.run('prop.set', { layerId: 'a', path, value: 'star' })
  // The two are `inner` and `innerRoundness`, which `itemRows` leaves out while the type is an
  // unanimated 'polygon'.
  expect(inner()).toBe(2)
})

test('names that mean something else in an item are edited as that item needs', () => {
  const desk = add('shape', { shape: { type: 'rect' } })
    .run('shape.item.add', { layerIds: ['a'], kind: 'trim', itemId: 'cut' })
    .run('shape.item.add', { layerIds: ['a'], kind: 'repeater', itemId: 'copies' })
  const rows = rowsOf(desk)
  // `offset` is an angle in a trim but a plain count in a repeater, so the kind of the item has to
  // reach the field spec along with the match name.
  expect(at(rows, 'contents/cut/offset').field).toMatchObject({ unit: '°', step: 0.1 })
  expect(at(rows, 'contents/copies/offset').field).toMatchObject({ unit: '', step: 0.1 })
  expect(at(rows, 'contents/copies/transform/position').field).toMatchObject({ unit: 'px', step: 1 })
  expect(at(rows, 'contents/cut/mode').options?.map(({ label }) => label)).toEqual([
    'Gleichzeitig',
    'Einzeln',
  ])
  // Property rows and plain headings have no `shape.item` and fall out through the empty array.
  // Items inside a group have `items` in their path, so the filter leaves the top level:
  // 'contents/cut' stays, the rectangle within its group goes.
  const items = rows
    .flatMap((row) => (row as GroupRow).shape?.item ?? [])
    .filter(({ path }) => !path.includes('items'))
  const disabled = (index: number) =>
    shapeItemMenuItems('c', 'a', items[index]!)
      .filter((item) => item.disabled)
      .map(({ label }) => label)
  // The first item can't move up but can be ungrouped, so it is the group. The last can't move
  // down and has nothing to ungroup.
  expect(disabled(0)).toEqual(['Nach oben', 'In Bézierpfad konvertieren'])
  expect(disabled(items.length - 1)).toEqual([
    'Gruppierung aufheben',
    'Nach unten',
    'In Bézierpfad konvertieren',
  ])
})

test('a text shows all of its fields, also those that only its source has, and numbers its selectors', () => {
  const desk = add('text')
    .run('text.animator.add', { layerIds: ['a'], properties: ['position'], animatorId: 'move' })
    .run('text.selector.add', { layerId: 'a', animatorId: 'move', kind: 'range', selectorId: 'second' })
    .run('text.selector.add', { layerId: 'a', animatorId: 'move', kind: 'wiggly' })
  const rows = rowsOf(desk)
  // The pattern allows one segment after `text/`, which keeps the text's own fields and drops
  // everything below its animators.
  expect(
    rows
      .filter(({ path }) => /^text\/\w+$/.test(path))
      .map(({ name }) => name)
      .slice(0, 4),
  ).toEqual(['Quelltext', 'Schrift', 'Schriftschnitt', 'Kursiv'])
  // Only one range selector was added by command, yet two are expected: the animator brings one
  // along, and 'second' is number 2. The wiggly one starts again at 1 because each kind is counted
  // by itself.
  expect(rows.filter((row) => (row as GroupRow).menu?.kind === 'selector').map(({ name }) => name)).toEqual([
    'Bereichsauswahl 1',
    'Bereichsauswahl 2',
    'Zufallsauswahl 1',
  ])
  const start = 'text/animators/move/selectors/second/start'
  expect(at(rows, start).field?.unit).toBe('%')
  // 'start' occurs once in the path, at its end, so the replacement gives the path of the `units`
  // beside it.
  desk.run('prop.set', { layerId: 'a', path: start.replace('start', 'units'), value: 'index' })
  // `toEqual` and not `toMatchObject`: no limit of the percent field may be left over once the
  // unit is an index.
  expect(at(rowsOf(desk), start).field).toEqual({ unit: '', step: 1 })
  // A property that the animator already has can't be added again, so its entry is disabled.
  const taken = textAnimatorMenuItems('c', desk.layer('a'), 'move').filter(({ disabled }) => disabled)
  expect(taken.map(({ key }) => key)).toEqual(['position'])

  // A copy without any groups forces the way through the text's source, from which `content` must
  // still get a row.
  const bare = { ...desk.layer('a'), root: { ...desk.layer('a').root, children: [] } }
  expect(at(buildLayerPropertyRows(bare), 'text/content').prop.value).toBe('Text')
})

test('an animated distance of lines shows the number it has at that time', () => {
  const desk = add('text').at(0)
  const leading = () => at(rowsOf(desk), 'text/leading')
  expect(leading().field?.zeroLabel).toBe('Auto')
  desk.run('prop.toggleAnimated', { layerId: 'a', path: 'text/leading' })
  desk.run('prop.set', { layerId: 'a', path: 'text/leading', value: 100, t: SECOND })
  // The exact comparison also proves that `zeroLabel` is gone once the property has keys.
  expect(leading().field).toEqual({ unit: 'px', step: 0.1, min: 0.1 })
  expect(leading().shownAt!(SECOND)).toBe(100)
})

test('effects that cannot be drawn say why and offer nothing; styles show while they are on', () => {
  const desk = add('solid')
    .run('effect.add', { layerIds: ['a'], effectId: 'gaussianBlur', instanceId: 'blur' })
    .run('style.enable', { layerIds: ['a'], style: 'dropShadow', enabled: true })
  const rows = rowsOf(desk)
  expect(at(rows, 'effects/blur').depth).toBe(1)
  expect(rows.filter(({ path }) => path.startsWith('effects/blur/')).length).toBeGreaterThan(0)
  expect(at(rows, 'styles/dropShadow/color').paramKind).toBe('color')

  const layer = desk.layer('a')
  // The quotes are part of the search, so only whole strings equal to the effect's id are swapped.
  // The instance stays, with an effect that nobody knows, and must give one heading without
  // parameters.
  const unknown = JSON.parse(JSON.stringify(layer).replaceAll('"gaussianBlur"', '"gone"'))
  const other = buildLayerPropertyRows(unknown).filter(({ path }) => path.startsWith('effects/'))
  expect(other.map(({ name }) => name)).toEqual(['gone (Unbekannter Effekt)'])

  desk.run('style.enable', { layerIds: ['a'], style: 'dropShadow', enabled: false })
  expect(rowsOf(desk).some(({ name }) => name === 'Ebenenstile')).toBe(false)
})

test('a time remap stands right after the transform', () => {
  const desk = add('solid').run('layer.precompose', { layerIds: ['a'] })
  // The command wasn't given an id for the new layer, so it is read back from the desk.
  const { id } = desk.layers[0]!
  desk.run('layer.timeRemap.enable', { layerIds: [id] })
  const rows = buildLayerPropertyRows(desk.layer(id))
  // Without such a row the index would be -1 and the next line would fail on an undefined row, so
  // a missing time remap can't pass.
  const place = rows.findIndex(({ path }) => path === 'timeRemap')
  expect(rows[place - 1]!.path).toBe('transform/opacity')
  expect(at(rows, 'timeRemap')).toMatchObject({ depth: 0, field: { unit: 's', step: 0.01 } })
})

test.each(['rect', 'ellipse', 'star', 'polygon'])(
  'no field of a %s takes less than its value may be',
  (type) => {
    const desk = add('shape', { shape: { type } })
    // Group rows have no `prop`, hence the optional access despite the cast.
    const numbers = rowsOf(desk).filter((row) => typeof (row as PropertyRow).prop?.value === 'number')
    for (const { path } of numbers) {
      // `can` gives true or something else, and anything else counts as a refusal. A field without
      // a `min` then fails as well, because undefined isn't at least 0. The path is passed as the
      // message to tell which field it was.
      const isRefused = desk.can('prop.set', { layerId: 'a', path, value: -1 }) !== true
      if (isRefused) expect(at(rowsOf(desk), path).field?.min, path).toBeGreaterThanOrEqual(0)
    }
  },
)

test('what a rectangle has in common with an ellipse beside it is found there, and a text has its size', () => {
  // 'b' gets another effect first, so the blur that both share is second there and first on 'a'. A
  // match by position alone would miss it.
  const desk = add('shape', { shape: { type: 'rect' } })
    .run('layer.new.shape', { layerId: 'b', shape: { type: 'ellipse' } })
    .run('effect.add', { layerIds: ['b'], effectId: 'brightness' })
    .run('effect.add', { layerIds: ['a', 'b'], effectId: 'gaussianBlur' })
  const [rectangle, ellipse] = [desk.layer('a'), desk.layer('b')]
  const values = rowsOf(desk).filter(({ kind }) => kind === 'prop')
  const there = buildLayerPropertyRows(ellipse)
  const alike = values.map(({ path, name }) => {
    // Without a counterpart the list is empty and `found` is undefined, which the two checks below
    // use to part the rows.
    const [found] = alikePlaces(rectangle, path, [ellipse])
    return [name, found && at(there, found.path).name]
  })
  const shared = alike.filter(([, found]) => found)
  // Compares the names pair by pair: a counterpart has to carry the same label as the row it was
  // found for.
  expect(shared.map(([, found]) => found)).toEqual(shared.map(([name]) => name))
  // The complete list of what has no counterpart, so a lost match elsewhere fails here too.
  expect(alike.flatMap(([name, found]) => (found ? [] : name))).toEqual(['Größe', 'Position', 'Rundheit'])

  const text = add('text').layer('a')
  const bare = { ...text, root: { ...text.root, children: [] } }
  // Both count: the text itself, and the copy whose root holds no size of its own.
  expect(alikePlaces(text, 'text/size', [text, bare])).toHaveLength(2)
})
