/*
 * Turns the stored layers of one Lottie composition into graphic layers. Each layer is first read
 * by itself: a builder chosen by its type makes the content, then transform, masks, times and
 * switches are laid over it. Parents and mattes are linked only in a second pass, because a link
 * needs the id of a finished layer that may stand anywhere in the list. Along with each layer
 * travels an origin, by which its anchor, its mask outlines and the positions of its children are
 * shifted. Features that are left out are noted by name in a set shared by the whole reading.
 */
import type { MaskMode } from '../evaluate/masks'
import { makeKey } from '../keys/key'
import { makeGraphicLayer } from '../layers/create'
import { makeMaskGroup } from '../layers/mask'
import { TIME_REMAP } from '../layers/time'
import type { TextMeasurer } from '../layout/types'
import {
  findGroup,
  makeProperty,
  makePropertyGroup,
  movedLeaf,
  replaceEntry,
  updateGroup,
  updatePropertyAt,
} from '../model/tree'
import type {
  BezierPath,
  FrameRate,
  GraphicCompBody,
  GraphicKey,
  GraphicLayer,
  TextSource,
  Vec2,
} from '../model/types'
import { withContents } from '../shapes/legacy'
import { textStyleAt } from '../text/style'
import { number, path } from './codecs'
import { withEnds } from './ends'
import { TRANSFORM_VALUES } from './items'
import { BLEND_ORDER, MASK_LETTERS, MATTE_ORDER } from './modes'
import { withWholeTexts } from './outlined'
import { readValue, ticksOf } from './read'
import { readShapes, withStored } from './readShapes'
import { middleOf, readText } from './text'
import type { LottieAsset, LottieFont, LottieLayer, LottieMask } from './types'

/**
 * What the readers of one composition share. Of all this only `lost` is written to.
 */
export interface Reading {
  comp: GraphicCompBody
  assets: ReadonlyMap<string, LottieAsset>
  /** The compositions made of assets, by the assets' ids. */
  comps: ReadonlyMap<string, { id: string; width: number; height: number }>
  fonts: readonly LottieFont[]
  measurer: TextMeasurer
  lost: Set<string>
}

/**
 * A layer on its way through the two passes. The origin must stay with it until the second one,
 * where children need that of their parent.
 */
interface Content {
  layer: GraphicLayer
  /** Where the layer's middle lies in its own space there. */
  origin: Vec2
}

const NOWHERE: Vec2 = [0, 0]

/**
 * Takes only pictures embedded as data URIs. In "data:image/svg+xml" the pattern captures "svg",
 * since `\w` stops at the plus sign. Null makes the caller drop the layer.
 */
function pictureOf(stored: LottieLayer, { assets, comp, lost }: Reading): Content | null {
  const asset = assets.get(stored.refId ?? '')
  const { w = comp.width, h = comp.height } = asset ?? {}
  const [, kind] = /^data:image\/(\w+)/i.exec(asset?.p ?? '') ?? []
  // A drawing can keep the window busy for as long as it likes.
  if (!asset || !kind || /^svg/i.test(kind)) {
    lost.add(kind ? 'Zeichnungen (SVG)' : 'Bilder außerhalb der Datei')
    return null
  }
  const layer = makeGraphicLayer('solid', { comp, name: stored.nm, source: { image: asset.p, radius: 0 } })
  const sized = updatePropertyAt(layer, 'contents/size', (leaf) => ({ ...leaf, value: [w, h] }))
  return { layer: sized, origin: [w / 2, h / 2] }
}

/**
 * A solid without a size of its own fills the composition, and one without a colour is black.
 */
function solidOf({ nm, sw, sh, sc }: LottieLayer, { comp }: Reading): Content {
  const [w, h] = [sw ?? comp.width, sh ?? comp.height]
  const layer = makeGraphicLayer('solid', { comp, name: nm, source: { color: sc ?? '#000000' } })
  return {
    layer: updatePropertyAt(layer, 'contents/size', (leaf) => ({ ...leaf, value: [w, h] })),
    origin: [w / 2, h / 2],
  }
}

/**
 * Builds the layer from the first version of the text, then gives keys to just those fields in
 * which the versions differ. No stored version at all reads like a single empty one.
 */
function textOf({ nm, t }: LottieLayer, { comp, fonts, measurer, lost }: Reading): Content {
  const versions = t?.d?.k ?? []
  const stored = versions[0]?.s ?? {}
  if (t?.a?.length) lost.add('Textanimatoren')
  const layerOf = (text: TextSource) => makeGraphicLayer('text', { comp, name: nm, source: { text } })
  const text = readText(stored, fonts)
  // Read back from a built layer, so that fields the source leaves out have their resolved values
  // and can be compared between versions.
  const style = textStyleAt(layerOf(text), 0)
  const { ascent } = fonts.find(({ fName }) => fName === stored.f) ?? {}
  const origin = middleOf(style, measurer, stored.ps, ascent)

  const styles = versions.map(({ s = {} }) => {
    const version = textStyleAt(layerOf(readText(s, fonts)), 0)
    // Its first line stays where it is there, its middle here.
    const raised = version.box ? 0 : middleOf(version, measurer)[1] - origin[1]
    // With a line height of 40, going from one line to three moves the middle down by (3 - 1) / 2
    // * 40 = 40, so the shift is lowered by 40 to hold the first line in place. Framed texts need
    // none of this.
    return { ...version, baselineShift: version.baselineShift - raised }
  })
  // Compares by identity, which works as long as the listed fields hold plain strings and numbers.
  const changed = VERSIONED.filter((field) => new Set(styles.map((one) => one[field])).size > 1)
  // `readText` omits what is unset, such as a tracking of 0. Naming the changed fields in the
  // source gives each a starting value before its keys are set.
  const first = Object.fromEntries(changed.map((field) => [field, style[field]]))
  const layer = changed.reduce(
    (next, field) => {
      const keys = versions.map(({ t: frame = 0 }, index): GraphicKey => {
        const key = makeKey(ticksOf(frame, comp.fps), styles[index]![field])
        // A stored version replaces the one before at once, so nothing may blend between two keys.
        return { ...key, inInterp: 'hold', outInterp: 'hold' }
      })
      return updatePropertyAt(next, `text/${field}`, (leaf) => ({ ...leaf, keys }))
    },
    layerOf({ ...text, ...first }),
  )
  return { layer, origin }
}

/** What a later version of a text may have of its own. */
const VERSIONED = [
  ...(['content', 'size', 'color', 'font', 'weight', 'tracking', 'leading', 'baselineShift'] as const),
  ...(['strokeColor', 'strokeWidth'] as const),
]

/**
 * A reference to a composition that isn't known gives null, and the layer is dropped.
 */
function precompOf(stored: LottieLayer, { comp, comps }: Reading): Content | null {
  const inner = comps.get(stored.refId ?? '')
  if (!inner) return null
  const layer = makeGraphicLayer('precomp', { comp, name: stored.nm, source: { compId: inner.id } })
  const remap = readValue(stored.tm, number, comp.fps)
  // The stored value or keys override the 0 given here. Without a stored remapping the leaf is
  // thrown away and the layer keeps its plain time.
  const leaf = { ...makeProperty(TIME_REMAP, 'Zeitverzerrung', 0), ...remap }
  return {
    layer: remap ? replaceEntry(layer, null, leaf) : layer,
    origin: [inner.width / 2, inner.height / 2],
  }
}

/**
 * Null stands for a layer that can't be shown. The caller keeps its place in the list, so the
 * positions of the others don't shift.
 */
function contentOf(stored: LottieLayer, reading: Reading): Content | null {
  const { comp, lost } = reading
  switch (stored.ty) {
    case 0:
      return precompOf(stored, reading)
    case 1:
      return solidOf(stored, reading)
    case 2:
      return pictureOf(stored, reading)
    case 3:
      return { layer: makeGraphicLayer('null', { comp, name: stored.nm }), origin: NOWHERE }
    case 4: {
      const items = readShapes(stored.shapes ?? [], comp.fps, lost)
      const layer = makeGraphicLayer('shape', { comp, name: stored.nm })
      return { layer: withContents(layer, makePropertyGroup('contents', 'Inhalt', items)), origin: NOWHERE }
    }
    case 5:
      return textOf(stored, reading)
  }
  lost.add(stored.ty === 6 ? 'Töne' : 'unbekannte Ebenen')
  return null
}

function maskOf(stored: LottieMask, index: number, fps: FrameRate, origin: Vec2) {
  const modes = Object.entries(MASK_LETTERS) as [MaskMode, string][]
  // Letters without a counterpart fall back to adding.
  const mode = modes.find(([, letter]) => letter === stored.mode)?.[0] ?? 'add'
  const outline = readValue(withEnds(stored.pt, stored.cl), path, fps)
  const none: BezierPath = { vertices: [], inTangents: [], outTangents: [], closed: true }
  let mask = makeMaskGroup(stored.nm || `Maske ${index + 1}`, outline?.value ?? none, mode)
  if (outline)
    mask = updatePropertyAt({ root: mask }, 'path', (leaf) => movedLeaf({ ...leaf, ...outline }, origin)).root
  if (stored.inv) mask = updatePropertyAt({ root: mask }, 'inverted', (leaf) => ({ ...leaf, value: 1 })).root
  const forms = { opacity: ['o', number], expansion: ['x', number], feather: ['f', number] } as const
  // The prefix is empty because the mask group itself serves as the root of the paths.
  return withStored(mask, '', stored as Record<string, unknown>, forms, fps)
}

/** From when to when a layer is there. One that is never seen keeps its own time, since others may hang on it. */
function spanOf({ ip = 0, op }: LottieLayer, { fps, duration }: GraphicCompBody) {
  const from = ticksOf(ip, fps)
  const to = op === undefined ? duration : ticksOf(op, fps)
  // In a composition of 10 s, a layer from -1 s to 12 s is cut to 0 to 10 s. One from 12 s to 14 s
  // would end before it starts and so keeps 12 to 14 s.
  const [inPoint, outPoint] = [Math.max(0, from), Math.min(duration, to)]
  return inPoint < outPoint
    ? { inPoint, outPoint }
    : { inPoint: from, outPoint: Math.max(to, from + ticksOf(1, fps)) }
}

/**
 * Lays the parts common to all types over the content. The features noted on the way don't stop
 * the layer from being read.
 */
function readLayer(stored: LottieLayer, reading: Reading): Content | null {
  const content = contentOf(stored, reading)
  if (!content) return null
  const { comp, lost } = reading
  const { fps } = comp
  const { origin } = content
  if (stored.ef?.length) lost.add('Effekte')
  if (stored.sy?.length) lost.add('Ebenenstile')
  if (stored.ddd) lost.add('räumliche Ebenen')
  if (stored.ao) lost.add('Drehungen entlang des Weges')
  // Any value may have one beside its keyframes, as wheels do that go on turning.
  if (JSON.stringify(stored).includes('"x":"')) lost.add('Expressions')
  const lean = stored.ks?.sk
  // A lean with keyframes counts whatever its values are, a fixed one only if it isn't 0.
  if (lean && (lean.a === 1 || number.read(lean.k) !== 0)) lost.add('geneigte Ebenen')
  // Layers with a rotation for each axis have no `r`; the one around z is the turn in the plane.
  const start = { ks: { ...stored.ks, r: stored.ks?.r ?? stored.ks?.rz } }
  const group = findGroup(content.layer.root, 'transform')!
  let placed = withStored(
    updatePropertyAt({ root: group }, 'position', (leaf) => ({ ...leaf, value: [0, 0] })).root,
    '',
    start.ks,
    TRANSFORM_VALUES,
    fps,
  )
  // Must follow the stored values, which would overwrite the shift. It applies to a missing anchor
  // too.
  placed = updatePropertyAt({ root: placed }, 'anchor', (leaf) => movedLeaf(leaf, origin)).root
  let layer = updateGroup(content.layer, 'transform', () => placed)
  const masks = (stored.masksProperties ?? []).map((mask, index) => maskOf(mask, index, fps, origin))
  if (masks.length > 0) layer = updateGroup(layer, 'masks', (old) => ({ ...old!, children: masks }))
  const { st = 0, sr = 1 } = stored
  return {
    origin,
    layer: {
      ...layer,
      ...spanOf(stored, comp),
      startTime: ticksOf(st, fps),
      ...(sr !== 1 && sr !== 0 && { stretch: sr * 100 }),
      blendMode: BLEND_ORDER[stored.bm ?? 0] ?? 'normal',
      switches: { ...layer.switches, visible: !stored.hd },
    },
  }
}

export function readLayers(given: readonly LottieLayer[], reading: Reading): GraphicLayer[] {
  // Everything below works on this list, so `stored` and `read` share their indices.
  const stored = withWholeTexts(given)
  const read = stored.map((layer) => readLayer(layer, reading))
  // If two layers have the same number, the later one wins.
  const byNumber = new Map(stored.map(({ ind }, index) => [ind, read[index]]))
  return stored.flatMap((source, index) => {
    const content = read[index]
    if (!content) return []
    const parent = source.parent === undefined ? undefined : byNumber.get(source.parent)
    let { layer } = content
    if (parent) {
      // The child's position is measured from the parent's origin, which differs between the two
      // formats: for a solid of 200 by 100 by [100, 50]. A parent that was dropped leaves the
      // child unlinked and unshifted.
      layer = updatePropertyAt(layer, 'transform/position', (leaf) => movedLeaf(leaf, parent.origin))
      layer = { ...layer, parentId: parent.layer.id }
    }
    // Without an explicit matte it is the neighbour before in the stored list. Looking in `read`
    // rather than among the results means that a dropped neighbour gives no matte instead of a
    // wrong one.
    const matte = source.tp === undefined ? read[index - 1] : byNumber.get(source.tp)
    // Counted from 1: `tt` 1 takes the first mode, while 0 or none looks at index -1 and finds
    // nothing.
    const mode = MATTE_ORDER[(source.tt ?? 0) - 1]
    return mode && matte ? { ...layer, trackMatte: { layerId: matte.layer.id, mode } } : layer
  })
}
