/*
 * Makes new layers with their whole property tree. The source is settled first, since the contents
 * of shapes, solids and texts are built from it; then the groups are put together under one root.
 * Properties have a fixed name, by which paths such as transform/opacity find them, and a German
 * label.
 */
import { finerThanHd } from '@/common/geometry'
import { makeGraphicId } from '../model/ids'
import { makeProperty, makePropertyGroup } from '../model/tree'
import type { GraphicCompBody, GraphicGroup, GraphicLayer, LayerKind, LayerSource } from '../model/types'
import { buildShapeContents } from '../shapes/build'
import { STYLES_GROUP, takesLayerStyles } from '../styles/styles'
import { TEXT_FIELD_LABELS, textFieldProperties } from '../text/fields'

export const LAYER_KIND_LABELS: Readonly<Record<LayerKind, string>> = {
  shape: 'Form',
  text: 'Text',
  solid: 'Farbfläche',
  null: 'Null',
  precomp: 'Vorkomposition',
  adjustment: 'Einstellungsebene',
}

const DEFAULT_SOLID = '#808080'
/** A text layer starts with a word, so that there is something to see and to click; its size is that in HD. */
const NEW_TEXT = { content: 'Text', font: 'Inter', size: 72, color: '#ffffff', weight: 400 }

/**
 * What the caller may choose about a new layer; anything left out gets a default.
 */
interface NewLayer {
  /**
   * The size places the layer and measures a solid, the duration sets where the layer ends.
   */
  comp: Pick<GraphicCompBody, 'width' | 'height' | 'duration'>
  name?: string
  source?: LayerSource
  /** Derives the identifiers of a shape's contents, so that the same layer can be built again. */
  contentsId?: string
  /** The single shape of older documents instead of items. */
  legacyContents?: boolean
}

const legacyContents = () =>
  makePropertyGroup('contents', 'Inhalt', [
    makeProperty('size', 'Größe', [200, 200]),
    makePropertyGroup('fill', 'Fläche', [
      makeProperty('color', 'Farbe', '#ffffff'),
      makeProperty('opacity', 'Deckkraft', 100),
    ]),
    makePropertyGroup('stroke', 'Kontur', [
      makeProperty('color', 'Farbe', '#000000'),
      makeProperty('width', 'Breite', 0),
      makeProperty('opacity', 'Deckkraft', 100),
      makeProperty('cap', 'Linienende', 'butt'),
    ]),
    makePropertyGroup('trim', 'Pfade trimmen', [
      makeProperty('start', 'Anfang', 0),
      makeProperty('end', 'Ende', 100),
      makeProperty('offset', 'Versatz', 0),
    ]),
  ])

/**
 * The source comes as an argument of its own because the one in the layer options lacks the
 * defaults for text.
 */
type Contents = (layer: NewLayer, source: LayerSource) => GraphicGroup

/**
 * Kinds that are missing here, such as null and precomp, get no group of contents.
 */
const CONTENTS: Partial<Record<LayerKind, Contents>> = {
  // Without a shape in the source it becomes a rectangle; the legacy form ignores both the shape
  // and contentsId.
  shape: (layer, { shape }) =>
    layer.legacyContents
      ? legacyContents()
      : buildShapeContents(shape ?? { type: 'rect' }, { layerId: layer.contentsId }),
  // The size is taken from the composition once, when the layer is made.
  solid: ({ comp }, { color }) =>
    makePropertyGroup('contents', 'Inhalt', [
      makeProperty('size', 'Größe', [comp.width, comp.height]),
      makeProperty('color', 'Farbe', color ?? DEFAULT_SOLID),
    ]),
  text: (_, { text }) =>
    makePropertyGroup(
      'text',
      'Text',
      textFieldProperties(text).map(([field, value]) => makeProperty(field, TEXT_FIELD_LABELS[field], value)),
    ),
}

/**
 * The anchor is at the origin and the position in the middle: [960, 540] in a composition of 1920
 * by 1080.
 */
const transform = ({ width, height }: NewLayer['comp']) =>
  makePropertyGroup('transform', 'Transformation', [
    makeProperty('anchor', 'Ankerpunkt', [0, 0]),
    makeProperty('position', 'Position', [width / 2, height / 2]),
    makeProperty('scale', 'Skalierung', [100, 100]),
    makeProperty('rotation', 'Drehung', 0),
    makeProperty('opacity', 'Deckkraft', 100),
  ])

function sourceOf(kind: LayerKind, { source, comp }: NewLayer): LayerSource | undefined {
  // Other kinds keep the source as given, and without one the layer has no source field at all.
  if (kind !== 'text') return source
  // Fields that are null or undefined are dropped, or they would overwrite the defaults below; a 0
  // stays.
  const given = Object.entries(source?.text ?? {}).filter(([, value]) => value != null)
  // Scales the default size alone; a size that the caller gives is spread in later and taken as it
  // is.
  const size = NEW_TEXT.size * finerThanHd(comp)
  return { ...source, text: { ...NEW_TEXT, size, ...Object.fromEntries(given) } }
}

/** A layer as long as its composition, in the middle of it. */
export function makeGraphicLayer(kind: LayerKind, options: NewLayer): GraphicLayer {
  const { comp, name = LAYER_KIND_LABELS[kind] } = options
  // The same completed source feeds the contents and is stored on the layer, so the two start out
  // in agreement.
  const source = sourceOf(kind, options)
  const contents = CONTENTS[kind]?.(options, source ?? {})
  // The transform comes first, and the tests for layers read it as the first child of the root.
  const children = [transform(comp), ...(contents ? [contents] : []), makePropertyGroup('masks', 'Masken')]
  if (kind !== 'null') children.push(makePropertyGroup('effects', 'Effekte'))
  if (takesLayerStyles(kind)) children.push(makePropertyGroup(STYLES_GROUP, 'Ebenenstile'))
  return {
    id: makeGraphicId('layer'),
    name,
    kind,
    inPoint: 0,
    outPoint: comp.duration,
    startTime: 0,
    switches: { visible: true, solo: false, locked: false, shy: false, fx: true },
    blendMode: 'normal',
    trackMatte: null,
    parentId: null,
    root: makePropertyGroup('root', 'Ebene', children),
    label: 0,
    ...(source && { source }),
  }
}
