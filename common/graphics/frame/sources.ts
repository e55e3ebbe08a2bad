import { clamp, keptFor, listIn } from '@/common/basics'
import { contentsFacts, evaluateShapeContents, MOST_IN_PICTURE } from '../evaluate/contents'
import { groupReader } from '../evaluate/transform'
import { propertyValueAt } from '../keys/value'
import { lastFrameTick, layerSourceFrame, layerSourceTime } from '../layers/time'
import { finiteOr } from '../model/checks'
import { findComp } from '../model/document'
import { findGroup, isPropertyGroup } from '../model/tree'
import type {
  GraphicCompBody,
  GraphicDocument,
  GraphicGroup,
  GraphicLayer,
  GraphicProperty,
} from '../model/types'
import { itemKind } from '../shapes/item'
import { contentsOf, withMigratedContents } from '../shapes/legacy'
import { textAnimatorsAt } from '../text/animators'
import { textStyleAt } from '../text/style'
import { hashString53 } from './hash'
import type { CompFrame, FrameSource, ShapeSource, SolidSource } from './types'

/** Precompositions deeper than this are not drawn. */
export const MAX_PRECOMP_DEPTH = 16

export interface FrameMode {
  /** Whether motion blur is drawn. */
  blur: boolean
  /** How far this frame lies beside the one that is being blurred, in ticks. */
  off: number
  /** Not more moments of a blurred movement than these. */
  mostSamples?: number
  /** How many layers the picture may still have, with all that lie in others: those multiply, too. */
  room: { layers: number }
}

const MOST_LAYERS = 20_000
export const newRoom = () => ({ layers: MOST_LAYERS })

export type BuildFrame = (
  doc: GraphicDocument,
  compId: string,
  comp: GraphicCompBody,
  tick: number,
  depth: number,
  chain: readonly string[],
  mode: FrameMode,
) => CompFrame

export const emptyFrame = (comp?: Pick<GraphicCompBody, 'width' | 'height'> | null): CompFrame => ({
  width: comp?.width ?? 0,
  height: comp?.height ?? 0,
  background: 'transparent',
  layers: [],
})

function solidAt(layer: GraphicLayer, comp: GraphicCompBody, t: number): SolidSource {
  const { read } = groupReader(findGroup(layer.root, 'contents'), t)
  const color = read('color')
  const [w, h] = listIn(read('size'))
  const { source } = layer
  return {
    kind: 'solid',
    color: typeof color === 'string' ? color : (source?.color ?? '#808080'),
    size: [finiteOr(w, comp.width), finiteOr(h, comp.height)],
    ...(source?.image && { image: source.image, radius: finiteOr(source.radius, 0) }),
  }
}

/** Items are told apart by where they are, not by their ids: copies look the same. */
const signature = (entry: GraphicProperty): unknown =>
  isPropertyGroup(entry)
    ? [itemKind(entry) ? '' : entry.matchName, entry.children.map(signature)]
    : [entry.matchName, entry.keys.length > 0 ? '' : entry.value]

const stillKey = keptFor((contents: GraphicGroup) => hashString53(JSON.stringify(signature(contents))))

/** A text that is the same for contents that look the same at their times. */
function shapeSourceKey(contents: GraphicGroup, t: number): string {
  let key = stillKey(contents)
  const { animated, wiggles } = contentsFacts(contents)
  if (animated.length > 0) key += `|${JSON.stringify(animated.map((leaf) => propertyValueAt(leaf, t)))}`
  return wiggles ? `${key}|t=${t}` : key
}

const NO_SHAPES: ShapeSource = { kind: 'shape', draws: [], key: '' }

/** What each layer may have of the copies of a picture: only where they make too many together, less than all. */
const copiesEach = keptFor((comp: GraphicCompBody): number => {
  const contents = comp.layers.flatMap((layer) => contentsOf(withMigratedContents(layer)) ?? [])
  const repeating = contents.filter((one) => contentsFacts(one).repeats)
  let room = MOST_IN_PICTURE
  const isEnough = repeating.every((one) => {
    // They may become any number.
    if (contentsFacts(one).animated.some(({ matchName }) => matchName === 'copies')) return false
    for (const { paths } of evaluateShapeContents(one, 0)) room -= paths.length
    return room >= 0
  })
  return isEnough ? MOST_IN_PICTURE : Math.floor(MOST_IN_PICTURE / repeating.length)
})

function shapeAt(layer: GraphicLayer, comp: GraphicCompBody, t: number): ShapeSource {
  const contents = contentsOf(withMigratedContents(layer))
  if (!contents) return NO_SHAPES
  const key = shapeSourceKey(contents, t)
  // Only a picture that nobody has kept needs the outlines.
  let draws: ShapeSource['draws'] | undefined
  return {
    kind: 'shape',
    key,
    get draws() {
      return (draws ??= evaluateShapeContents(contents, t, copiesEach(comp)))
    },
  }
}

/** What a precomposition shows, also between two frames while something is blurred. */
function nestedTick(
  layer: GraphicLayer,
  source: GraphicCompBody,
  tick: number,
  { fps }: GraphicCompBody,
  off: number,
) {
  if (off === 0) return { tick: layerSourceFrame(layer, tick, source, fps), off: 0 }
  const base = tick - off
  const baseFrame = layerSourceFrame(layer, base, source, fps)
  const way = Math.round(layerSourceTime(layer, tick) - layerSourceTime(layer, base))
  const nested = clamp(baseFrame + way, 0, lastFrameTick(source))
  return { tick: nested, off: nested - baseFrame }
}

export function layerRenderSource(
  doc: GraphicDocument,
  comp: GraphicCompBody,
  layer: GraphicLayer,
  tick: number,
  depth: number,
  chain: readonly string[],
  mode: FrameMode,
  build: BuildFrame,
): FrameSource {
  switch (layer.kind) {
    case 'solid':
      return solidAt(layer, comp, tick)
    case 'shape':
      return shapeAt(layer, comp, tick)
    case 'text': {
      const animators = textAnimatorsAt(layer, tick)
      return { kind: 'text', doc: textStyleAt(layer, tick), ...(animators.length > 0 && { animators }) }
    }
    case 'precomp': {
      const id = layer.source?.compId
      const source = findComp(doc, id)
      if (!id || !source || depth >= MAX_PRECOMP_DEPTH || chain.includes(id))
        return { kind: 'precomp', frame: emptyFrame(source) }
      const nested = nestedTick(layer, source, tick, comp, mode.off)
      const inner = mode.off === 0 ? mode : { ...mode, blur: false, off: nested.off }
      return { kind: 'precomp', frame: build(doc, id, source, nested.tick, depth + 1, chain, inner) }
    }
    default:
      return { kind: layer.kind === 'adjustment' ? 'adjustment' : 'null' }
  }
}
