/*
 * Checks that a saved graphic survives reading: a sound one unchanged, a damaged one without an
 * exception, and an unreadable one as a counted loss. One document with many kinds of layers,
 * keys, masks and effects serves as material and is put through JSON, as a saved file would be.
 * The damage test then replaces one place after another and does with each result what a window
 * would do.
 */
import { expect, test } from 'vitest'
import { mendTimeline, PROJECT_VERSION } from '@/common/project'
import {
  asGraphicDocument,
  buildRenderFrame,
  findComp,
  getGraphicExportMeta,
  graphicFontSet,
  LAYER_STYLE_DEFS,
  layerTransformAt,
  supportedGraphicEffects,
} from '..'
import { Desk, SECOND } from '../testing'

const corner = [0, 0]
const triangle = {
  vertices: [corner, [100, 0], [100, 100]],
  inTangents: [corner, corner, corner],
  outTangents: [corner, corner, corner],
  closed: true,
}

/**
 * The order matters: later commands name layers that earlier ones make, and precomposing comes
 * last, when the solid already has its mask.
 */
const graphic = () =>
  new Desk()
    .run('layer.new.shape', { layerId: 'shape', shape: { type: 'star' } })
    .run('layer.new.text', { layerId: 'text', text: { content: 'Titel' } })
    .run('layer.new.solid', { layerId: 'area', color: '#ff0000' })
    .run('layer.new.null', { layerId: 'null' })
    .run('layer.parent.set', { layerId: 'text', parentId: 'null' })
    .run('text.animator.add', { layerIds: ['text'], properties: ['position'] })
    .run('mask.add', { layerId: 'area', path: triangle })
    .run('prop.toggleAnimated', { layerId: 'shape', path: 'transform/position' })
    .run('prop.set', { layerId: 'shape', path: 'transform/position', value: [10, 20], t: 2 * SECOND })
    .run('effect.add', { layerIds: ['text'], effectId: 'blur' })
    .run('layer.precompose', { layerIds: ['area'] })

const saved = (doc: unknown) => ({
  version: PROJECT_VERSION,
  tracks: [],
  editorExtensions: { graphicDocument: doc },
})

test('a sound graphic stays as it is, whatever is in it', () => {
  const work = graphic()
  // With each supported effect and layer style in it, the file holds their stored defaults too,
  // and mending must accept them all.
  for (const { id } of supportedGraphicEffects())
    work.run('effect.add', { layerIds: ['shape'], effectId: id })
  for (const { name } of LAYER_STYLE_DEFS)
    work.run('style.enable', { layerIds: ['text'], style: name, enabled: true })
  const file = saved(JSON.parse(JSON.stringify(work.doc)))
  expect(mendTimeline(file)).toMatchObject({ losses: {}, isWhole: true })
  // The very same object, not just an equal one: mending must not copy a file in which it finds
  // nothing wrong.
  expect(mendTimeline(file)!.timeline).toBe(file)
})

type Path = string[]
/**
 * Lists containers as well as leaves, the root first: {a: [1]} gives the empty path, a, and a with
 * 0.
 */
const pathsOf = (value: unknown, path: Path = []): Path[] =>
  typeof value === 'object' && value
    ? [path, ...Object.entries(value).flatMap(([key, inner]) => pathsOf(inner, [...path, key]))]
    : [path]

function withValue(value: unknown, [key, ...rest]: Path, other: unknown): unknown {
  if (key === undefined) return other
  // Copies only what lies along the path, so the sound document is there again for the next round.
  const copy = (Array.isArray(value) ? [...value] : { ...(value as object) }) as Record<string, unknown>
  copy[key] = withValue(copy[key], rest, other)
  return copy
}

/** Everything that a window asks of a graphic before it shows it. */
function open(file: unknown) {
  const doc = asGraphicDocument(mendTimeline(file)?.timeline.editorExtensions?.graphicDocument)
  graphicFontSet(doc)
  getGraphicExportMeta(doc)
  // Mending may have dropped the document; then there is nothing to draw, but the calls above must
  // still cope with that.
  for (const { id } of doc?.items ?? []) {
    buildRenderFrame(doc!, id, SECOND, { motionBlur: true })
    for (const layer of findComp(doc, id)?.layers ?? []) layerTransformAt(layer, SECOND)
  }
}

test('a graphic opens with anything else at any depth', () => {
  const doc = JSON.parse(JSON.stringify(graphic().doc))
  const others = [null, 7, 'x', true, [], {}, [null]]
  for (const [at, path] of pathsOf(doc).entries()) {
    // Each place gets one substitute, not all seven, to keep the number of runs down. They take
    // turns: place 9 gets the one at index 2, 'x'.
    const other = others[at % others.length]
    const damaged = saved(withValue(doc, path, other))
    expect(() => open(damaged), `${path.join('.')}: ${JSON.stringify(other)}`).not.toThrow()
  }
})

test('a graphic that can not be read is a loss, not an empty one', () => {
  // Items that are no list cost the whole graphic, which counts as one loss; null means that there
  // was none to lose.
  expect(mendTimeline(saved({ settings: {}, items: 'x' }))?.losses).toEqual({ Grafik: 1 })
  expect(mendTimeline(saved(null))?.losses).toEqual({})
})
