/*
 * Gives a layer the position, scale, rotation and opacity of its clip. Each transform property is
 * described as channels, turned into a value with keys and written into the layer's tree, one
 * after the other on the result of the last. The converters of single clip types can use the same
 * helpers for their other properties.
 */
import type { TimelineClip } from '@/common/project'
import { secondsToTicks } from '@/common/time'
import type { TextMeasurer } from '../layout/types'
import { updatePropertyAt } from '../model/tree'
import type { GraphicCompBody, GraphicLayer, GraphicValue } from '../model/types'
import {
  type AnimatedValue,
  type Channel,
  channelOf,
  channelsToGraphicKeys,
  constant,
  sumOf,
} from './channels'

/** A clip on its way into a composition. */
export interface Conversion {
  clip: TimelineClip
  comp: GraphicCompBody
  /** How much the clip's track lets through, 0 to 1. */
  gauge: number
  /** Knows the letters of a page, where there is one. */
  measurer?: TextMeasurer
}

/**
 * Keyframe times count from the start of the clip, so that start is passed on to shift them into
 * the composition; it has to be set by then.
 */
export const animatedBy = ({ clip, comp }: Conversion, channels: readonly Channel[]): AnimatedValue =>
  channelsToGraphicKeys(channels, secondsToTicks(clip.start), comp.fps)

/**
 * Plain values may be arrays, which are objects too, so the value key is what tells them apart.
 */
const isAnimatedValue = (value: AnimatedValue | GraphicValue): value is AnimatedValue =>
  typeof value === 'object' && 'value' in value

export const withValue = <Layer extends Pick<GraphicLayer, 'root'>>(
  layer: Layer,
  path: string,
  next: AnimatedValue | GraphicValue,
): Layer => {
  // A plain value also empties the keys, or an older animation would go on overriding it.
  const { value, keys } = isAnimatedValue(next) ? next : { value: next, keys: [] }
  return updatePropertyAt(layer, path, (leaf) => ({ ...leaf, value, keys }))
}

interface Placement {
  /** Where the clip's point lies besides its offset from the centre. */
  anchor?: readonly [Channel, Channel]
  scale: readonly [Channel, Channel]
  /**
   * Multiplied with the opacity and each of its keyframes: 80 with a factor of 0.5 gives 40.
   */
  opacityFactor: number
}

export function placed(layer: GraphicLayer, conversion: Conversion, placement: Placement): GraphicLayer {
  const { clip, comp } = conversion
  const { posX = 0, posY = 0, rotation = 0, opacity = 100 } = clip.props ?? {}
  const { anchor = [constant(0), constant(0)], scale, opacityFactor } = placement
  // Clips measure from the centre, layers from the corner: a posX of 100 in a width of 1920 lands
  // at 1060. The anchor is added to the position as well, so that moving the anchor doesn't shift
  // the picture.
  const values: Record<string, readonly Channel[]> = {
    anchor,
    position: [
      sumOf(constant(comp.width / 2), channelOf(clip, 'posX', posX), anchor[0]),
      sumOf(constant(comp.height / 2), channelOf(clip, 'posY', posY), anchor[1]),
    ],
    scale,
    rotation: [channelOf(clip, 'rotation', rotation)],
    opacity: [channelOf(clip, 'opacity', opacity, { factor: opacityFactor })],
  }
  return Object.entries(values).reduce(
    (next, [name, channels]) => withValue(next, `transform/${name}`, animatedBy(conversion, channels)),
    layer,
  )
}
