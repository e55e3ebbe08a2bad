/*
 * Checks how the layers of a graphic become clips of a timeline, mostly by building a document
 * with editor commands on a `Desk` and passing it to `graphicAsClips`. Several tests then turn the
 * clips back into a document and compare where the corners of its first layer lie, which shows
 * errors of place, scale or turn whatever way they are stored. Others look at the types of the
 * clips and at the exact list of lost features, whose order follows the layers from the top.
 */
import { expect, test } from 'vitest'
import { propsAt } from '@/common/keyframes'
import type { TimelineClip } from '@/common/project'
import type { GraphicClip } from '../clip/clip'
import { evaluateShapeContents, layerWorldMatrix, mat3TransformPoint } from '../evaluate'
import { buildLayerTree } from '../frame'
import { documentToLottie } from '../lottie'
import { findComp, findProperty, type GraphicDocument, leavesOf, propertyPathOf } from '../model'
import { contentsOf, withMigratedContents } from '../shapes'
import { Desk, SECOND } from '../testing'
import { graphicDocumentFromTracks } from '../timeline'
import { graphicAsClips } from '.'

/** Where the corners of a document's first layer lie in the picture. */
function cornersAt(doc: GraphicDocument, seconds: number) {
  // Only the first layer and its first drawing are measured, so a test has to keep the layer it
  // means on top.
  const comp = findComp(doc, doc.settings.activeCompId)!
  const layer = withMigratedContents(comp.layers[0]!)
  const t = seconds * SECOND
  const world = layerWorldMatrix(comp, layer.id, t)
  const [draw] = evaluateShapeContents(contentsOf(layer)!, t)
  // The drawing's own matrix comes first and the layer's world matrix second. Rounding to whole
  // pixels lets small errors of the way there and back pass.
  return draw!.paths.flatMap(({ vertices }) =>
    vertices.map((point) =>
      mat3TransformPoint(world, mat3TransformPoint(draw!.matrix, point)).map(Math.round),
    ),
  )
}

test.each(['alone', 'on a layer that turns'])(
  'a shape moving %s goes to a timeline and back as it is',
  (way) => {
    const work = new Desk().run('layer.new.shape', {
      layerId: 'A',
      shape: { type: 'star' },
      size: [300, 300],
    })
    // Keys at 1 s and 3 s leave a stretch before the first and one after the last, where the value
    // has to stand still.
    for (const [seconds, position, rotation] of [
      [1, [200, 300], 0],
      [3, [900, 700], 90],
    ] as const) {
      // `keys.add` and `prop.set` get no time of their own here, so they work at the moment set by
      // `at`.
      work.at(seconds)
      for (const [path, value] of Object.entries({ position, rotation })) {
        const address = { layerId: 'A', path: `transform/${path}` }
        work.run('keys.add', address).run('prop.set', { ...address, value })
      }
    }
    // The null's first key is added without a time and has to lie at the start, so the desk goes
    // back to 0.
    work.at(0)
    work.run('prop.set', { layerId: 'A', path: 'transform/anchor', value: [40, -20] })
    if (way !== 'alone') {
      // The null goes below the shape, since `cornersAt` reads the first layer.
      work.run('layer.new.null', { layerId: 'N' }).run('layer.reorder', { layerId: 'N', toIndex: 1 })
      work.run('layer.parent.set', { layerId: 'A', parentId: 'N' })
      const turn = { layerId: 'N', path: 'transform/rotation' }
      // 400 degrees are more than a whole turn. An angle taken from the matrix alone would end at
      // 40, and the shape would turn far too slowly in between.
      work.run('keys.add', turn).run('prop.set', { ...turn, value: 400, t: 4 * SECOND })
    }
    const { clips, canvas, lostFeatures } = graphicAsClips(work.doc)!
    expect(lostFeatures).toEqual([])
    const track = { id: 't', name: 'V', type: 'video' as const, clips }
    const { doc } = graphicDocumentFromTracks([track], canvas, 30)
    // The moments lie before the first key, on it, twice between the keys and after the last one.
    for (const seconds of [0.5, 1, 1.7, 2.5, 4])
      expect(cornersAt(doc, seconds)).toEqual(cornersAt(work.doc, seconds))
  },
)

// The solid is smaller than the picture and its anchor lies aside, so it becomes a shape clip with
// a drawn path. A real shape with the same size, anchor and turn goes the same way and serves as
// the measure.
test('an area with an anchor of its own lies where it was', () => {
  const [area, shape] = ['solid', 'shape'].map((kind) => {
    const work = new Desk().run(`layer.new.${kind}`, {
      layerId: 'A',
      shape: { type: 'rect' },
      size: [100, 80],
    })
    for (const [path, value] of [
      ['anchor', [40, -20]],
      ['rotation', 90],
    ])
      work.run('prop.set', { layerId: 'A', path: `transform/${path}`, value })
    const { clips, canvas } = graphicAsClips(work.doc)!
    return graphicDocumentFromTracks([{ id: 't', name: 'V', type: 'video', clips }], canvas, 30).doc
  })
  expect(cornersAt(area!, 1)).toEqual(cornersAt(shape!, 1))
})

// The solid is as large as the picture and becomes a solid clip, which is placed by its middle.
// Its anchor is about 316 pixels from there, so during the half turn the middle runs along a half
// circle. Position keys at 0 s and 4 s alone would cut straight across it.
test.each([
  ['turns', 'rotation', 180],
  ['grows', 'scale', [200, 200]],
  ['moves', 'anchor', [0, 0]],
])('an area whose anchor lies aside goes the same way as a clip while it %s', (_, name, value) => {
  const work = new Desk().run('layer.new.solid', { layerId: 'A' })
  work.run('prop.set', { layerId: 'A', path: 'transform/anchor', value: [300, 100] })
  const address = { layerId: 'A', path: `transform/${name}` }
  work
    .at(0)
    .run('keys.add', address)
    .at(4)
    .run('keys.add', address)
    .run('prop.set', { ...address, value })
  const { clips, lostFeatures } = graphicAsClips(work.doc)!
  expect(lostFeatures).toEqual([])
  // The last moment lies after the second key at 4 s, where the clip has to rest at its final
  // place.
  for (const seconds of [0, 1, 3, 5]) {
    // The point [0, 0] of a layer like this is its middle, not its anchor.
    const [x, y] = mat3TransformPoint(
      layerWorldMatrix(findComp(work.doc, work.compId)!, 'A', seconds * SECOND),
      [0, 0],
    )
    const { posX, posY } = propsAt(clips[0]!, seconds)!
    // Clips count their position from the middle of the picture, here 960 and 540. A distance
    // below one pixel is allowed, as a bent way is sampled frame by frame.
    expect(Math.hypot(960 + posX! - x, 540 + posY! - y)).toBeLessThan(1)
  }
})

// The parent stretches by 200 and 50 percent after the child has turned by 30 degrees, so the
// child's corners are no longer right angles.
test('a layer that its parent slants is named', () => {
  const work = new Desk().run('layer.new.null', { layerId: 'N' }).run('layer.new.text', { layerId: 'T' })
  work.run('layer.parent.set', { layerId: 'T', parentId: 'N' })
  work.run('prop.set', { layerId: 'N', path: 'transform/scale', value: [200, 50] })
  work.run('prop.set', { layerId: 'T', path: 'transform/rotation', value: 30 })
  // The text is scaled unevenly as well, which is reported under another name, so the list is not
  // compared as a whole.
  expect(graphicAsClips(work.doc)!.lostFeatures).toContain('Drehung bei ungleicher Skalierung')
})

// Here scale and turn belong to the same layer, and the stretch comes before the turn. The corners
// stay right angles, and nothing is lost.
test('a shape that is stretched and turned keeps its form', () => {
  const work = new Desk().run('layer.new.shape', { layerId: 'A', shape: { type: 'rect' }, size: [100, 80] })
  work.run('prop.set', { layerId: 'A', path: 'transform/scale', value: [250, 100] })
  work.run('prop.set', { layerId: 'A', path: 'transform/rotation', value: 45 })
  const { clips, canvas, lostFeatures } = graphicAsClips(work.doc)!
  expect(lostFeatures).toEqual([])
  const { doc, warnings } = graphicDocumentFromTracks(
    [{ id: 't', name: 'V', type: 'video', clips }],
    canvas,
    30,
  )
  expect(warnings).toEqual([])
  expect(cornersAt(doc, 0)).toEqual(cornersAt(work.doc, 0))
})

// The animator has a keyed property besides its position, yet the user reads one name for all of
// it.
test('letters that come one by one are told once', () => {
  const work = new Desk().run('layer.new.text', { layerId: 'T', text: { content: 'Titel' } })
  work.run('text.animator.add', { layerIds: ['T'], properties: ['position'] })
  // The identifier of this property is made when the animator is added, so its path is looked up
  // in the tree.
  const start = leavesOf(work.layer('T').root).find(({ matchName }) => matchName === 'start')!
  work.at(0).run('keys.add', { layerId: 'T', path: propertyPathOf(work.layer('T'), start.uid) })
  expect(graphicAsClips(work.doc)!.lostFeatures).toEqual(['Textanimatoren'])
})

// A solid clip holds a single colour, so changing contents send the layer down the way of
// `asGraphicClip`.
test('an area whose colour changes stays a graphic', () => {
  const work = new Desk().run('layer.new.solid', { layerId: 'S', color: '#000000' })
  const colour = { layerId: 'S', path: 'contents/color' }
  work
    .at(0)
    .run('keys.add', colour)
    .run('prop.set', { ...colour, value: '#ffffff', t: SECOND })
  expect(graphicAsClips(work.doc)!.clips.map(({ type }) => type)).toEqual(['graphic'])
  expect(documentToLottie(work.doc, 'Farbe').warnings).toHaveLength(1)
})

// Text aligned left starts at the layer's position, so the middle of its letters, where a clip is
// placed, lies to the right of it.
test.each([
  ['left', 1],
  ['center', 0],
  ['right', -1],
])('a text without a frame that is aligned %s has its letters at the same place as a clip', (align, side) => {
  const work = new Desk().run('layer.new.text', { text: { content: 'Änne Groß', size: 100, align } })
  const [clip] = graphicAsClips(work.doc)!.clips
  // Dividing by 240 and rounding gives 1 for an offset from 120 to just under 360, so the test
  // does not hang on the exact width of the letters.
  expect(Math.round(Number(clip!.props!.posX) / 240)).toBe(side)
})

test('a text layer without words stays without them', () => {
  const work = new Desk().run('layer.new.text', { text: { content: '' } })
  const { clips, canvas } = graphicAsClips(work.doc)!
  const { doc } = graphicDocumentFromTracks([{ id: 't', name: 'T', type: 'text', clips }], canvas, 30)
  // Blank characters are let through, as they show no words either.
  expect(doc.items[0]!.comp.layers[0]!.source!.text!.content!.trim()).toBe('')
})

// New layers come on top, so the precomposed solid precedes the shape and the text. The adjustment
// layer above them makes no clip but is still named, and it is named first.
test('what no clip can show stays a graphic or is named', () => {
  const work = new Desk()
    .run('layer.new.text', { layerId: 'T', text: { content: 'Titel' } })
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'ellipse' } })
    .run('effect.add', { layerIds: ['A'], effectId: 'gaussianBlur' })
    .run('layer.new.solid', { layerId: 'S', color: '#123456' })
    .run('layer.precompose', { layerIds: ['S'], name: 'Grund' })
    .run('layer.new.adjustment', {})
  const { clips, lostFeatures } = graphicAsClips(work.doc)!
  expect(clips.map(({ type }) => type)).toEqual(['graphic', 'shape', 'text'])
  expect(lostFeatures).toEqual(['Einstellungsebenen', 'Effekte'])
})

// The layer moves into a composition of its own, where parent and matte have to come along for it
// to look the same.
test('a layer that stays a graphic keeps its parent, its matte and its blend mode', () => {
  const work = new Desk()
    .run('layer.new.solid', { layerId: 'S', color: '#123456' })
    .run('layer.precompose', { layerIds: ['S'], name: 'Grund' })
    .run('layer.new.null', { layerId: 'N', position: [300, 200] })
    .run('layer.new.shape', { layerId: 'M', shape: { type: 'ellipse' } })
  // Precomposing makes a new layer whose identifier is not given, so it is found by its kind.
  const layerId = work.doc.items[0]!.comp.layers.find(({ kind }) => kind === 'precomp')!.id
  work
    .run('layer.parent.set', { layerId, parentId: 'N' })
    .run('layer.matte.set', { layerId, matte: { layerId: 'M', mode: 'alpha' } })
    .run('layer.blendMode', { layerId, mode: 'colorDodge' })
    .run('prop.set', { layerId: 'N', path: 'transform/rotation', value: 30 })
  // The null and the matte source make no clips, so the first clip is that of the precomposed
  // layer.
  const [clip] = graphicAsClips(work.doc)!.clips as GraphicClip[]
  expect(clip!.blendMode).toBe('color-dodge')
  const { graphicDocument: doc } = clip!
  // Only place and matte are compared. The blend mode differs on purpose: the clip carries it, and
  // the layer inside is back to normal.
  const shown = (from: GraphicDocument) =>
    buildLayerTree(from, from.settings.activeCompId, 0)
      .layers.filter(({ id }) => id === layerId || id === 'M')
      .map(({ id, world, matte, isMatteSource }) => ({ id, world, matte, isMatteSource }))
  // Without this check, two empty lists would also count as equal.
  expect(shown(doc)).toHaveLength(2)
  expect(shown(doc)).toEqual(shown(work.doc))
})

// The first shape has a keyed size. The second has no keys at all but an item that wiggles, which
// has to be noticed separately.
test('a shape that changes its form keeps doing so', () => {
  const size = { layerId: 'A', path: 'contents/sh_A_g/items/sh_A_s/size' }
  const work = new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'rect' }, size: [100, 80] })
    .run('keys.add', size)
    .run('prop.set', { ...size, value: [400, 30], t: 2 * SECOND })
  const wiggling = new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'rect' }, size: [100, 80] })
    .run('shape.item.add', { layerIds: ['A'], kind: 'wiggle' })
  for (const { doc } of [work, wiggling]) {
    // The list is empty because a graphic clip takes the whole layer along.
    const { clips, lostFeatures } = graphicAsClips(doc)!
    expect([clips.map(({ type }) => type), lostFeatures]).toEqual([['graphic'], []])
  }
})

// Nothing moves here, so it is `shapeLooks` that has to turn the gradient down.
test('a gradient stays one', () => {
  const work = new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'rect' }, size: [100, 80] })
    .run('shape.item.add', { layerIds: ['A'], kind: 'gfill', parentPath: 'contents/sh_A_g' })
  const { clips, lostFeatures } = graphicAsClips(work.doc)!
  expect([clips.map(({ type }) => type), lostFeatures]).toEqual([['graphic'], []])
})

// The third value is the height of the anchor that the layer should get. For the paragraph, two
// lines of 120 leave 160 of the 400 free; half of that is 80, which makes -86.
test.each([
  ['title', {}, -6],
  // Two lines in the middle of their frame, which layers fill from its top.
  ['paragraph', { text: 'Eins\nzwei', textBoxWidth: 600, textBoxHeight: 400 }, -6 - (400 - 2 * 120) / 2],
])('a turned %s of a timeline comes back to its place from a graphic', (_, more, middle) => {
  // Turn and scale make a wrong anchor visible: at 200 percent and 90 degrees, 86 pixels of height
  // would become 172 pixels of sideways shift.
  const props = { text: 'Titel', fontSize: 100, posX: 30, posY: -40, rotation: 90, scale: 200, ...more }
  const title: TimelineClip = { id: 'c', type: 'text', start: 0, duration: 4, props }
  const canvas = { width: 1920, height: 1080 }
  const { doc } = graphicDocumentFromTracks(
    [{ id: 't', name: 'T', type: 'text', clips: [title] }],
    canvas,
    30,
  )
  const [layer] = findComp(doc, doc.settings.activeCompId)!.layers
  // The anchor takes up the distance between the layer's origin and the clip's middle, so that
  // both turn around the same point.
  expect(findProperty(layer!, 'transform/anchor')!.value).toEqual([0, middle])
  // The clip may have further props; those that went in have to come back unchanged.
  expect(graphicAsClips(doc)!.clips).toMatchObject([{ type: 'text', props }])
})
