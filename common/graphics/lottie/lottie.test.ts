/*
 * Sends graphics out to Lottie and back, and also reads animations as other programs write them.
 * Many tests build a document with a Desk, write it, read the result and compare places, keys or
 * fields, since ids need not survive the trip. FOREIGN is the common sample, which tests vary by
 * spreading changes over a copy. Others compare the exact lists of warnings and losses, or expect
 * damaged and oversized animations to be refused.
 */
import { expect, test, vi } from 'vitest'
import type { Composition, TimelineClip, TimelineTrack } from '@/common/project'
import { buildGraphicClip } from '../clip/clip'
import { updateLayer } from '../commands'
import { evaluateShapeContents, layerWorldMatrix } from '../evaluate'
import { buildLayerTree } from '../frame'
import {
  findComp,
  findProperty,
  type GraphicDocument,
  type GraphicLayer,
  leavesOf,
  updatePropertyAt,
} from '../model'
import { contentsOf } from '../shapes'
import { COMP, Desk, SECOND } from '../testing'
import {
  documentToLottie,
  exportCompositionToLottie,
  type LottieAnimation,
  lottieToClips,
  lottieToDocument,
} from '.'
import { readStops, writeStops } from './codecs'

/**
 * World matrix of a layer in the active composition, the first layer unless told otherwise. The
 * matrix goes row by row, so entries 2 and 5 are the shift in x and y.
 */
const worldAt = (doc: GraphicDocument, seconds: number, index = 0) => {
  const comp = findComp(doc, doc.settings.activeCompId)!
  const matrix = layerWorldMatrix(comp, comp.layers[index]!.id, seconds * SECOND)
  // Two decimals absorb the rounding of a round trip, and the zero at the end turns a negative
  // zero into a plain one, which toEqual would tell apart.
  return matrix.map((value) => Math.round(value * 100) / 100 || 0)
}

test('movements keep their easing and their bent ways', () => {
  const work = new Desk().run('layer.new.shape', { layerId: 'A', shape: { type: 'star' } })
  const address = { layerId: 'A', path: 'transform/position' }
  for (const [seconds, value] of [
    [0, [100, 100]],
    [1, [700, 300]],
    [2, [200, 900]],
  ] as const)
    work
      .at(seconds)
      .run('keys.add', address)
      .run('prop.set', { ...address, value })
  // The keys get their ids when they are made, so they have to be looked up before they can be
  // eased.
  const keyIds = work.property('A', address.path).keys.map(({ id }) => id)
  work.run('keys.easyEase', { keyRefs: keyIds.map((keyId) => ({ ...address, keyId })), side: 'both' })
  // The tangents are put straight into the keys. The same pair stands at each key, so both
  // stretches bend.
  work.doc = updateLayer(work.doc, work.compId, 'A', (layer) =>
    updatePropertyAt(layer, address.path, (leaf) => ({
      ...leaf,
      keys: leaf.keys.map((key) => ({ ...key, spatial: { outTangent: [0, 200], inTangent: [50, 0] } })),
    })),
  )
  const { json, warnings } = documentToLottie(work.doc, 'Weg')
  // Going through text proves that the result is plain data and doesn't lean on undefined fields
  // or shared objects.
  const { doc } = lottieToDocument(JSON.parse(JSON.stringify(json)))
  expect(warnings).toEqual([])
  // The times lie on the first key, within both stretches, and at 3 seconds behind the last key,
  // where the place must hold.
  for (const seconds of [0, 0.2, 0.5, 0.9, 1.4, 3])
    expect(worldAt(doc, seconds)).toEqual(worldAt(work.doc, seconds))
})

/**
 * A value that doesn't move, in the form in which the format stores it.
 */
const still = (k: unknown) => ({ a: 0, k })
/** As other programs write it: places in three dimensions or part by part, ends of stretches, colours that flow. */
const FOREIGN: LottieAnimation = {
  v: '5.1.0',
  fr: 25,
  ip: 0,
  op: 50,
  w: 400,
  h: 200,
  assets: [{ id: 'c', layers: [{ ty: 1, ind: 1, sw: 100, sh: 50, sc: '#ff0000', ip: 0, op: 50, ks: {} }] }],
  layers: [
    { ty: 1, ind: 1, nm: 'Schablone', td: 1, sw: 20, sh: 20, sc: '#ffffff', ip: 0, op: 50, ks: {} },
    {
      ty: 0,
      ind: 2,
      nm: 'Innen',
      tt: 2,
      refId: 'c',
      w: 100,
      h: 50,
      ip: 0,
      op: 50,
      ks: { p: still([10, 20, 0]) },
    },
    {
      ty: 4,
      ind: 3,
      nm: 'Kreis',
      parent: 2,
      ip: 5,
      op: 50,
      ks: {
        p: {
          s: true,
          x: { a: 1, k: [{ t: 0, s: [0], e: [100], o: { x: 0.5, y: 0 }, i: { x: 0.5, y: 1 } }, { t: 50 }] },
          y: still(30),
        } as never,
        s: still([200, 200, 100]),
      },
      shapes: [
        {
          ty: 'gr',
          it: [
            { ty: 'el', s: still([40, 40]), p: still([0, 0]) },
            {
              ty: 'fl',
              c: {
                a: 1,
                k: [
                  { t: 0, s: [0, 0, 0, 1] },
                  { t: 50, s: [1, 1, 1, 1] },
                ],
              },
              o: still(50),
            },
            {
              ty: 'tr',
              p: still([5, 0]),
              a: still([0, 0]),
              s: still([100, 100]),
              r: still(0),
              o: still(100),
            },
          ],
        },
      ],
    },
  ],
}

test('animations of other programs come in with their layers', () => {
  const { doc, lost } = lottieToDocument(FOREIGN)
  const comp = findComp(doc, doc.settings.activeCompId)!
  // The layers are expected in the order of the file, so they can be taken apart by position.
  const [matte, inner, circle] = comp.layers
  expect(lost).toEqual([])
  expect(comp.layers.map(({ name, kind }) => `${kind} ${name}`)).toEqual([
    'solid Schablone',
    'precomp Innen',
    'shape Kreis',
  ])
  // The matte names no layer here: tt 2 means the second mode counted from 1, and its source is
  // the td layer just above.
  expect(inner!.trackMatte).toEqual({ layerId: matte!.id, mode: 'alphaInverted' })
  // Frame 5 at 25 frames a second is a fifth of a second.
  expect(circle).toMatchObject({ parentId: inner!.id, inPoint: SECOND / 5 })
  // Areas and compositions have their corner at the given place, so their middle lies beside it.
  expect(worldAt(doc, 1, 1).slice(2, 6)).toEqual([60, 0, 1, 45])
  // At second 1, frame 25 of 50, the symmetric easing has brought x to 50 of 100. With the parent
  // at 10, 20 and y still at 30, the circle lies at 60, 50, and its scale of 200 percent gives the
  // 2.
  expect(worldAt(doc, 1, 2)).toEqual([2, 0, 60, 0, 2, 50, 0, 0, 1])

  // Frame 25 is halfway from black to white, hence the middle grey. The opacity of 50 is that of
  // the fill, not of the layer.
  const [draw] = evaluateShapeContents(contentsOf(circle!)!, SECOND)
  expect(draw).toMatchObject({ paint: { type: 'fill', color: '#808080', opacity: 50 } })
  // The 5 comes from the transform of the group alone, as the ellipse itself lies at 0, 0.
  expect(draw!.matrix[2]).toBe(5)
  expect(buildLayerTree(doc, doc.settings.activeCompId!, SECOND).layers).toHaveLength(3)
})

// Each case adds fields to one plain layer and names the only loss that may be reported for it.
test.each<[string, object, string]>([
  [
    'a wheel that goes on turning',
    { ks: { r: { a: 0, k: 10, x: "var $bm_rt = loopOut('cycle');" } } },
    'Expressions',
  ],
  ['a layer with a shadow', { sy: [{ ty: 1 }] }, 'Ebenenstile'],
])('who takes in %s is told what is missing', (_, more, expected) => {
  // Only the first layer is kept, so that no other can add to the list of losses.
  const layers = [{ ...FOREIGN.layers![0]!, ...more }]
  expect(lottieToDocument({ ...FOREIGN, layers }).lost).toEqual([expected])
})

test('a trim of all paths as one line stays one', () => {
  const work = new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'star' } })
    .run('shape.item.add', { layerIds: ['A'], kind: 'trim', itemId: 'T' })
    .run('prop.set', { layerId: 'A', path: 'contents/T/mode', value: 'individually' })
  const { doc } = lottieToDocument(documentToLottie(work.doc, 'Linie').json)
  // The leaf is sought by its name across the whole contents, because the item need not be called
  // T any more after the trip.
  const items = leavesOf(contentsOf(findComp(doc, doc.settings.activeCompId)!.layers[0]!)!)
  expect(items.find(({ matchName }) => matchName === 'mode')!.value).toBe('individually')
})

// Stars and polygons share the type sr and differ only in sy, 1 or 2. The item is made as a star
// and only its type leaf changes, so the writer has to go by the current value.
test('a star that was turned into a polygon is written as one', () => {
  const path = 'contents/sh_A_g/items/sh_A_sg/items/sh_A_s/type'
  const work = new Desk()
    .run('layer.new.shape', { layerId: 'A', shape: { type: 'star' } })
    .run('prop.set', { layerId: 'A', path, value: 'polygon' })
  expect(JSON.stringify(documentToLottie(work.doc, 'Form').json)).toContain('"sy":2')
})

test('a layer that is never seen still is a layer, for those that hang on it', () => {
  // Frames 60 to 80 lie behind the end of the animation at 50. The circle names this layer as its
  // parent, so dropping it would leave the circle without one.
  const layers = FOREIGN.layers!.map((layer) => ({ ...layer, ...(layer.ind === 2 && { ip: 60, op: 80 }) }))
  const { doc } = lottieToDocument({ ...FOREIGN, layers })
  const [, inner, circle] = findComp(doc, doc.settings.activeCompId)!.layers
  expect(circle!.parentId).toBe(inner!.id)
  // Only the length is compared: 20 frames at 25 a second are 0.8 seconds.
  expect(inner!.outPoint - inner!.inPoint).toBe((20 * SECOND) / 25)
})

// The damage replaces whole fields of FOREIGN, with a word where a number belongs or null in place
// of a layer.
test.each<[string, object]>([
  ['no time', { op: 'bald' }],
  ['no layer where one belongs', { layers: [null] }],
])('an animation with %s is refused in words', (_, damage) => {
  // Keeps warnings about the damage out of the output of the tests.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(() => lottieToDocument({ ...FOREIGN, ...damage } as LottieAnimation)).toThrow('beschädigt')
})

// Without a turn both layers can become shape clips of their own. With one, the child's way
// depends on the moving parent, so a single graphic clip has to hold both.
test.each([
  [0, ['shape', 'shape']],
  [90, ['graphic']],
])('layers that hang together stay together when one turns by %s°', (turn, types) => {
  const work = new Desk()
  for (const layerId of ['A', 'B']) work.run('layer.new.shape', { layerId, shape: { type: 'rect' } })
  work.run('layer.parent.set', { layerId: 'A', parentId: 'B' })
  // The key comes before the value, so that 90 degrees at second 1 is a movement. At 0 no key is
  // made and B stays still.
  if (turn) work.run('keys.add', { layerId: 'B', path: 'transform/rotation' })
  work.run('prop.set', { layerId: 'B', path: 'transform/rotation', value: turn, t: SECOND })
  const { clips } = lottieToClips(documentToLottie(work.doc, 'Arm').json, null, 0)
  expect(clips.map(({ type }) => type)).toEqual(types)
})

test('layers come back with all that was set on them', () => {
  const work = new Desk()
  // The first two layers only serve as parent and matte for A.
  for (const layerId of ['lead', 'matte', 'A'])
    work.run('layer.new.shape', { layerId, shape: { type: 'star' } })
  const set = (path: string, value: unknown) => work.run('prop.set', { layerId: 'A', path, value, t: 0 })
  set('transform/position', [333, 444])
  set('transform/rotation', 25)
  set('transform/opacity', 70)
  // The values are chosen to differ from what a new layer would plausibly have, so that a field
  // lost on the way shows.
  const given: Partial<GraphicLayer> = {
    name: 'Stern',
    blendMode: 'softLight',
    inPoint: SECOND,
    outPoint: 7 * SECOND,
    startTime: SECOND / 2,
    stretch: 80,
    parentId: 'lead',
    trackMatte: { layerId: 'matte', mode: 'lumaInverted' },
  }
  work.doc = updateLayer(work.doc, work.compId, 'A', (layer) => ({ ...layer, ...given }))
  const { doc } = lottieToDocument(JSON.parse(JSON.stringify(documentToLottie(work.doc, 'Stern').json)))
  const { layers } = findComp(doc, doc.settings.activeCompId)!
  const back = layers.find(({ name }) => name === 'Stern')!
  // The two references are split off, since they hold ids, and the layers that come back may have
  // others.
  const { parentId, trackMatte, ...plain } = given
  expect(back).toMatchObject(plain)
  expect(back.trackMatte?.mode).toBe(trackMatte!.mode)
  // Both ids must at least point to layers of the composition that was read.
  expect(
    [back.parentId, back.trackMatte?.layerId].every((id) => layers.some((layer) => layer.id === id)),
  ).toBe(true)
  const valueAt = (path: string) => findProperty(back, path)?.value
  expect(['position', 'rotation', 'opacity'].map((name) => valueAt(`transform/${name}`))).toEqual([
    [333, 444],
    25,
    70,
  ])
})

test('a gradient whose colours were moved past each other keeps them where they lie', () => {
  const red = { offset: 0.8, color: '#ff0000', opacity: 100 }
  const green = { offset: 0.2, color: '#00ff00', opacity: 50 }
  const blue = { offset: 1, color: '#0000ff', opacity: 0 }
  // The stops go in out of order, at 0.8, 0.2 and 1, and come back sorted by offset, each with its
  // own colour and opacity. Sorting offsets alone would give green the place of red.
  const { flat, count } = writeStops(JSON.stringify([red, green, blue]))
  expect(JSON.parse(readStops(flat, count))).toEqual([green, red, blue])
})

test('an outlined title comes back as one text', () => {
  const text = { content: 'Käthe', color: '#ffffff', strokeColor: '#ff0000', strokeWidth: 6 }
  const work = new Desk().run('layer.new.text', { text })
  const { json } = documentToLottie(work.doc, 'Titel')
  // The outline belongs under the letters here, so the text is written as two layers: the letters,
  // and below them the outline.
  expect(json.layers).toHaveLength(2)
  const { doc } = lottieToDocument(json)
  const { layers } = findComp(doc, doc.settings.activeCompId)!
  // Reading has to recognise the pair and join it, or the title would have to be edited twice.
  expect(layers).toHaveLength(1)
  expect(layers[0]!.source!.text).toMatchObject({ ...text, strokeOverFill: false })
})

test('says what the format has no place for', () => {
  const work = new Desk()
  work.run('layer.new.solid', { radius: 12 })
  work.run('layer.new.text', { text: { content: 'Absatz', indentFirst: 20 } })
  // The comparison is exact in number and order; the warning about the text comes first although
  // the solid was made first.
  expect(documentToLottie(work.doc, 'Text').warnings).toEqual([
    'Einzüge und Absatzabstände können nicht übernommen werden',
    'runde Ecken von Farbflächen können nicht übernommen werden',
  ])
})

/**
 * A plain shape clip of two seconds, which the tests below spread and change. Times of clips are
 * in seconds.
 */
const box = { id: 'box', type: 'shape', start: 0, duration: 2, name: 'Kasten' }
// Each case gives a name, changes to the clip inside the composition, changes to the clip that
// shows it, and the warnings expected. Something switched off or only there to help is left out
// without a word.
test.each<[string, object, object, RegExp[]]>([
  ['a film', { type: 'video', mediaId: 'm' }, {}, [/^1 Clip mit Video oder Bild fehlt/]],
  ['film grain', { type: 'effect', effectId: 'film-grain' }, {}, [/^1 Overlay fehlt/]],
  ['a film that is switched off', { type: 'video', mediaId: 'm', disabled: true }, {}, []],
  ['a shape that is only there to help', { guideLayer: true }, {}, []],
  ['a caption', { type: 'text', captionData: { text: 'Ja' } }, {}, [/„Ja“.*Platz und Stil von Untertiteln/]],
  ['nothing odd, but with a mask around it', {}, { props: { mask: { enabled: true } } }, [/„Innen“: Masken/]],
])('who exports a composition with %s is told what its animation lacks', (_, inside, around, expected) => {
  // The casts let a clip carry just the fields that matter for the case.
  const trackOf = (clip: object) =>
    [{ id: 't', name: 'V', type: 'video', clips: [clip] }] as unknown as TimelineTrack[]
  const compositions = [{ id: 'c', name: 'Innen', tracks: trackOf({ ...box, ...inside }) }] as Composition[]
  const tracks = trackOf({ ...box, id: 'p', name: 'Innen', type: 'precomp', compositionId: 'c', ...around })
  const { json, warnings } = exportCompositionToLottie({ tracks, compositions, duration: 2 })
  // The lengths must match too, so an empty list means that no warning may appear.
  expect(warnings).toEqual(expected.map((text) => expect.stringMatching(text)))
  const { doc } = lottieToDocument(json)
  // The shape lies in the inner composition, so the layers of all compositions are searched.
  const seen = doc.items
    .flatMap(({ comp }) => comp.layers)
    .filter(({ kind, switches }) => kind === 'shape' && switches.visible)
  // Only the last case leaves the inner clip as it was. The others replace its type or make it a
  // guide, so no visible shape may remain.
  expect(seen).toHaveLength('guideLayer' in inside || 'type' in inside ? 0 : 1)
})

test('a track that alone is heard hides no others', () => {
  // Only the first of the two tracks is solo.
  const tracks = [true, false].map((solo, i) => ({
    id: `${i}`,
    name: 'V',
    type: 'video' as const,
    solo,
    clips: [{ ...box, id: `c${i}` } as TimelineClip],
  }))
  const { layers } = exportCompositionToLottie({ tracks }).json
  // The format marks hidden layers with hd, so neither layer may carry it.
  expect(layers?.map(({ hd }) => hd)).toEqual([undefined, undefined])
})

test('a composition with a frame rate of its own plays at its speed', () => {
  // The inner composition keeps the rate of the Desk, while the outer one runs at 60 frames a
  // second.
  const inner = new Desk().run('layer.new.solid', { layerId: 'S' })
  // Switching the movement on at 0 makes the first key; the value set at 2 seconds makes the
  // second.
  inner.at(0).run('prop.toggleAnimated', { layerId: 'S', path: 'transform/rotation' })
  inner.run('prop.set', { layerId: 'S', path: 'transform/rotation', value: 90, t: 2 * SECOND })
  const sourceCompId = inner.compId
  const outer = new Desk(inner.run('comp.new', { ...COMP, fps: { num: 60, den: 1 } }).doc)
  outer.run('layer.new.precomp', { sourceCompId })
  // The export starts from the main composition, so the outer one has to take that role.
  outer.run('comp.setMain', { compId: outer.compId })
  const { doc } = lottieToDocument(documentToLottie(outer.doc, 'Innen').json)
  // The main composition comes first among the items, the one it shows second.
  const [, { comp }] = doc.items as [unknown, GraphicDocument['items'][number]]
  // An animation has one frame rate for everything. If frames were counted at the inner rate but
  // played at the outer one, the second key would not come back at 2 seconds.
  expect(findProperty(comp.layers[0]!, 'transform/rotation')!.keys.map(({ t }) => t)).toEqual([0, 2 * SECOND])
})

test.each(['graphic', 'precomp'])(
  'a %s whose clip outlasts it stands still at its end, as in the film',
  (type) => {
    const { doc } = new Desk()
      .run('layer.new.solid', { layerId: 'S' })
      .run('comp.settings', { duration: 4 * SECOND })
    const trackOf = (clip: object) =>
      [{ id: 't', name: 'V', type: 'video', clips: [clip] }] as unknown as TimelineTrack[]
    // As long as the graphic, so that both types are held to the same numbers.
    const compositions = [
      { id: 'c', name: 'C', duration: 4, tracks: trackOf({ ...box, duration: 4 }) },
    ] as Composition[]
    // The same clip serves both cases: only the type changes, and the composition id matters just
    // to the precomp.
    const shown = { ...buildGraphicClip({ doc, start: 1, duration: 8 })!, id: 'g', type, compositionId: 'c' }
    const { layers = [] } = exportCompositionToLottie({
      tracks: trackOf(shown),
      compositions,
      duration: 9,
    }).json
    // At 30 frames a second the clip starts at frame 30 and ends at second 9, frame 270. Its
    // content lasts 4 seconds or 120 frames, so time stops at 149, the last frame that still shows
    // something.
    expect(layers[0]).toMatchObject({ op: 270, tm: { k: [{ t: 30, s: [0] }, { t: 149 }] } })
  },
)

/**
 * A square whose fill goes from red to blue until frame t, on as many equal layers as asked for.
 * The easing matters, as colours between two keys are written down frame by frame.
 */
const fading = (t: number, count = 1): LottieAnimation => {
  const ease = { o: { x: 0.3, y: 0 }, i: { x: 0.7, y: 1 } }
  const k = [
    { t: 0, s: [1, 0, 0, 1], ...ease },
    { t, s: [0, 0, 1, 1] },
  ]
  const fill = { ty: 'fl', c: { a: 1, k }, o: { a: 0, k: 100 } }
  const box = { ty: 'rc', s: { a: 0, k: [10, 10] }, p: { a: 0, k: [0, 0] }, r: { a: 0, k: 0 } }
  const layer = { ty: 4, ip: 0, op: 60, ks: {}, shapes: [box, fill] }
  // All entries are the same object, so even 500 layers cost next to nothing to build.
  return { v: '5', fr: 30, ip: 0, op: 60, w: 100, h: 100, layers: Array(count).fill(layer) } as never
}

test('an animation with a key far behind its end is read at once, one that asks for too much is refused', () => {
  // Time of the processor, which others that work beside it don't lengthen.
  const start = process.cpuUsage()
  // One key per frame up to a thousand million would never end, yet the animation itself stops at
  // frame 60.
  const { doc } = lottieToDocument(fading(1_000_000_000))
  expect(JSON.stringify(doc).length).toBeLessThan(5_000_000)
  // What one layer may ask for is too much when 500 layers ask for it.
  expect(() => lottieToDocument(fading(1_000_000_000, 500))).toThrow('zu lang')
  // Here the number of stored keys is the load, not the time between them: all 300,000 lie on
  // frame 1.
  const opacity = { a: 1, k: Array(300_000).fill({ t: 1, s: [50] }) }
  const still = { ty: 4, ip: 0, op: 60, ks: { o: opacity }, shapes: [] }
  expect(() => lottieToDocument({ ...fading(0), layers: [still] } as never)).toThrow('zu lang')
  // Counted in microseconds, so reading and both refusals together get three seconds.
  expect(process.cpuUsage(start).user).toBeLessThan(3_000_000)
})

test.each([
  ['a few compositions that hold each other ten times', 6, /zu lang/],
  ['two of them', 2, null],
])('%s are refused when no picture of them could be drawn', (_name, count, reason) => {
  const showing = (refId: string) => ({ ty: 0, refId, w: 10, h: 10, ip: 0, op: 60, ks: {} })
  // Each composition shows the next one ten times, so the layers multiply: six of them come to a
  // million at the deepest level, two only to a hundred. The last one points to an id that no
  // asset has.
  const assets = Array.from({ length: count }, (_, i) => ({
    id: `c${i}`,
    layers: Array(10).fill(showing(`c${i + 1}`)),
  }))
  const animation = { v: '5', fr: 30, ip: 0, op: 60, w: 100, h: 100, layers: [showing('c0')], assets }
  const read = () => lottieToDocument(animation as never)
  if (reason) expect(read).toThrow(reason)
  else expect(read().doc.items).toHaveLength(3)
})
