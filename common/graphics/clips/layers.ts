/*
 * Turns the layers of a graphic's composition into timeline clips and collects names for what gets
 * lost on the way. `graphicAsClips` cuts each shown layer to the work area and hands it, with a
 * shared context, to a choice by kind. A layer becomes a solid, shape or text clip where such a
 * clip can show it, and otherwise a graphic clip that holds it alone. Times stay in the
 * composition's own count until the very end, when the start of the work area is subtracted.
 * `withGround` stands apart and adds a background as a layer.
 */
import { generateId } from '@/common/basics'
import type { TimelineClip } from '@/common/project'
import { ticksToSeconds } from '@/common/time'
import { buildGraphicClip } from '../clip/clip'
import { getGraphicExportMeta } from '../clip/timing'
import { activeLayerEffects } from '../effects/instances'
import { contentsFacts } from '../evaluate/contents'
import { evaluateMasks } from '../evaluate/masks'
import { mat3Decompose } from '../evaluate/matrix'
import { groupReader, layerWorldMatrix } from '../evaluate/transform'
import { isChanging } from '../keys/value'
import { makeGraphicLayer } from '../layers/create'
import { findComp } from '../model/document'
import { findGroup, findProperty, hasActiveExpression, leavesOf } from '../model/tree'
import type { GraphicCompBody, GraphicDocument, GraphicLayer, Vec2 } from '../model/types'
import { contentsOf, withMigratedContents } from '../shapes/legacy'
import { layerStylesAt } from '../styles/styles'
import { anchorAt } from './anchor'
import type { Span } from './keyframes'
import { placeOf } from './place'
import { shapeLooks } from './shape'
import { textLook } from './text'

interface LayerClips {
  /** The lowest first. */
  clips: TimelineClip[]
  /**
   * Names in the user's language; what does not depend on the kind of layer is added later by
   * `lostAround`.
   */
  lost: string[]
}

interface Context {
  doc: GraphicDocument
  compId: string
  comp: GraphicCompBody
  /**
   * The part of the layer inside the work area, still counted from the start of the composition.
   */
  span: Span
}

/** The name that clips have for a layer's blend mode. */
const blendModeOf = ({ blendMode }: GraphicLayer) =>
  blendMode.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)

function clipOf(
  type: TimelineClip['type'],
  layer: GraphicLayer,
  { comp, span }: Context,
  look: Record<string, unknown>,
): TimelineClip {
  // The values for the place are spread after the look and win where both have the same name.
  const { props, keyframes } = placeOf(comp, layer, type, span)
  const duration = ticksToSeconds(span.end - span.start)
  const blendMode = blendModeOf(layer)
  return {
    id: generateId(`${type}_clip`),
    type,
    title: layer.name,
    start: ticksToSeconds(span.start),
    duration,
    originalDuration: duration,
    inPoint: 0,
    outPoint: duration,
    props: { ...look, ...props },
    keyframes,
    ...(blendMode !== 'normal' && { blendMode }),
  }
}

/** A layer for itself: what it hangs on and what cuts it out come along unseen, and it covers nothing. */
function aloneIn({ layers }: GraphicCompBody, layer: GraphicLayer): GraphicLayer[] {
  // A set also visits what is added while it is walked, so this follows parents of parents and
  // mattes of mattes. Nothing enters twice, so even a circle comes to an end.
  const needed = new Set([layer.id])
  const byId = new Map(layers.map((other) => [other.id, other]))
  for (const id of needed) {
    const { parentId, trackMatte } = byId.get(id) ?? {}
    for (const other of [parentId, trackMatte?.layerId]) if (other) needed.add(other)
  }
  // Filtering keeps the order of the layers. The layer itself becomes normal because its blend
  // mode goes onto the clip and would otherwise be applied within the graphic too.
  return layers
    .filter(({ id }) => needed.has(id))
    .map((other) =>
      other === layer
        ? { ...layer, blendMode: 'normal' }
        : { ...other, switches: { ...other.switches, visible: false } },
    )
}

/** A layer that no other clip can show stays a graphic, alone in a composition of the same size. */
function asGraphicClip(layer: GraphicLayer, { doc, compId, comp, span }: Context): LayerClips {
  // The length of the composition stays, so keys keep their times; the work area alone narrows it
  // to the layer's span.
  const alone: GraphicCompBody = {
    ...comp,
    background: 'transparent',
    workArea: [span.start, span.end],
    layers: aloneIn(comp, layer),
  }
  // The other compositions stay, since a precomposed layer draws one of them.
  const items = doc.items.map((item) => (item.id === compId ? { ...item, comp: alone } : item))
  const blendMode = blendModeOf(layer)
  const clip = buildGraphicClip({
    doc: { settings: { activeCompId: compId, mainCompId: compId }, items },
    name: layer.name,
    start: ticksToSeconds(span.start),
    canvas: comp,
  })
  return { clips: clip ? [{ ...clip, ...(blendMode !== 'normal' && { blendMode }) }] : [], lost: [] }
}

/** Shapes turn around their middle: one with another anchor is drawn beside it. */
function rectangle(width: number, height: number, [x, y]: Vec2) {
  // An anchor in the middle needs no path and stays a plain rectangle.
  if (x === 0 && y === 0) return { shapeType: 'rectangle', width, height, roundness: 0 }
  // For 100 by 80 with the anchor [40, -20] the path starts at -90, -20. The stated size is 180 by
  // 120, the smallest box around the anchor that holds the whole area.
  const [left, top] = [-width / 2 - x, -height / 2 - y]
  return {
    shapeType: 'path',
    pathData: `M${left} ${top}h${width}v${height}h${-width}Z`,
    width: width + 2 * Math.abs(x),
    height: height + 2 * Math.abs(y),
  }
}

/** Whether a layer is as wide as high at all times as it was drawn; of all clips only shapes can be stretched. */
function keepsProportions(layer: GraphicLayer, { comp, span }: Context): boolean {
  // The world scale includes that of the parents. Signs are ignored, so a mirrored layer with
  // [-100, 100] counts as even.
  const { sx, sy } = mat3Decompose(layerWorldMatrix(comp, layer.id, span.start))
  const isEven = (x = 1, y = 1) => Math.abs(Math.abs(x) - Math.abs(y)) < 1e-6
  const keys = findProperty(layer, 'transform/scale')?.keys ?? []
  return isEven(sx, sy) && keys.every(({ v }) => isEven(...(v as [number, number])))
}

function solidClips(layer: GraphicLayer, context: Context): LayerClips {
  const contents = findGroup(layer.root, 'contents')
  // A solid or shape clip gets one fixed look, so an image or contents that change over time need
  // a graphic.
  if (layer.source?.image || (contents && leavesOf(contents).some(isChanging)))
    return asGraphicClip(layer, context)
  const { comp, span } = context
  // Reading at a single moment is enough, as changing contents have left above.
  const { read, pair } = groupReader(contents, span.start)
  const color = String(read('color') ?? layer.source?.color ?? '#808080')
  const [width, height] = pair('size', [comp.width, comp.height])
  // A solid clip has no size of its own, so only an area as large as the picture may become one.
  if (width === comp.width && height === comp.height && keepsProportions(layer, context))
    return { clips: [clipOf('solid', layer, context, { solidColor: color })], lost: [] }
  const look = {
    shape: rectangle(width, height, anchorAt(layer, span.start)),
    fill: { type: 'solid', color, opacity: 100 },
  }
  return { clips: [clipOf('shape', layer, context, look)], lost: [] }
}

function clipsOfLayer(layer: GraphicLayer, context: Context): LayerClips {
  switch (layer.kind) {
    case 'shape': {
      const contents = contentsOf(withMigratedContents(layer))
      // Wiggling is asked for separately, as it moves a shape without keys.
      const isMoving =
        contents !== null && (leavesOf(contents).some(isChanging) || contentsFacts(contents).wiggles)
      // `shapeLooks` reads one moment only. Where it has no answer, the layer stays a graphic as
      // well.
      const looks = isMoving ? null : shapeLooks(layer, context.span.start)
      if (!looks) return asGraphicClip(layer, context)
      // One layer can give several clips, all with the same place and span.
      return { clips: looks.map((look) => clipOf('shape', layer, context, look)), lost: [] }
    }
    case 'text': {
      const { props, words, lost } = textLook(layer, context.span)
      if (!keepsProportions(layer, context)) lost.push('Ungleiche Skalierung von Texten')
      const clip = clipOf('text', layer, context, props)
      return { clips: [words ? { ...clip, sourceTextKeyframes: words } : clip], lost }
    }
    case 'solid':
      return solidClips(layer, context)
    case 'precomp':
      return asGraphicClip(layer, context)
    case 'adjustment':
      return { clips: [], lost: ['Einstellungsebenen'] }
  }
  // Kinds such as nulls draw nothing and are not reported; their effect on other layers is already
  // in the world matrix of those.
  return { clips: [], lost: [] }
}

/**
 * The moments are spread evenly from the start of the span; its end is not among them.
 */
const MOMENTS = 12

/** Whether a stretched parent turns the corners of a layer into others than right angles. */
const isEverSlanted = ({ id }: GraphicLayer, comp: GraphicCompBody, { start, end }: Span): boolean =>
  Array.from({ length: MOMENTS }, (_, i) => start + ((end - start) * i) / MOMENTS).some((t) => {
    // The dot product of the two axes is 0 at a right angle, and dividing by their lengths makes
    // the limit independent of scale. A child turned by 30 degrees under a parent scaled to 200
    // and 50 percent gives about 0.85, far above 0.001.
    const [a, b, , d, e] = layerWorldMatrix(comp, id, t)
    return Math.abs(a * b + d * e) > 1e-3 * Math.hypot(a, d) * Math.hypot(b, e)
  })

/** What a layer has that clips know nothing of, whatever its kind. */
function lostAround(layer: GraphicLayer, { comp, span }: Context): string[] {
  // Masks, effects and styles are judged at the first tick that the layer shows.
  const t = span.start
  const rows: [string, unknown][] = [
    ['Masken', evaluateMasks(layer, t).length > 0],
    ['Effekte', activeLayerEffects(layer, t).length > 0],
    ['Ebenenstile', layerStylesAt(layer, t).length > 0],
    ['Spurmatten', layer.trackMatte],
    ['Bewegungsunschärfe', layer.switches.motionBlur && comp.motionBlur?.enabled],
    ['Expressions', leavesOf(layer.root).some(hasActiveExpression)],
    ['Drehung bei ungleicher Skalierung', layer.parentId && isEverSlanted(layer, comp, span)],
  ]
  return rows.filter(([, applies]) => applies).map(([name]) => name)
}

/** With its ground, or another one, as a layer: only the outermost composition draws that by itself. */
export function withGround(doc: GraphicDocument, color?: string): GraphicDocument {
  // The main composition, or the first one if that is not found.
  const shown = getGraphicExportMeta(doc)?.compId
  const items = doc.items.map((item) => {
    const { comp } = item
    const source = { color: color ?? comp.background }
    // A given colour replaces even a transparent background; without one, a transparent
    // composition stays as it is.
    if (item.id !== shown || source.color === 'transparent') return item
    const ground = makeGraphicLayer('solid', { comp, name: 'Hintergrund', source })
    // Layers are listed from the top, so the end of the list is the ground.
    return { ...item, comp: { ...comp, layers: [...comp.layers, ground] } }
  })
  return { ...doc, items }
}

interface GraphicAsClips {
  /** One clip for each track, the topmost first. */
  clips: TimelineClip[]
  /** What clips of a timeline can't hold, in words for the user. */
  lostFeatures: string[]
  canvas: { width: number; height: number }
}

/** The layers of a graphic as clips of a timeline, times counted from the start of its work area. */
export function graphicAsClips(doc: GraphicDocument): GraphicAsClips | null {
  const meta = getGraphicExportMeta(doc)
  const comp = findComp(doc, meta?.compId)
  if (!meta || !comp) return null
  const lost = new Set<string>()
  // A layer that serves as a matte is not seen by itself and gets no clip.
  const matteSources = new Set(comp.layers.map(({ trackMatte }) => trackMatte?.layerId))
  const soloed = comp.layers.some(({ switches }) => switches.solo)
  const clips = comp.layers.flatMap((layer) => {
    const isShown = layer.switches.visible && (!soloed || layer.switches.solo) && !matteSources.has(layer.id)
    // With a work area from 1 s to 5 s, a layer from 0 s to 3 s has a span from 1 s to 3 s. Its
    // clip ends up at 0 s with a duration of 2 s.
    const start = Math.max(layer.inPoint, meta.startTick)
    const end = Math.min(layer.outPoint, meta.endTick)
    if (!isShown || end <= start) return []
    const context = { doc, compId: meta.compId, comp, span: { start, end, fps: comp.fps } }
    const made = clipsOfLayer(layer, context)
    // A graphic clip brings masks, effects and the rest along, so there is nothing to report.
    const around = made.clips[0]?.type === 'graphic' ? [] : lostAround(layer, context)
    for (const feature of [...made.lost, ...(made.clips.length > 0 ? around : [])]) lost.add(feature)
    // The clips of a layer come lowest first, but tracks are listed from the top.
    return made.clips.toReversed()
  })
  const offset = ticksToSeconds(meta.startTick)
  return {
    clips: clips.map((clip) => ({ ...clip, start: clip.start - offset })),
    lostFeatures: [...lost],
    canvas: { width: comp.width, height: comp.height },
  }
}
