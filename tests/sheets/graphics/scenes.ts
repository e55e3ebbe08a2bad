/*
 * Supplies the scenes that the page, the cut-out comparison and the Lottie round trip share. Every
 * scene starts from a new desk, adds layers through commands and returns that desk, from which
 * sheetScenes takes the document and composition id. The helpers change the desk they are given
 * and mostly return it, so calls can be nested or made in sequence. Groups that are put together
 * by hand are written into work.doc after the layer exists.
 */
import type { GraphicDocument, GraphicValue } from '@/common/graphics'
import {
  makeProperty,
  makePropertyGroup,
  makeShapeItem,
  updateGroup,
  updateItemList,
  withContents,
} from '@/common/graphics'
import { updateLayer } from '@/common/graphics/commands'
import { Desk, SECOND } from '@/common/graphics/testing'

const SIZE = { width: 320, height: 180 }

const desk = (background = '#22262e') => new Desk().run('comp.settings', { ...SIZE, background })

const add = {
  // What is in more comes last and so wins over the values before it.
  rect: (work: Desk, layerId: string, color: string, size: number[], position: number[], more: object = {}) =>
    work.run('layer.new.shape', {
      layerId,
      shape: { type: 'rect' },
      size,
      position,
      fill: { color },
      ...more,
    }),
  // Lies in the middle of the 320 by 180 picture unless told otherwise, and a size in text
  // replaces the 48.
  text: (work: Desk, layerId: string, content: string, text: object = {}, position = [160, 90]) =>
    work.run('layer.new.text', { layerId, text: { content, size: 48, ...text }, position }),
}

/**
 * Eight stripes of 40 fill the width of 320: their middles run from 20 to 300. The ids B0 to B7
 * are used again when they are precomposed.
 */
const stripes = (work: Desk) => {
  for (let i = 0; i < 8; i++)
    add.rect(work, `B${i}`, i % 2 ? '#3b82f6' : '#f59e0b', [40, 180], [20 + 40 * i, 90])
  return work
}

/**
 * Handles of zero length make the edges straight. Points have to be given in order around the
 * outline.
 */
const path = (points: readonly (readonly [number, number])[]) => {
  const none = points.map(() => [0, 0])
  return { vertices: points, inTangents: none, outTangents: none, closed: true }
}

/**
 * Four curves with handles of 0.55 times the radius come very close to a circle. For r = 55 the
 * handles are 30.25 long. Incoming and outgoing handles of a point are opposite, which keeps the
 * outline smooth there.
 */
const circle = (r: number) => ({
  vertices: [
    [0, -r],
    [r, 0],
    [0, r],
    [-r, 0],
  ],
  inTangents: [
    [-0.55 * r, 0],
    [0, -0.55 * r],
    [0.55 * r, 0],
    [0, 0.55 * r],
  ],
  outTangents: [
    [0.55 * r, 0],
    [0, 0.55 * r],
    [-0.55 * r, 0],
    [0, -0.55 * r],
  ],
  closed: true,
})

/** Adds an effect or style where there is no command yet. */
function put(work: Desk, layerId: string, group: string, name: string, values: Record<string, GraphicValue>) {
  const leaves = Object.entries(values).map(([key, value]) => makeProperty(key, key, value))
  // The group has to exist on the layer, since its children are spread. New entries go to the end,
  // so repeated calls add up in the order they are made.
  work.doc = updateLayer(work.doc, work.compId, layerId, (layer) =>
    updateGroup(layer, group, (old) => ({
      ...old!,
      children: [...old!.children, makePropertyGroup(name, name, leaves)],
    })),
  )
  return work
}

/**
 * Replaces the items a shape came with, as the updater ignores the old list. That is why the
 * callers' first rectangle of 10 by 10 never shows.
 */
function contents(work: Desk, layerId: string, ...items: ReturnType<typeof makeShapeItem>[]) {
  work.doc = updateLayer(work.doc, work.compId, layerId, (layer) => {
    const group = layer.root.children.find(({ matchName }) => matchName === 'contents') as never
    return withContents(
      layer,
      updateItemList(group, [], () => items),
    )
  })
  return work
}

const stops = JSON.stringify([
  { offset: 0, color: '#ff3b30', opacity: 100 },
  { offset: 1, color: '#3b82f6', opacity: 100 },
])

type Scene = () => Desk

const SCENES: Record<string, Scene> = {
  Formen() {
    const work = desk()
    // The middles lie 74 apart, at 50, 124, 198 and 272, so shapes of 60 keep a gap between them.
    for (const [i, type] of ['rect', 'ellipse', 'star', 'polygon'].entries())
      work.run('layer.new.shape', {
        shape: { type, roundness: 12 },
        size: [60, 60],
        position: [50 + 74 * i, 90],
        fill: { color: '#34d399' },
        stroke: { color: '#ffffff', width: 4, opacity: 100 },
      })
    return work
  },
  Operatoren() {
    const work = add.rect(desk(), 'A', '#ffffff', [10, 10], [60, 60])
    // Order counts: the zigzag and the repeater come after the path and its stroke, which they are
    // to act on.
    return contents(
      work,
      'A',
      makeShapeItem('rect', { params: { size: [60, 40] } }),
      makeShapeItem('gstroke', { params: { width: 4, stops, start: [-30, 0], end: [30, 0] } }),
      makeShapeItem('zigzag', { params: { size: 4, points: 'smooth' } }),
      makeShapeItem('repeater', {
        params: { copies: 6, 'transform/position': [36, 12], 'transform/endOpacity': 10 },
      }),
    )
  },
  Verschneiden() {
    const work = add.rect(desk(), 'A', '#ffffff', [10, 10], [160, 90])
    // The rectangle spans -80 to 40 and the ellipse -10 to 90 across, so they overlap from -10 to
    // 40. Merging with 'exclude' leaves that overlap empty, and the gradient has to follow the
    // merge to fill its result.
    return contents(
      work,
      'A',
      makeShapeItem('rect', { params: { size: [120, 70], position: [-20, 0] } }),
      makeShapeItem('ellipse', { params: { size: [100, 100], position: [40, 0] } }),
      makeShapeItem('merge', { params: { mode: 'exclude' } }),
      makeShapeItem('gfill', { params: { stops, start: [-80, 0], end: [80, 0] } }),
    )
  },
  Masken() {
    const work = add.rect(desk(), 'A', '#f59e0b', [200, 120], [160, 90])
    // The circle is added first and keeps the middle of the rectangle; the square is then taken
    // out of it. The updates below rely on this order to tell the two masks apart.
    work.run('mask.add', { layerId: 'A', path: circle(55) })
    work.run('mask.add', {
      layerId: 'A',
      path: path([
        [-15, -15],
        [15, -15],
        [15, 15],
        [-15, 15],
      ]),
      mode: 'subtract',
    })
    const [first, second] = (
      work.layer('A').root.children.find(({ matchName }) => matchName === 'masks') as never as {
        children: { matchName: string }[]
      }
    ).children
    work.run('mask.update', { layerId: 'A', maskId: first!.matchName, patch: { feather: 12 } })
    // Widens the square hole by 8 on each side, from 15 to about 23 away from the middle.
    return work.run('mask.update', { layerId: 'A', maskId: second!.matchName, patch: { expansion: 8 } })
  },
  Spurmatte() {
    const work = stripes(desk())
    work.run('layer.precompose', { layerIds: [0, 1, 2, 3, 4, 5, 6, 7].map((i) => `B${i}`), name: 'Streifen' })
    // Precomposing leaves one layer, so the first is the stripes. It must be read before the text
    // is added, when there would be two to choose from.
    const [stripesLayer] = work.layers
    add.text(work, 'M', 'MATTE', { size: 90, weight: 900 })
    return work.run('layer.matte.set', { layerId: stripesLayer!.id, matte: { layerId: 'M', mode: 'alpha' } })
  },
  Text() {
    const work = add.text(
      desk(),
      'T',
      'Größe zählt',
      { size: 40, strokeColor: '#ff3b30', strokeWidth: 3 },
      [160, 40],
    )
    // Unlike the single line above, this text has a box and wraps at a width of 180.
    add.text(
      work,
      'B',
      'Ein Absatz im Rahmen, der von selbst umbricht.',
      { size: 18, align: 'justifyLeft', box: { w: 180, h: 90 } },
      [160, 125],
    )
    return work
  },
  Textanimator() {
    const work = add.text(desk(), 'T', 'Animator', { size: 56 })
    // A range selector with a rising ramp lets the values of the animator reach the letters to
    // different degrees along the word.
    const selector = makePropertyGroup('ts1', '', [
      makeProperty('kind', '', 'range'),
      makeProperty('shape', '', 'rampUp'),
    ])
    const animator = makePropertyGroup('ta1', '', [
      makePropertyGroup('selectors', '', [selector]),
      makePropertyGroup('properties', '', [
        makeProperty('position', '', [0, -50]),
        makeProperty('rotation', '', 40),
        makeProperty('blur', '', 3),
        makeProperty('fillColor', '', '#ff3b30'),
      ]),
    ])
    // Built by hand and appended to the text group. The names 'selectors', 'properties' and
    // 'animators' are what the tree is looked up by, so they have to stay as they are.
    work.doc = updateLayer(work.doc, work.compId, 'T', (layer) =>
      updateGroup(layer, 'text', (text) => ({
        ...text!,
        children: [...text!.children, makePropertyGroup('animators', '', [animator])],
      })),
    )
    return work
  },
  Stile() {
    // Three styles on one layer, so that shadow, bevel and outline have to work together. They are
    // told apart by group name, and _enabled is a number because the values are graphic values.
    const work = add.text(desk('#5b6472'), 'T', 'Stil', { size: 100, weight: 800, color: '#facc15' })
    put(work, 'T', 'styles', 'dropShadow', {
      _enabled: 1,
      color: '#000000',
      opacity: 80,
      angle: 120,
      distance: 10,
      size: 10,
      spread: 0,
    })
    put(work, 'T', 'styles', 'bevelEmboss', {
      _enabled: 1,
      style: 'inner',
      depth: 100,
      size: 8,
      angle: 120,
      altitude: 30,
      highlightColor: '#ffffff',
      highlightOpacity: 75,
      shadowColor: '#000000',
      shadowOpacity: 75,
    })
    return put(work, 'T', 'styles', 'stroke', {
      _enabled: 1,
      color: '#b91c1c',
      size: 4,
      opacity: 100,
      position: 'outside',
    })
  },
  Effekte() {
    const work = add.text(desk(), 'T', 'Weich', { size: 80 }, [160, 50])
    // For effects the group name is merely an id; _effectId selects what is done. The two layers
    // each get one, a blur above and a coloured shadow below.
    put(work, 'T', 'effects', 'fx1', { _effectId: 'blur', _enabled: 1, radius: 6 })
    add.text(work, 'S', 'Schatten', { size: 60 }, [160, 130])
    return put(work, 'S', 'effects', 'fx2', {
      _effectId: 'dropShadow',
      _enabled: 1,
      offsetX: 6,
      offsetY: 6,
      blur: 6,
      opacity: 100,
      color: '#3b82f6',
    })
  },
  Einstellungsebene() {
    const work = stripes(desk())
    // Moves the adjustment 80 to the right of the middle, so that its placement plays a part and
    // not just its effect.
    work
      .run('layer.new.adjustment', { layerId: 'A' })
      .run('prop.set', { layerId: 'A', path: 'transform/position', value: [240, 90] })
    return put(work, 'A', 'effects', 'fx1', { _effectId: 'blur', _enabled: 1, radius: 10 })
  },
  'Einstellungsebene über nichts'() {
    // No layer lies below, so the effect has nothing but the composition's background to work on.
    const work = desk().run('layer.new.adjustment', { layerId: 'A' })
    return put(work, 'A', 'effects', 'fx1', { _effectId: 'gradientRamp', _enabled: 1 })
  },
  Bewegungsunschärfe() {
    // A second run of the settings adds the blur to the size and background from desk. The phase
    // is minus half the angle, which puts the opening evenly around the moment shown.
    const work = desk().run('comp.settings', {
      motionBlur: { enabled: true, shutterAngle: 360, shutterPhase: -180, samples: 16 },
    })
    add.rect(work, 'A', '#f472b6', [50, 50], [0, 90])
    work.run('layer.switch', { layerId: 'A', switch: 'motionBlur', value: true })
    // Toggling at 0 keeps the starting place [0, 90] as the first key. To reach 3200 in two
    // seconds the square moves 1600 a second, so at even speed it is at 160, the middle of the
    // picture, at 0.1 seconds.
    work.run('prop.toggleAnimated', { layerId: 'A', path: 'transform/position', t: 0 })
    return work.run('prop.set', {
      layerId: 'A',
      path: 'transform/position',
      value: [3200, 90],
      t: 2 * SECOND,
    })
  },
  Übergeordnet() {
    const work = desk().run('layer.new.null', { layerId: 'N' })
    for (let i = 0; i < 5; i++) {
      add.rect(work, `C${i}`, '#38bdf8', [40, 20], [60 + 50 * i, 90])
      work.run('layer.parent.set', { layerId: `C${i}`, parentId: 'N' })
    }
    // Turned last, when the five rectangles already hang on the null, so that they swing round
    // with it as a row.
    return work.run('prop.set', { layerId: 'N', path: 'transform/rotation', value: 30 })
  },
}

interface SheetScene {
  name: string
  doc: GraphicDocument
  compId: string
}

/**
 * Builds everything anew on each call. The names serve as captions, React keys and keys of
 * results, so they must not repeat.
 */
export const sheetScenes = (): SheetScene[] =>
  Object.entries(SCENES).map(([name, make]) => {
    const { doc, compId } = make()
    return { name, doc, compId }
  })
