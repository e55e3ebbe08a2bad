/*
 * Runs layer, shape and text commands on a Desk and compares what the layer holds afterwards.
 * Shape contents are checked as short outlines of their kinds, refusals by their exact German
 * text. The frame tests write a size and read it back, and the text tests convert between point
 * and box while watching the line breaks and the position of the last letter. Ids are passed in
 * where a later step has to address what was just made.
 */
import { describe, expect, test } from 'vitest'
import { fallbackTextMeasurer, layoutTextCached } from '../layout'
import { childGroups, findProperty } from '../model'
import { shapeContentsOutline } from '../shapes'
import { Desk, SECOND } from '../testing'
import { textAnimatorGroups, textStyleAt } from '../text'
import { shapeBoxSizeAt, shapeBoxValueFor, shapeHandleTargets } from '.'

/**
 * The group that a new shape layer "A" starts with. Its items end in s for the outline, k for the
 * stroke and f for the fill.
 */
const G = 'contents/sh_A_g'
const item = (id: string) => `${G}/items/sh_A_${id}`

/** One shape "A". */
const drawn = (type: string, more: object = {}) =>
  new Desk().run('layer.new.shape', { layerId: 'A', shape: { type }, ...more })

/** Kinds of all items, those of a group in brackets. */
const outline = (work: Desk) => {
  type Items = ReturnType<typeof shapeContentsOutline>['items']
  // An item counts as a group as soon as it has a list of items, so an empty group would give
  // "[]".
  const words = (items: Items): string =>
    items.map(({ kind, items: inside }) => (inside ? `[${words(inside)}]` : kind)).join(' ')
  return words(shapeContentsOutline(work.layer('A')).items)
}

describe('contents of a shape layer', () => {
  // Each row starts from a fresh '[rect stroke fill]'. Without a parentPath, a gradient still
  // lands inside the group, while an ellipse goes beside it. Trimming splits the group in two, so
  // that only the stroke is trimmed and the fill keeps a whole outline.
  test.each<[id: string, params: object, after: string]>([
    ['shape.item.add', { layerIds: ['A'], kind: 'zigzag', parentPath: G }, '[rect zigzag stroke fill]'],
    ['shape.item.add', { layerIds: ['A'], kind: 'gfill', parentPath: G }, '[rect stroke gfill fill]'],
    ['shape.item.add', { layerIds: ['A'], kind: 'gfill' }, '[rect stroke gfill fill]'],
    ['shape.item.add', { layerIds: ['A'], kind: 'gstroke', parentPath: G }, '[rect gstroke stroke fill]'],
    ['shape.item.add', { layerIds: ['A'], kind: 'ellipse' }, '[rect stroke fill] ellipse'],
    ['shape.item.remove', { itemPaths: [item('k')] }, '[rect fill]'],
    ['shape.item.reorder', { itemPath: item('f'), toIndex: 0 }, '[fill rect stroke]'],
    ['shape.item.duplicate', { itemPaths: [item('s')] }, '[rect rect stroke fill]'],
    ['shape.group', { itemPaths: [item('s'), item('f')] }, '[[rect fill] stroke]'],
    ['shape.ungroup', { itemPaths: [G] }, 'rect stroke fill'],
    ['shape.toPath', { itemPath: item('s') }, '[path stroke fill]'],
    ['shape.trim.add', { itemId: 'T', parentPath: G }, '[rect trim stroke] [rect fill]'],
    ['shape.addDrawn', { shape: { type: 'ellipse' } }, '[ellipse stroke fill] [rect stroke fill]'],
  ])('%s %j', (id, params, after) => {
    expect(outline(drawn('rect').run(id, { layerId: 'A', ...params }))).toBe(after)
  })

  // The check returns the reason itself, so rewording a message means changing it here, too. The
  // second row mixes an item with the very group that holds it, the third offers a fill as a
  // parent.
  test.each<[id: string, params: object, reason: string]>([
    [
      'shape.toPath',
      { itemPath: item('f') },
      'Nur Rechteck, Ellipse, Stern und Polygon lassen sich konvertieren',
    ],
    ['shape.group', { itemPaths: [item('s'), G] }, 'Die Inhalte müssen in derselben Gruppe liegen'],
    ['shape.item.add', { layerIds: ['A'], kind: 'fill', parentPath: item('f') }, 'Gruppe nicht gefunden'],
    ['shape.item.remove', { itemPaths: [`${G}/items/x`] }, 'Inhalt nicht gefunden'],
  ])('%s %j is refused', (id, params, reason) => {
    expect(drawn('rect').can(id, { layerId: 'A', ...params })).toBe(reason)
  })

  // The shape is 600 wide and centred on zero, hence -300 to 300. Its height of 80 plays no part,
  // as the gradient runs level.
  test.each(['gfill', 'gstroke'])('a new %s reaches from side to side of the shape', (kind) => {
    const work = drawn('rect', { size: [600, 80] })
    work.run('shape.item.add', { layerIds: ['A'], kind, itemId: 'new' })
    const value = (name: string) => findProperty(work.layer('A'), `${G}/items/new/${name}`)!.value
    expect([value('start'), value('end')]).toEqual([
      [-300, 0],
      [300, 0],
    ])
  })

  // Dissolving the group would lose its rotation of 15, so the command has to refuse.
  test('a turned group stays a group', () => {
    const work = drawn('rect').run('prop.set', { layerId: 'A', path: `${G}/transform/rotation`, value: 15 })
    expect(work.can('shape.ungroup', { layerId: 'A', itemPaths: [G] })).toMatch('transformierte')
  })

  test('a trimmed outline leaves a fill that changes with it', () => {
    const work = drawn('rect').run('shape.trim.add', { layerId: 'A', itemId: 'T', parentPath: G })
    // Set on the original only, and after the trim was added, so the copy can match only if it
    // follows the original.
    work.run('prop.set', { layerId: 'A', path: `${item('s')}/size`, value: [10, 20] })
    // The second group is the one with the fill, and its first item is the copied outline.
    const copy = shapeContentsOutline(work.layer('A')).items[1]!.items![0]!
    expect(findProperty(work.layer('A'), `${copy.path}/size`)!.value).toEqual([10, 20])
  })
})

// Each row gives the kind of shape, the mode its frame must report, the size asked for and the
// size read back.
test.each([
  ['rect', 'size', [30, 60], [30, 60]],
  ['star', 'scale', [30, 60], [30, 60]],
  ['path', 'path', [30, 60], [30, 60]],
])('the frame of a %s edits its %s', (type, mode, wanted, size) => {
  // Spans 100 by 100 around zero, like the size passed for the other shapes, so all three start
  // alike.
  const triangle = {
    vertices: [
      [0, -50],
      [50, 50],
      [-50, 50],
    ],
    closed: true,
  }
  const work = drawn(type, { shape: { type, ...(type === 'path' && triangle) }, size: [100, 100] })
  const { box } = shapeHandleTargets(work.layer('A'))
  expect(box!.mode).toBe(mode)
  // What gets stored depends on the mode and need not be a size: for a star it is a scale. That is
  // why the result is measured again instead of being compared with this value.
  const value = shapeBoxValueFor(work.layer('A'), box, wanted[0]!, wanted[1]!, 0)
  work.run('prop.set', { layerId: 'A', path: box!.paths[0], value })
  expect(shapeBoxSizeAt(work.layer('A'), box, 0)).toEqual(size)
})

describe('text with and without a frame', () => {
  const text = (source: object) =>
    new Desk().run('layer.new.text', { layerId: 'T', text: { size: 100, ...source } })
  const style = (work: Desk) => textStyleAt(work.layer('T'), 0)
  /** Where the last letter is in the composition: a stretched line begins elsewhere. */
  const place = (work: Desk) => {
    // Measured against the anchor, because a conversion may move both the letters and the anchor.
    // Rounding hides tiny differences from the arithmetic.
    const { glyphs } = layoutTextCached(style(work), fallbackTextMeasurer)
    const [x, y] = work.property('T', 'transform/anchor').value as readonly number[]
    return [glyphs.at(-1)!.x - x!, glyphs.at(-1)!.y - y!].map(Math.round)
  }

  test.each([
    ['center', 'center'],
    ['justifyCenter', 'center'],
    ['justifyRight', 'right'],
  ])('set as "%s" breaks as it did, and stays where it is', (given, align) => {
    // At 310 wide, "ab cd" fits on a line and "ef" wraps. Without a frame nothing wraps by itself,
    // so the break has to be written into the content.
    const work = text({ content: 'ab cd ef', align: given, box: { w: 310, h: 400 } })
    const before = place(work)
    work.run('text.convert', { layerIds: ['T'], to: 'point' })
    expect(style(work)).toMatchObject({ content: 'ab cd\nef', align })
    expect(style(work).box).toBeUndefined()
    expect(place(work)).toEqual(before)
    // On the way back the written break must still give two lines, with no further wrapping.
    work.run('text.convert', { layerIds: ['T'], to: 'box' })
    expect(layoutTextCached(style(work), fallbackTextMeasurer).lines).toHaveLength(2)
    expect(place(work)).toEqual(before)
    expect(work.can('text.convert', { layerIds: ['T'], to: 'box' })).toBe('Bereits Absatztext')
  })

  // The conversion happens at 3, after both keys, yet it has to rewrite the content of each key
  // and not just the one in force.
  test('each text of a frame keeps its lines without one', () => {
    const work = text({ content: 'ab cd ef', box: { w: 310, h: 400 } })
    work.at(0).run('keys.add', { layerId: 'T', path: 'text/content' })
    work.at(2).run('prop.set', { layerId: 'T', path: 'text/content', value: 'gh ij kl' })
    work.at(3).run('text.convert', { layerIds: ['T'], to: 'point' })
    const keys = work.property('T', 'text/content').keys.map(({ v }) => v)
    expect(keys).toEqual(['ab cd\nef', 'gh ij\nkl'])
  })

  // Both rows start small and grow later, by more letters or by larger ones. The frame is made at
  // 0, so it has to allow for what comes at 2.
  test.each([
    ['content', '3', 'Los geht es!'],
    ['size', 60, 140],
  ])('the frame also holds what its %s becomes', (field, now, later) => {
    const work = text({ content: 'Sommerfest' })
    const set = (value: unknown) => work.run('prop.set', { layerId: 'T', path: `text/${field}`, value })
    work.at(0).run('keys.add', { layerId: 'T', path: `text/${field}` })
    set(now)
    work.at(2)
    set(later)
    // Counts the letters laid out at the later time, when the text needs the most room.
    const seen = () =>
      layoutTextCached(textStyleAt(work.layer('T'), 2 * SECOND), fallbackTextMeasurer).glyphs.length
    const [letters, before] = [seen(), place(work)]
    work.at(0).run('text.convert', { layerIds: ['T'], to: 'box' })
    expect([seen(), place(work)]).toEqual([letters, before])
  })
})

test('animators of a text are named, ordered and filled', () => {
  const work = new Desk().run('layer.new.text', { layerId: 'T' })
  for (const animatorId of ['a', 'b'])
    work.run('text.animator.add', { layerIds: ['T'], properties: ['opacity'], animatorId })
  // Opacity is there already and must not be added twice. The index 99 lies past the end and means
  // last place.
  work
    .run('text.animator.addProperty', { layerId: 'T', animatorId: 'a', properties: ['opacity', 'position'] })
    .run('text.selector.add', { layerId: 'T', animatorId: 'a', kind: 'wiggly', selectorId: 'w' })
    .run('text.animator.reorder', { layerId: 'T', animatorId: 'a', toIndex: 99 })
  const [first, second] = textAnimatorGroups(work.layer('T'))
  expect([first!.matchName, second!.matchName, second!.name]).toEqual(['b', 'a', 'Animator 1'])
  // Two properties, opacity and position, and two selectors: the one each animator comes with and
  // the added "w".
  expect(childGroups(second!).map(({ children }) => children.length)).toEqual([2, 2])
  const set = { layerId: 'T', path: 'text/animators/a/selectors/w/kind', value: 'range' }
  expect(work.can('prop.set', set)).toBe('Die Art der Auswahl kann nicht geändert werden')
})
