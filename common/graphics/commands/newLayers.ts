/*
 * Builds the commands that put a new layer into a composition. newLayer holds what they share: it
 * checks the common parameters and then those of the kind, lets a make function build the layer,
 * sets id, name and position and inserts the result. The checks take unknown input, since
 * descriptions may come from outside, and make relies on them having passed. Default names are
 * numbered by how many similar layers the composition already has.
 */
import { clipText, isNumber, isRecord } from '@/common/basics'
import { nextNumbered } from '@/common/names'
import { LAYER_KIND_LABELS, makeGraphicLayer } from '../layers/create'
import { isFilledText, isHexColor, isNumberList } from '../model/checks'
import { compsWithin, findComp } from '../model/document'
import { makeGraphicId } from '../model/ids'
import { updatePropertyAt } from '../model/tree'
import type {
  GraphicCompBody,
  GraphicDocument,
  GraphicLayer,
  GraphicLeaf,
  LayerKind,
  TextSource,
} from '../model/types'
import { buildShapeContents, leavesOfSpec, type ShapeSpec } from '../shapes/build'
import { SHAPE_KINDS } from '../shapes/kinds'
import { withContents } from '../shapes/legacy'
import { isValidTextSource } from '../text/fields'
import { checkComp, layerExists } from './guards'
import { command, type GraphicChange, type Needs, type Unchecked } from './registry'
import { insertLayer } from './updates'

interface NewLayerParams {
  compId: string
  /**
   * Lets the caller choose the id and so know it beforehand; without it one is generated.
   */
  layerId?: string
  name?: string
  position?: readonly number[]
}

type Check<Params> = (doc: GraphicDocument, params: Unchecked<NewLayerParams & Params>) => Needs

/**
 * null and undefined both count as missing.
 */
const isMissingOr = (check: (value: unknown) => boolean, value: unknown) => value == null || check(value)

const isPair = (value: unknown) => isNumberList(value, 2)
const isSize = (value: unknown) => isNumberList(value, 2) && value.every((side) => side >= 0)
const isOpacity = (value: unknown) => isNumber(value) && value >= 0 && value <= 100

const SHAPES = ['rect', 'ellipse', 'star', 'polygon', 'path']

const isPaint = (value: unknown) =>
  isRecord(value) &&
  isMissingOr(isHexColor, value.color) &&
  isMissingOr(isOpacity, value.opacity) &&
  isMissingOr((width) => isNumber(width) && width >= 0, value.width)

/** Whether a shape can be built from a description that came from outside. */
export function isShapeDescription(shape: unknown): boolean {
  if (!isRecord(shape) || !SHAPES.includes(shape.type as string)) return false
  const isPoints = (value: unknown) => Array.isArray(value) && value.every(isPair)
  // A path needs at least one vertex; for other shapes the vertices are not looked at.
  if (shape.type === 'path' && !(isPoints(shape.vertices) && (shape.vertices as unknown[]).length > 0))
    return false
  // What is missing passes. points must lie between 3 and 1000, so 2 is refused and 3 accepted,
  // and neither innerRatio nor roundness may be negative.
  return (
    ['inTangents', 'outTangents'].every((name) => isMissingOr(isPoints, shape[name])) &&
    isMissingOr((count) => isNumber(count) && count >= 3 && count <= 1000, shape.points) &&
    ['innerRatio', 'roundness'].every((name) =>
      isMissingOr((size) => isNumber(size) && size >= 0, shape[name]),
    )
  )
}

export const isShapeSpec = ({ size, position, fill, stroke }: Unchecked<ShapeSpec>): boolean =>
  isMissingOr(isSize, size) &&
  isMissingOr(isPair, position) &&
  isMissingOr(isPaint, fill) &&
  isMissingOr(isPaint, stroke)

/** A name that tells layers of one kind apart: "Rechteck 3". */
export const nextLayerName = (
  { layers }: Pick<GraphicCompBody, 'layers'>,
  label: string,
  isAlike: (layer: GraphicLayer) => boolean,
): string => nextNumbered(label, layers, layers.filter(isAlike).length + 1)

/**
 * undefined keeps the value that the layer was made with.
 */
const setValue = (
  layer: GraphicLayer,
  path: string,
  value: GraphicLeaf['value'] | undefined,
): GraphicLayer =>
  value === undefined ? layer : updatePropertyAt(layer, path, (leaf) => ({ ...leaf, value }))

/**
 * make also receives the id that the layer will bear, because the contents of a shape are built
 * with it, and the document, from which a precomp takes its name.
 */
const newLayer = <Params extends object>(
  kind: LayerKind,
  label: string,
  check: Check<Params>,
  make: (comp: GraphicCompBody, params: Params, id: string, doc: GraphicDocument) => GraphicLayer,
): GraphicChange =>
  command<NewLayerParams & Params>({
    id: `layer.new.${kind}`,
    label,
    // The id must be free in the whole document, not just in this composition. null is refused as
    // an id, while for the name it counts as missing.
    enabled: (doc, _view, params) => [
      () => checkComp(doc, params.compId),
      () => params.layerId === undefined || isFilledText(params.layerId),
      () => !layerExists(doc, params.layerId) || 'ID bereits vergeben',
      () => isMissingOr(isFilledText, params.name) && isMissingOr(isPair, params.position),
      () => check(doc, params),
    ],
    run(doc, params) {
      // enabled has already found this composition, so the lookup is taken to succeed.
      const comp = findComp(doc, params.compId)!
      const id = params.layerId ?? makeGraphicId('layer')
      const made = make(comp, params, id, doc)
      // id and name stand after the spread and so win over what make has set.
      const layer = { ...made, id, name: params.name ?? made.name }
      return insertLayer(doc, params.compId, setValue(layer, 'transform/position', params.position))
    },
  })

const always = () => true

/**
 * Serves the kinds that have no parameters of their own and need just a numbered name.
 */
const plain = (kind: LayerKind) => (comp: GraphicCompBody) =>
  makeGraphicLayer(kind, {
    comp,
    name: nextLayerName(comp, LAYER_KIND_LABELS[kind], (layer) => layer.kind === kind),
  })

interface SolidParams {
  color?: string
  size?: readonly number[]
  image?: string
  radius?: number
}

const newSolid = newLayer<SolidParams>(
  'solid',
  'Neue Farbfläche',
  (_doc, { color, size, image, radius }) =>
    isMissingOr(isHexColor, color) &&
    isMissingOr(isSize, size) &&
    isMissingOr(isFilledText, image) &&
    isMissingOr((value) => isNumber(value) && value >= 0, radius),
  (comp, { color = '#808080', size, image, radius }) => {
    // A missing image is left out of source, and so is a radius of 0. Images count together with
    // plain solids: beside two solids, the number handed on for a first image is 3.
    const layer = makeGraphicLayer('solid', {
      comp,
      name: nextLayerName(comp, image ? 'Bild' : LAYER_KIND_LABELS.solid, ({ kind }) => kind === 'solid'),
      source: { color, ...(image && { image }), ...(radius && { radius }) },
    })
    return setValue(layer, 'contents/size', size)
  },
)

/**
 * The description of the shape is tested first and has a message of its own; bad size, position or
 * paint is refused with plain false.
 */
const newShape = newLayer<ShapeSpec>(
  'shape',
  'Neue Formebene',
  (_doc, params) => (isShapeDescription(params.shape) ? isShapeSpec(params) : 'Ungültige Form'),
  (comp, spec, layerId) => {
    const { shape } = spec
    const label = SHAPE_KINDS[shape.type as 'rect'].label
    const layer = makeGraphicLayer('shape', {
      comp,
      name: nextLayerName(comp, label, ({ source }) => source?.shape?.type === shape.type),
      source: { shape },
    })
    return withContents(layer, buildShapeContents(shape, { layerId, moved: leavesOfSpec(spec) }))
  },
)

const newText = newLayer<{ text?: TextSource }>(
  'text',
  'Neue Textebene',
  (_doc, { text }) => isMissingOr((source) => isRecord(source) && isValidTextSource(source), text),
  (comp, { text = {} }) => {
    const layer = makeGraphicLayer('text', { comp, source: { text } })
    // The text itself names the layer, clipped to 40. When that leaves nothing, a numbered name
    // steps in.
    const words = clipText(text.content, 40)
    return { ...layer, name: words || nextLayerName(comp, 'Text', ({ kind }) => kind === 'text') }
  },
)

/**
 * Compositions must not nest in a circle. If A contains B, adding A to B is refused because B is
 * among the compositions within A, and adding B to B is refused as well.
 */
const newPrecomp = newLayer<{ sourceCompId: string }>(
  'precomp',
  'Neue Ebene aus Komposition',
  (doc, { compId, sourceCompId }) => [
    () => checkComp(doc, sourceCompId),
    () =>
      (sourceCompId !== compId && !compsWithin(doc, sourceCompId as string).has(compId as string)) ||
      'Eine Komposition kann sich nicht selbst enthalten',
  ],
  (comp, { sourceCompId }, _id, doc) =>
    makeGraphicLayer('precomp', {
      comp,
      name: doc.items.find(({ id }) => id === sourceCompId)?.name,
      source: { compId: sourceCompId },
    }),
)

export const newLayerCommands: readonly GraphicChange[] = [
  newSolid,
  newShape,
  newText,
  newLayer('null', 'Neues Null-Objekt', always, plain('null')),
  newLayer('adjustment', 'Neue Einstellungsebene', always, plain('adjustment')),
  newPrecomp,
]
