/*
 * Changes when layers play: their in and out points, their shift, stretch and direction, their
 * time remap and their order one after another. Times are counted in ticks, and the frame rate of
 * the composition is needed wherever they have to fall on frames. Most of the work is done by
 * small functions from layer to layer, which the commands wrap with checks. Several of them return
 * the very same layer when nothing changes, which lets `withLayers` keep the composition as it is.
 */
import { isNumber } from '@/common/basics'
import { frameToTicks, snapTicksToFrame } from '@/common/time'
import { freezeFrameRemap, timeRemapFromTiming, withTimeRemap } from '../layers/remap'
import { mapAnimatedProperties, setLayerStretch } from '../layers/stretch'
import { findTimeRemap, layerStretch } from '../layers/time'
import { valuesEqual } from '../model/checks'
import { findComp, findLayer } from '../model/document'
import { makeGraphicId } from '../model/ids'
import type { FrameRate, GraphicDocument, GraphicLayer } from '../model/types'
import { layerCommand, layersCommand } from './define'
import { checkLayers, layerIdsOf } from './guards'
import { command, type GraphicChange } from './registry'
import { isSameButForTiming, STRETCH_ANCHORS, type StretchAnchor } from './stretchChecks'
import { updateComp, withLayers } from './updates'
import { commandTick, viewTime } from './values'

/** Without `hasOwnEnd`, a layer with a new out point may last to the end. */
type Timing = Partial<Pick<GraphicLayer, 'inPoint' | 'outPoint' | 'hasOwnEnd' | 'startTime'>>

/** Moves a layer with everything in it that has a time. */
function shiftLayer(layer: GraphicLayer, delta: number): GraphicLayer {
  // Keeps the identity of the layer, where the code below would build a new one with equal values.
  if (delta === 0) return layer
  const root = mapAnimatedProperties(layer.root, (leaf) => ({
    ...leaf,
    keys: leaf.keys.map((key) => ({ ...key, t: key.t + delta })),
  }))
  // In point, out point, start time and keys move by the same amount, so the length stays. A layer
  // from 100 to 500 with a key at 120, moved by 50, lasts from 150 to 550 and has its key at 170.
  return {
    ...layer,
    inPoint: layer.inPoint + delta,
    outPoint: layer.outPoint + delta,
    startTime: layer.startTime + delta,
    root,
  }
}

const timed = (layer: GraphicLayer, { inPoint, outPoint, startTime, hasOwnEnd }: Timing, fps: FrameRate) => {
  // Only times that are given get snapped; the others stay even if they lie between frames.
  // `hasOwnEnd` counts only together with a new out point, and is then taken over even when
  // undefined.
  const next = {
    inPoint: inPoint === undefined ? layer.inPoint : snapTicksToFrame(inPoint, fps),
    outPoint: outPoint === undefined ? layer.outPoint : snapTicksToFrame(outPoint, fps),
    startTime: startTime === undefined ? layer.startTime : snapTicksToFrame(startTime, fps),
    hasOwnEnd: outPoint === undefined ? layer.hasOwnEnd : hasOwnEnd,
  }
  const isSame = Object.entries(next).every(([name, value]) => layer[name as keyof Timing] === value)
  return isSame ? layer : { ...layer, ...next }
}

const setTiming = layerCommand<Timing>({
  id: 'layer.timing',
  label: 'Zeiten der Ebene ändern',
  needs({ inPoint, outPoint, startTime }, { comp, layers }) {
    if (![inPoint, outPoint, startTime].every((time) => time === undefined || isNumber(time))) return false
    // Compares the times after snapping, since two different times can land on the same frame and
    // leave no length. The start time has no part in this.
    const next = timed(layers[0]!, { inPoint, outPoint } as Timing, comp.fps)
    return next.inPoint < next.outPoint || 'Die Ebene muss mindestens ein Bild lang sein'
  },
  change: (layer, { inPoint, outPoint, startTime, hasOwnEnd }, { comp }) =>
    timed(layer, { inPoint, outPoint, startTime, hasOwnEnd }, comp.fps),
})

const shift = layerCommand<{ delta: number }>({
  id: 'layer.shift',
  label: 'Ebene verschieben',
  needs: ({ delta }) => isNumber(delta),
  // Rounds to whole ticks, not to frames. A delta of 0.4 becomes 0 and leaves the layer alone.
  change: (layer, { delta }) => shiftLayer(layer, Math.round(delta)),
})

/** The layer backwards, in its own place. */
const turned = (layer: GraphicLayer, fps: FrameRate) =>
  setLayerStretch(layer, -layerStretch(layer), (layer.inPoint + layer.outPoint) / 2, fps)

const stretch = layersCommand<{ stretch: number; anchor?: StretchAnchor; from?: GraphicLayer }>({
  id: 'layer.stretch',
  label: 'Dehnung',
  // `from` is the layer as it was when a drag began. It is allowed for a single layer and only if
  // it differs from the current one in nothing but timing, because the result is built from it and
  // would undo other edits.
  needs: (params, { layers }) => [
    () => isNumber(params.stretch),
    () => params.stretch !== 0 || 'Die Dehnung darf nicht 0 % sein',
    () => params.from === undefined || (layers.length === 1 && isSameButForTiming(params.from, layers[0]!)),
    () => params.anchor === undefined || Object.hasOwn(STRETCH_ANCHORS, params.anchor as string),
  ],
  change(layer, params, { comp, view }) {
    // A drag always begins from the same layer, so that its steps add up to nothing by themselves.
    const given = params.from ?? layer
    // True when the sign changes. Going from 100 to -50 first turns the layer about its middle to
    // -100, and then stretches it to -50 from the anchor.
    const isTurned = params.stretch < 0 !== layerStretch(given) < 0
    const from = isTurned ? turned(given, comp.fps) : given
    // The anchor is read from the layer after turning, as that is the one being stretched.
    const anchor = STRETCH_ANCHORS[params.anchor ?? 'in'].tickOf(from, viewTime(view))
    const next = setLayerStretch(from, params.stretch, anchor, comp.fps)
    // Compared with the current layer, not with `from`: a drag step that ends where the layer
    // already is keeps the current object.
    return next !== layer && valuesEqual(next, layer) ? layer : next
  },
})

const reverse = layersCommand({
  id: 'layer.reverse',
  label: 'Ebene zeitlich umkehren',
  // Negates the stretch about the middle of the layer. From 0 to 400 the fixed point is 200.
  change: (layer, _params, { comp }) => turned(layer, comp.fps),
})

/**
 * Made anew on each call, so that layers changed by the same command don't share ids.
 */
const newIds = () => [makeGraphicId('p'), makeGraphicId('key'), makeGraphicId('key')]

const remapCommand = (
  id: string,
  label: string,
  change: (layer: GraphicLayer, doc: GraphicDocument, tick: number, fps: FrameRate) => GraphicLayer,
): GraphicChange =>
  layersCommand({
    id,
    label,
    needs: (_params, { layers }) =>
      layers.every(({ kind }) => kind === 'precomp') || 'Nur Vorkompositionen haben eine Zeitverzerrung',
    change: (layer, _params, { doc, comp, view }) =>
      change(layer, doc, commandTick(comp, undefined, view), comp.fps),
  })

/**
 * A remap that is already there stays, with the keys the user may have edited.
 */
const enableRemap = remapCommand('layer.timeRemap.enable', 'Zeitverzerrung aktivieren', (layer) =>
  findTimeRemap(layer) ? layer : withTimeRemap(layer, timeRemapFromTiming(layer, newIds())),
)

const disableRemap = remapCommand('layer.timeRemap.disable', 'Zeitverzerrung deaktivieren', (layer) =>
  withTimeRemap(layer, null),
)

const freezeFrame = remapCommand('layer.freezeFrame', 'Standbild', (layer, doc, tick, fps) => {
  // The source composition may not be found; where no frozen remap comes back, the layer is left
  // as it is.
  const source = findComp(doc, layer.source?.compId)
  const frozen = freezeFrameRemap(layer, tick, source, newIds(), fps)
  return frozen ? withTimeRemap(layer, frozen) : layer
})

/** Where a layer begins after the one before it. */
export const SEQUENCE_MODES = { end: 'Ende an Anfang', start: 'Anfang an Anfang' } as const

/**
 * Negative numbers are allowed: an overlap of -5 frames leaves a gap of 5.
 */
const isWholeOrMissing = (value: unknown) => value === undefined || Number.isSafeInteger(value)

const sequence = command<{
  compId: string
  layerIds: readonly string[]
  mode?: keyof typeof SEQUENCE_MODES
  offsetFrames?: number
  overlapFrames?: number
}>({
  id: 'layer.sequence',
  label: 'Ebenen sequenzieren',
  enabled(doc, _view, params) {
    const ids = layerIdsOf(params)
    return [
      () => checkLayers(doc, params.compId, ids),
      () => new Set(ids).size > 1 || 'Mindestens zwei Ebenen auswählen',
      () => params.mode === undefined || Object.hasOwn(SEQUENCE_MODES, params.mode as string),
      () => isWholeOrMissing(params.offsetFrames) && isWholeOrMissing(params.overlapFrames),
    ]
  },
  run: (doc, { compId, layerIds, mode = 'end', offsetFrames = 0, overlapFrames = 0 }) =>
    updateComp(doc, compId, (comp) => {
      const moved = new Map<string, GraphicLayer>()
      let previous: GraphicLayer | undefined
      // The order of the ids decides who follows whom, and a repeated id counts at its first
      // place.
      for (const id of new Set(layerIds)) {
        const layer = findLayer(comp, id)!
        const place: number =
          mode === 'end'
            ? (previous?.outPoint ?? 0) - frameToTicks(overlapFrames, comp.fps)
            : (previous?.inPoint ?? 0) + frameToTicks(offsetFrames, comp.fps)
        // The first layer stays where it is and each later one follows the moved layer before it.
        // With layers at 0–100, 300–380 and 50–70, mode `end` and no overlap, the second goes to
        // 100–180 and the third to 180–200.
        previous = previous ? shiftLayer(layer, place - layer.inPoint) : layer
        moved.set(id, previous)
      }
      // Walks through the layers of the composition, so their stacking order stays whatever the
      // order of the ids.
      return withLayers(
        comp,
        comp.layers.map((layer) => moved.get(layer.id) ?? layer),
      )
    }),
})

export const timeCommands: readonly GraphicChange[] = [
  setTiming,
  shift,
  stretch,
  reverse,
  enableRemap,
  disableRemap,
  freezeFrame,
  sequence,
]
