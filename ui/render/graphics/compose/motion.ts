import type { CompFrame, FrameLayer } from '@/common/graphics'
import { layerCacheKey } from '../layer'
import { type LayersById, matteSourceOf } from './place'

/** A layer at one moment while the shutter is open. */
export interface Moment {
  /** Missing while the layer isn't there yet, or not any more. */
  layer: FrameLayer | null
  /** What its matte shows; the same record in all moments while that stands still. */
  cover: FrameLayer | undefined
}

export const layersById = ({ layers }: Pick<CompFrame, 'layers'>): LayersById =>
  new Map(layers.map((layer) => [layer.id, layer]))

/** The layers of each moment while the shutter is open. */
export const indexMotionSamples = ({ motionSamples }: CompFrame): LayersById[] | null =>
  motionSamples?.map(layersById) ?? null

const look = (layer: FrameLayer | undefined) =>
  layer && [layer.opacity, layer.blendMode, ...layer.world, layerCacheKey(layer, 1)].join('|')

/** The moments that a layer is mixed from; none for one that stands still. */
export function motionSamplesOf(index: readonly LayersById[] | null, layer: FrameLayer, byId: LayersById) {
  const matte = matteSourceOf(layer, byId)
  if (!index || layer.kind === 'adjustment' || !(layer.motionBlur || matte?.motionBlur)) return null
  const moves = (one: FrameLayer | undefined) => {
    if (!one?.motionBlur) return false
    const own = look(one)
    return one.motionOnly || index.some((sample) => look(sample.get(one.id)) !== own)
  }
  const coverMoves = moves(matte)
  if (!moves(layer) && !coverMoves) return null
  return index.map((sample) => ({
    layer: layer.motionBlur ? (sample.get(layer.id) ?? null) : layer,
    cover: matte && coverMoves ? sample.get(matte.id) : matte,
  }))
}
