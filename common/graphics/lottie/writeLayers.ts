/*
 * Writes the layers of one composition as layers of the animation, with their transforms, masks,
 * timing and content. writeLayers walks the list and calls writeLayer, which asks contentOf first
 * and gives up on a layer without content. Everything shares one Writing, whose fonts and lost
 * sets are handed down and filled along the way. Many features are judged only at the layer's in
 * point. Track mattes are resolved last, because each cut layer needs a copy of its matte directly
 * above it.
 */
import { activeLayerEffects } from '../effects/instances'
import { MASK_MODES, type MaskMode } from '../evaluate/masks'
import { groupReader } from '../evaluate/transform'
import { isPathValue } from '../keys/morph'
import { isChanging } from '../keys/value'
import { timeRemapFromTiming } from '../layers/remap'
import { findTimeRemap, lastFrameTick, layerSourceTime, layerStretch } from '../layers/time'
import type { TextMeasurer } from '../layout/types'
import { findComp } from '../model/document'
import { childGroups, findGroup, findLeafProperty, leavesOf } from '../model/tree'
import type {
  FrameRate,
  GraphicCompBody,
  GraphicDocument,
  GraphicLayer,
  GraphicValue,
  Vec2,
} from '../model/types'
import { contentsOf, withMigratedContents } from '../shapes/legacy'
import { layerStylesAt } from '../styles/styles'
import { textAnimatorGroups } from '../text/animators'
import { hasIndents, textStyleAt } from '../text/style'
import { number, path } from './codecs'
import { TRANSFORM_VALUES } from './items'
import { BLEND_ORDER, MASK_LETTERS, MATTE_ORDER } from './modes'
import { withLettersAbove } from './outlined'
import { middleOf, writeText } from './text'
import type { LottieFont, LottieLayer, LottieMask, LottieTransform } from './types'
import { framesOf, writeValue } from './write'
import { writeShapes, writeValues } from './writeShapes'

/**
 * One of these is passed through all functions here; comp is the composition being written, while
 * doc is needed to look up the nested ones.
 */
interface Writing {
  doc: GraphicDocument
  comp: GraphicCompBody
  /** Of the whole animation, also where a composition in it has its own. */
  fps: FrameRate
  fonts: Map<string, LottieFont>
  measurer: TextMeasurer
  /** What the format can't hold, in words for the user. */
  lost: Set<string>
}

/**
 * Read once at the in point, with the composition's size as the fallback.
 */
const solidSize = (layer: GraphicLayer, comp: GraphicCompBody): Vec2 =>
  groupReader(findGroup(layer.root, 'contents'), layer.inPoint).pair('size', [comp.width, comp.height])

/** Where the middle of a layer lies in its own space there: areas and compositions begin at their corner. */
function originOf(layer: GraphicLayer | undefined, { doc, comp, measurer }: Writing): Vec2 {
  switch (layer?.kind) {
    case 'solid': {
      const [w, h] = solidSize(layer, comp)
      return [w / 2, h / 2]
    }
    // A composition that can't be found counts as having no size, so nothing is shifted.
    case 'precomp': {
      const inner = findComp(doc, layer.source?.compId)
      return [(inner?.width ?? 0) / 2, (inner?.height ?? 0) / 2]
    }
    // Text in a box needs no shift; other text is moved by its measured middle.
    case 'text': {
      const style = textStyleAt(layer, layer.inPoint)
      return style.box ? [0, 0] : middleOf(style, measurer)
    }
  }
  return [0, 0]
}

/**
 * Moves a point by a fixed offset; missing coordinates count as 0, and a third one is dropped.
 */
const shiftedBy =
  ([dx, dy]: Vec2) =>
  (value: GraphicValue): GraphicValue => {
    const [x = 0, y = 0] = value as readonly number[]
    return [x + dx, y + dy]
  }

/**
 * Only the vertices move. Tangents are left alone, which is right as long as they are relative to
 * their vertex.
 */
const shiftedPath =
  ([dx, dy]: Vec2) =>
  (value: GraphicValue): GraphicValue =>
    isPathValue(value)
      ? { ...value, vertices: value.vertices.map(([x, y]): Vec2 => [x + dx, y + dy]) }
      : value

/**
 * The anchor lies in the layer's own space and the position in its parent's, so each is shifted by
 * a different origin. A 200 by 100 solid with its anchor at 0, 0 gets 100, 50, and a child
 * positioned at 0, 0 in it gets 100, 50 too. Without a parent the position stays as it is.
 */
function transformOf(layer: GraphicLayer, writing: Writing): LottieTransform {
  const parent = writing.comp.layers.find(({ id }) => id === layer.parentId)
  return writeValues(findGroup(layer.root, 'transform'), TRANSFORM_VALUES, writing.fps, {
    anchor: shiftedBy(originOf(layer, writing)),
    position: shiftedBy(originOf(parent, writing)),
  })
}

/** Players turn a mask round only within the size of the picture; the first one says the same by its mode. */
const TURNED: Partial<Record<MaskMode, MaskMode>> = { add: 'subtract', subtract: 'add' }

const masksOf = (layer: GraphicLayer, writing: Writing): LottieMask[] =>
  childGroups(findGroup(layer.root, 'masks')).map((mask, index) => {
    const { fps } = writing
    // An unknown or missing mode counts as add.
    const mode = MASK_MODES.find((known) => known === findLeafProperty(mask, 'mode')?.value) ?? 'add'
    const valueIn = (name: string) => writeValue(findLeafProperty(mask, name), number, fps)
    const isInverted = Boolean(findLeafProperty(mask, 'inverted')?.value)
    // An inverted first mask with add is written as subtract with inv false. Later masks, and
    // modes that TURNED doesn't list, keep their mode and set inv.
    const turned = isInverted && index === 0 ? TURNED[mode] : undefined
    return {
      nm: mask.name,
      mode: MASK_LETTERS[turned ?? mode],
      inv: isInverted && !turned,
      pt: writeValue(findLeafProperty(mask, 'path'), path, fps, shiftedPath(originOf(layer, writing))),
      o: valueIn('opacity'),
      x: valueIn('expansion'),
      f: valueIn('feather'),
    }
  })

/** A composition stands still where its layer outlasts it, which players only know by a time remap. */
function heldAtEnd(layer: GraphicLayer, inner: GraphicCompBody) {
  // The remap is built from a layer cut to end at the inner composition's last frame. With a
  // stretch of 200, that frame comes twice its ticks after the start time. Layers that are
  // reversed, or end before the inner composition does, need none.
  const last = lastFrameTick(inner)
  const { startTime: inPoint, outPoint } = layer
  if (layerStretch(layer) <= 0 || layerSourceTime(layer, outPoint) <= inner.duration) return null
  return timeRemapFromTiming(
    { ...layer, inPoint, outPoint: inPoint + (last * layerStretch(layer)) / 100 },
    [],
  )
}

/** What each kind of layer says about itself; none for kinds that the format doesn't have. */
function contentOf(layer: GraphicLayer, writing: Writing): Partial<LottieLayer> | null {
  const { comp, doc, fonts, lost } = writing
  switch (layer.kind) {
    case 'shape': {
      const contents = contentsOf(withMigratedContents(layer))
      return { ty: 4, shapes: contents ? writeShapes(contents, true, writing.fps, lost) : [] }
    }
    case 'text':
      if (textAnimatorGroups(layer).length > 0) lost.add('Textanimatoren')
      if (hasIndents(textStyleAt(layer, layer.inPoint))) lost.add('Einzüge und Absatzabstände')
      return { ty: 5, t: writeText(layer, writing.fps, fonts, writing.measurer) }
    case 'solid': {
      if (layer.source?.image) {
        lost.add('Bilder')
        return null
      }
      if (layer.source?.radius) lost.add('runde Ecken von Farbflächen')
      const look = findGroup(layer.root, 'contents')
      // Size and colour are written as single values from the in point, so their movement can't be
      // carried over.
      if (look && leavesOf(look).some(isChanging)) lost.add('bewegte Farben und Größen von Farbflächen')
      const [sw, sh] = solidSize(layer, comp)
      const colour = groupReader(look, layer.inPoint).read('color')
      return { ty: 1, sw, sh, sc: String(colour ?? layer.source?.color ?? '#808080') }
    }
    case 'null':
      return { ty: 3 }
    case 'precomp': {
      const inner = findComp(doc, layer.source?.compId)
      if (!inner) return null
      // A remap set on the layer itself wins over the one that only holds the last frame.
      const remap = findTimeRemap(layer) ?? heldAtEnd(layer, inner)
      return {
        ty: 0,
        refId: layer.source!.compId,
        w: inner.width,
        h: inner.height,
        ...(remap && { tm: writeValue(remap, number, writing.fps) }),
      }
    }
  }
  // Kinds without a case above end up here and are left out of the animation.
  lost.add('Einstellungsebenen')
  return null
}

function writeLayer(layer: GraphicLayer, writing: Writing): LottieLayer | null {
  const { comp, fps, lost } = writing
  const content = contentOf(layer, writing)
  if (!content) return null
  if (activeLayerEffects(layer, layer.inPoint).length > 0) lost.add('Effekte')
  if (layerStylesAt(layer, layer.inPoint).length > 0) lost.add('Ebenenstile')
  if (layer.switches.motionBlur && comp.motionBlur?.enabled) lost.add('bewegungsunscharfe Ebenen')
  // A mode that isn't in the list gives -1, is reported, and is written as 0 below.
  const blend = BLEND_ORDER.indexOf(layer.blendMode)
  if (blend < 0) lost.add('einige Mischmodi')
  const hasSolo = comp.layers.some(({ switches }) => switches.solo)
  // One solo layer anywhere in the composition hides all those that aren't solo.
  const isHidden = !layer.switches.visible || (hasSolo && !layer.switches.solo)
  const masks = masksOf(layer, writing)
  // Numbers are places in the full list plus 1, the same rule as for ind below, so links still fit
  // when some layers are left out.
  const parent = comp.layers.findIndex(({ id }) => id === layer.parentId)
  return {
    ddd: 0,
    ind: comp.layers.indexOf(layer) + 1,
    nm: layer.name,
    sr: (layer.stretch ?? 100) / 100,
    ks: transformOf(layer, writing),
    ip: framesOf(layer.inPoint, fps),
    op: framesOf(layer.outPoint, fps),
    st: framesOf(layer.startTime, fps),
    bm: Math.max(0, blend),
    ...(parent >= 0 && { parent: parent + 1 }),
    ...(isHidden && { hd: true }),
    ...(masks.length > 0 && { hasMask: true, masksProperties: masks }),
    ...content,
  }
}

/** The layers of a composition. A layer that cuts another must stand right above it, so each gets its own copy. */
export function writeLayers(writing: Writing): LottieLayer[] {
  const { layers } = writing.comp
  const cutting = new Set(layers.map(({ trackMatte }) => trackMatte?.layerId))
  const leading = new Set(layers.map(({ parentId }) => parentId))
  // Copies are numbered after the layers: with 5 layers, the first copy gets 6 and no number is
  // used twice.
  let copies = layers.length
  const nextNumber = () => ++copies
  return layers.flatMap((layer): LottieLayer[] => {
    // This runs before the layer may be dropped, so what it loses is reported either way.
    const written = writeLayer(layer, writing)
    // What hangs on a cutting layer still needs it.
    if (!written || (cutting.has(layer.id) && !leading.has(layer.id))) return []
    // A cutting layer that is also a parent stays, but hidden, so its children keep its transform.
    const own = cutting.has(layer.id) ? { ...written, hd: true } : written
    const { trackMatte } = layer
    const source = layers.find(({ id }) => id === trackMatte?.layerId)
    const matte = source && writeLayer(source, writing)
    // One layer may become several parts, which draw their extra numbers from the same counter.
    const parts = withLettersAbove(own, nextNumber)
    if (!matte) return parts
    // A matte cuts even when its own layer is hidden, so the copy must not inherit hd.
    const { hd: _, ...shown } = matte
    // Each part gets its own matte copy right above it: three parts become six layers. The first
    // mode in MATTE_ORDER is written as 1.
    return parts.flatMap((part) => [
      { ...shown, ind: nextNumber(), td: 1 },
      { ...part, tt: MATTE_ORDER.indexOf(trackMatte!.mode) + 1 },
    ])
  })
}
