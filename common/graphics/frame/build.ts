/*
 * Evaluates a composition into a frame: a list of layers with their values worked out for one
 * time. buildCompFrame does the work and is handed to layerRenderSource, so that nested
 * compositions come back through it. If motion blur is wanted, it builds the same composition
 * again at each time within the shutter, with blur turned off. The mode passed down carries the
 * blur switch, the time offset and a layer budget that nested frames share.
 */
import { clamp01 } from '@/common/basics'
import { activeLayerEffects } from '../effects/instances'
import { evaluateMasks } from '../evaluate/masks'
import { layerTransformAt, layerWorldMatrix } from '../evaluate/transform'
import { findComp } from '../model/document'
import type { GraphicCompBody, GraphicDocument, GraphicLayer } from '../model/types'
import { layerStylesAt } from '../styles/styles'
import { collapseBlockers, foldCollapsedPrecomp, warnOfBlockers } from './collapse'
import { mergeMotionOnlyLayers, motionBlurSampleTicks, normalizeMotionBlur } from './motion'
import {
  type BuildFrame,
  emptyFrame,
  type FrameMode,
  layerRenderSource,
  MAX_PRECOMP_DEPTH,
  newRoom,
} from './sources'
import type { CompFrame, FrameLayer } from './types'

/**
 * The out point is excluded, so of two layers that meet at a tick only the later one shows.
 */
const isActive = ({ inPoint, outPoint }: GraphicLayer, t: number) => inPoint <= t && t < outPoint

const isCollapsed = ({ kind, switches }: GraphicLayer) => kind === 'precomp' && switches.collapse === true

const wantsBlur = ({ kind, switches }: GraphicLayer) =>
  switches.motionBlur === true && kind !== 'adjustment' && kind !== 'null'

/** `asked` are the compositions that were looked into already. */
function bringsBlur(doc: GraphicDocument, layer: GraphicLayer, asked: Set<string>): boolean {
  if (wantsBlur(layer)) return true
  const id = layer.source?.compId
  // Only a collapsed precomp passes on the blur of its inner layers. Compositions already asked
  // are skipped, which also ends the search when they contain each other.
  if (!isCollapsed(layer) || !id || asked.has(id)) return false
  asked.add(id)
  return findComp(doc, id)?.layers.some((inner) => bringsBlur(doc, inner, asked)) ?? false
}

function shutterTicks(
  doc: GraphicDocument,
  comp: GraphicCompBody,
  t: number,
  chain: readonly string[],
  mostSamples = Number.POSITIVE_INFINITY,
): number[] | null {
  const { enabled, shutterAngle, shutterPhase, samples } = normalizeMotionBlur(comp.motionBlur)
  if (!enabled) return null
  // The caller's limit can only lower the number of samples: 16 with a limit of 4 gives 4.
  const ticks = motionBlurSampleTicks(t, comp.fps, shutterAngle, shutterPhase, Math.min(samples, mostSamples))
  // Looks at all sample times, so a layer that appears for just a part of the shutter counts too.
  const isSeen = (layer: GraphicLayer) => ticks.some((tick) => isActive(layer, tick))
  const asked = new Set(chain)
  // Without a visible layer that brings blur, null spares the caller all the extra frames.
  return comp.layers.some((layer) => isSeen(layer) && bringsBlur(doc, layer, asked)) ? ticks : null
}

/** Evaluates a composition, and those in it, at one time. */
const buildCompFrame: BuildFrame = (doc, compId, comp, tick, depth, above, mode) => {
  const chain = [...above, compId]
  const ticks = mode.blur ? shutterTicks(doc, comp, tick, chain, mode.mostSamples) : null
  const hasSolo = comp.layers.some(({ switches }) => switches.solo)
  const mattes = new Set(comp.layers.map(({ trackMatte }) => trackMatte?.layerId))

  const frameLayers = (layer: GraphicLayer): FrameLayer[] => {
    // The budget is checked last, so null and inactive layers cost nothing, but a hidden active
    // one does. The room is one object for all nested frames, and layers beyond it are dropped.
    if (layer.kind === 'null' || !isActive(layer, tick) || mode.room.layers-- <= 0) return []
    const isMatteSource = mattes.has(layer.id)
    const isShown = layer.switches.visible && (!hasSolo || layer.switches.solo)
    // A layer that serves as a matte stays in the frame even when it is hidden or not solo, marked
    // by isMatteSource.
    if (!isShown && !isMatteSource) return []
    const base = {
      id: layer.id,
      name: layer.name,
      kind: layer.kind,
      world: layerWorldMatrix(comp, layer.id, tick),
      // A bent way between two keys may swing beyond them.
      opacity: clamp01(layerTransformAt(layer, tick).opacity / 100),
      blendMode: layer.blendMode,
      matte: layer.trackMatte,
      isMatteSource,
      masks: evaluateMasks(layer, tick),
      effects: activeLayerEffects(layer, tick),
      styles: layerStylesAt(layer, tick),
      ...(wantsBlur(layer) && { motionBlur: true as const }),
    }
    // Three outcomes: null for a layer that isn't collapsed, an empty text if nothing stands in
    // the way of folding, and otherwise the reasons, which are only warned of while the layer is
    // kept as a whole.
    const blockers = isCollapsed(layer) ? collapseBlockers(base) : null
    const isFolded = blockers === ''
    // The frame that samples the motion of a whole layer samples everything in it too.
    const inner: FrameMode = isFolded || (ticks && wantsBlur(layer)) ? { ...mode, blur: false } : mode
    const source = layerRenderSource(doc, comp, layer, tick, depth, chain, inner, buildCompFrame)
    // The precomp's own layers take the place of this one in the list.
    if (isFolded && source.kind === 'precomp') return foldCollapsedPrecomp(base, source.frame)
    if (blockers) warnOfBlockers(layer.id, blockers)
    return [{ ...base, source }]
  }

  // The layers are evaluated in reverse of their stored order, so the last ones also draw on the
  // budget first. Only the outermost frame has a background; a nested one would hide what lies
  // beneath it.
  const frame: CompFrame = {
    width: comp.width,
    height: comp.height,
    background: depth === 0 ? comp.background : 'transparent',
    layers: comp.layers.toReversed().flatMap(frameLayers),
  }
  if (!ticks) return frame
  const samples = ticks.map((time) => {
    // Nothing was there before the beginning: mixed in, it would make the first picture see-through.
    const sample = tick >= 0 ? Math.max(0, time) : time
    // With blur off, a sample takes no samples of its own, which ends the recursion. Each one gets
    // a fresh budget, so the main frame can't use up theirs. At tick 2, a time of -3 is moved to
    // 0, and off becomes -2.
    return buildCompFrame(doc, compId, comp, sample, depth, above, {
      blur: false,
      off: sample - tick,
      room: newRoom(),
    })
  })
  const layers = mergeMotionOnlyLayers(frame.layers, samples)
  // If no layer is left with motion blur after merging, the samples are dropped and the frame is a
  // plain one.
  return layers.some(({ motionBlur }) => motionBlur)
    ? { ...frame, layers, motionTimes: ticks, motionSamples: samples }
    : frame
}

/** A composition without motion blur, for picking and measuring. */
export function buildLayerTree(
  doc: GraphicDocument,
  compId: string | null,
  tick: number,
  depth = 0,
): CompFrame {
  const comp = findComp(doc, compId)
  // Compositions nested too deeply end in an empty frame, as does a composition that isn't found.
  if (!comp || depth > MAX_PRECOMP_DEPTH) return emptyFrame(comp)
  return buildCompFrame(doc, compId!, comp, tick, depth, [], { blur: false, off: 0, room: newRoom() })
}

/** A composition as it is shown. */
export function buildRenderFrame(
  doc: GraphicDocument,
  compId: string | null,
  tick: number,
  { motionBlur, mostSamples }: { motionBlur: boolean; mostSamples?: number },
): CompFrame {
  const comp = findComp(doc, compId)
  return comp
    ? buildCompFrame(doc, compId!, comp, tick, 0, [], {
        blur: motionBlur,
        off: 0,
        mostSamples,
        room: newRoom(),
      })
    : emptyFrame()
}
