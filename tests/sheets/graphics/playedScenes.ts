/*
 * Builds the documents that the player looks up by name and writes as animations. Each scene is a
 * function that starts from a fresh transparent desk of 480 by 270 lasting four seconds, so a
 * caller can't disturb another one's document. Most of the work goes through commands; handles on
 * motion paths and hand-made shape groups are written straight into the document with updateLayer,
 * after the commands have created the layer.
 */
import {
  childGroups,
  findGroup,
  makePropertyGroup,
  makeShapeItem,
  updatePropertyAt,
  withContents,
} from '@/common/graphics'
import { updateLayer } from '@/common/graphics/commands'
import { Desk, SECOND } from '@/common/graphics/testing'

const desk = () =>
  new Desk().run('comp.settings', {
    width: 480,
    height: 270,
    background: 'transparent',
    duration: 4 * SECOND,
  })

/** Lets a layer move along a way with these handles. */
function move(work: Desk, layerId: string, places: number[][], tangents: number[][]) {
  const path = 'transform/position'
  work.run('prop.toggleAnimated', { layerId, path, t: 0 })
  // Places are two seconds apart: the first at 0, the second at 2. Animation is toggled on
  // beforehand, so that these values become keys.
  for (const [i, value] of places.entries()) work.run('prop.set', { layerId, path, value, t: i * 2 * SECOND })
  // The order is fixed: the handle that leaves a key first, the one that arrives second.
  const [outTangent, inTangent] = tangents as [number[], number[]]
  // Has to come after the keys are set, as it maps over the existing ones. Every key gets the same
  // pair of handles, so with two keys the outgoing handle matters on the first and the incoming
  // one on the second.
  work.doc = updateLayer(work.doc, work.compId, layerId, (layer) =>
    updatePropertyAt(layer, path, (leaf) => ({
      ...leaf,
      keys: leaf.keys.map((key) => ({ ...key, spatial: { outTangent, inTangent } })),
    })),
  )
  return work
}

/** What people hand out to be played elsewhere. */
export const playedScenes: Readonly<Record<string, () => Desk>> = {
  // A bar with rounded corners and a dashed outline passes behind two lines of text that stand
  // still. The path to the dashes contains the layer id, so renaming 'bar' means changing it too.
  Bauchbinde() {
    const work = desk()
      .run('layer.new.shape', {
        layerId: 'bar',
        shape: { type: 'rect', roundness: 8 },
        size: [300, 90],
        position: [200, 200],
        fill: { color: '#2563eb' },
        stroke: { color: '#ffffff', width: 4, opacity: 100 },
      })
      .run('prop.set', {
        layerId: 'bar',
        path: 'contents/sh_bar_g/items/sh_bar_k/dashes',
        value: JSON.stringify([14, 8, 4]),
      })
    for (const [content, y] of [
      ['Käthe Groß', 185],
      ['Sprecherin', 220],
    ] as const)
      work.run('layer.new.text', {
        text: { content, size: 28, color: '#ffffff', align: 'center' },
        position: [200, y],
      })
    // The bar travels 280 along a straight line, since both handles are level. They differ in
    // length, 46 against 120, so the way is straight but its curve isn't symmetric.
    return move(
      work,
      'bar',
      [
        [60, 200],
        [340, 200],
      ],
      [
        [46, 0],
        [-120, 0],
      ],
    )
  },
  Zeilen() {
    const text = { content: 'Eins\nzwei Worte\nund drei', size: 40, color: '#facc15' }
    return desk().run('layer.new.text', { text, position: [120, 130] })
  },
  // The box makes this a paragraph: the content has no line breaks of its own, so lines come from
  // wrapping at a width of 200.
  Absatz() {
    const box = { w: 200, h: 140 }
    const text = { content: 'Ein Absatz im Rahmen, der umbricht.', size: 24, color: '#ffffff', box }
    return desk().run('layer.new.text', { text, position: [220, 130] })
  },
  // Upper case changes the letters themselves here, as 'ß' has no single common capital and is
  // usually written 'SS', which makes the word longer.
  Großbuchstaben() {
    const text = { content: 'Straße', size: 60, weight: 700, caps: 'allCaps', color: '#ffffff' }
    const outline = { strokeColor: '#dc2626', strokeWidth: 8 }
    return desk().run('layer.new.text', { text: { ...text, ...outline }, position: [60, 130] })
  },
  'Wachsende Zeilen'() {
    // The size grows from 20 to 80 over two seconds. The first key comes from toggling at 0 and
    // holds the size given here, and the content has two lines so that their distance is involved
    // as well.
    const text = { content: 'Eins\nzwei', size: 20, color: '#facc15' }
    const at = { layerId: 'T', path: 'text/size' }
    return desk()
      .run('layer.new.text', { layerId: 'T', text, position: [120, 130] })
      .run('prop.toggleAnimated', { ...at, t: 0 })
      .run('prop.set', { ...at, value: 80, t: 2 * SECOND })
  },
  'Schiefe Spur'() {
    // The repeater stands after the rectangle and its paint, so it has the painted shape to
    // repeat. Each of the four copies is shifted, shrunk to 80 percent and turned by 10 degrees
    // relative to the one before.
    const items = [
      makeShapeItem('rect', { params: { size: [120, 80] } }),
      makeShapeItem('stroke', { params: { color: '#ffffff', width: 4 } }),
      makeShapeItem('fill', { params: { color: '#34d399' } }),
      makeShapeItem('repeater', {
        params: {
          copies: 4,
          offset: 0.5,
          'transform/position': [50, 20],
          'transform/scale': [80, 80],
          'transform/rotation': 10,
          'transform/endOpacity': 20,
        },
      }),
    ]
    // The group leans and is scaled unevenly, so its matrix is more than a turn and a single
    // scale.
    const lean = { 'transform/skew': 20, 'transform/skewAxis': 30, 'transform/scale': [80, 120] }
    const group = makeShapeItem('group', { items, params: lean })
    const work = desk().run('layer.new.shape', {
      layerId: 'A',
      shape: { type: 'rect' },
      position: [160, 100],
    })
    // Replaces the contents the command made with the one group above. The layer created before
    // merely supplies the place and the surroundings.
    work.doc = updateLayer(work.doc, work.compId, 'A', (layer) =>
      withContents(layer, makePropertyGroup('contents', 'Inhalt', [group])),
    )
    return work
  },
  'Umgekehrte Maske'() {
    // Gives [-40, -40], [-40, 40], [40, 40], [40, -40]: the corners in order around a square with
    // sides of 80. Mapping to [x, y] in the same order for both columns would cross the edges.
    const corners = [-40, 40].flatMap((x) => [
      [x, x],
      [x, -x],
    ])
    const none = corners.map(() => [0, 0])
    const path = { vertices: corners, inTangents: none, outTangents: none, closed: true }
    const work = desk()
      .run('layer.new.shape', {
        layerId: 'A',
        shape: { type: 'ellipse' },
        size: [180, 180],
        position: [150, 130],
        fill: { color: '#f59e0b' },
      })
      .run('mask.add', { layerId: 'A', path })
    // The id of the mask isn't chosen by the command above, so it is read back from the layer.
    const [mask] = childGroups(findGroup(work.layer('A').root, 'masks'))
    // Inverted, the mask leaves the disc of 180 with a square hole of 80 in it.
    return work.run('mask.update', { layerId: 'A', maskId: mask!.matchName, patch: { inverted: true } })
  },
  Bogen() {
    const work = desk().run('layer.new.shape', {
      layerId: 'ball',
      shape: { type: 'ellipse' },
      size: [40, 40],
      fill: { color: '#34d399' },
    })
    // The first handle points straight up by 260 and the second back by 30, so the ball climbs
    // steeply and then comes down to the right.
    return move(
      work,
      'ball',
      [
        [60, 220],
        [400, 200],
      ],
      [
        [0, -260],
        [-30, 0],
      ],
    )
  },
}
