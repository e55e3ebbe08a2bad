/*
 * Describes one layer of a composition as a plain record, with its values read at a given time.
 * describeGraphicLayer gathers place, paint, timing, effects and moves from the helpers above it
 * and from the describers of shape items and text. Fields that would only state the usual case,
 * such as a normal blend mode or no parent, are mostly left out. The paths it gives, as for
 * animated properties and effects, are built from the names of nested groups and so match the
 * layer's own property tree.
 */
import { hundredths, mapValues, sum } from '@/common/basics'
import {
  childGroups,
  effectLabel,
  findGraphicEffect,
  findGroup,
  findLeafProperty,
  findTimeRemap,
  type GraphicCompBody,
  type GraphicGroup,
  type GraphicLayer,
  gradientStopsFromJson,
  isEffectEnabled,
  isPropertyGroup,
  LAYER_STYLE_DEFS,
  layerEffectInstances,
  layerStretch,
  layerValueAt,
  STYLE_ENABLED,
  STYLES_GROUP,
  shapeContentsOutline,
  shapeHandleTargets,
} from '@/common/graphics'
import type { MediaItem } from '@/common/project'
import { ticksToSeconds } from '@/common/time'
import { movesOfLayer } from '../moves'
import { COLOR_PATHS, gradientIn, layerBoxAt, layerSizeAt } from '../place'
import { describeShapeItem, roundedValue } from './items'
import { describeTextLayer } from './text'

/**
 * Walks the tree and collects the paths of properties with keyframes, joining names on the way
 * down: 'transform' and then 'position' gives 'transform/position'.
 */
const animatedPaths = (group: GraphicGroup, above = ''): string[] =>
  group.children.flatMap((entry) => {
    const path = above + entry.matchName
    if (isPropertyGroup(entry)) return animatedPaths(entry, `${path}/`)
    return entry.keys.length > 0 ? [path] : []
  })

const countRoving = ({ children }: GraphicGroup): number =>
  sum(
    children.map((entry) =>
      isPropertyGroup(entry) ? countRoving(entry) : entry.keys.filter(({ roving }) => roving).length,
    ),
  )

/**
 * Reads what the layer is painted with at t. Paint that can't be seen is told as absent: a fill at
 * opacity 0 becomes 'none', a gradient at 0 is dropped, and an outline without width becomes null.
 */
function paintsOf(layer: GraphicLayer, t: number) {
  const { fill, stroke } = shapeHandleTargets(layer)
  const own = COLOR_PATHS[layer.kind]
  // A kind listed in COLOR_PATHS keeps its colour in that place; otherwise it is that of the fill
  // item, or null where there is none.
  const color = own ? layerValueAt(layer, own, t) : fill && layerValueAt(layer, `${fill}/color`, t)
  const isHidden = fill !== null && layerValueAt(layer, `${fill}/opacity`, t) === 0
  const gradient = gradientIn(layer)
  const width = stroke ? Number(layerValueAt(layer, `${stroke}/width`, t)) : 0
  return {
    fill: isHidden ? 'none' : color,
    ...(gradient &&
      layerValueAt(layer, `${gradient}/opacity`, t) !== 0 && {
        gradient: {
          type: layerValueAt(layer, `${gradient}/type`, t),
          stops: gradientStopsFromJson(layerValueAt(layer, `${gradient}/stops`, t)).map(({ color }) => color),
        },
      }),
    stroke: width > 0 ? { color: layerValueAt(layer, `${stroke}/color`, t), width: hundredths(width) } : null,
  }
}

function describeLayerTime(layer: GraphicLayer) {
  const remap = findTimeRemap(layer)
  // Counted over the whole tree of the layer, effects included, and told only if there are any.
  const rovingKeys = countRoving(layer.root)
  // Collapse and time remapping are told for nested compositions only.
  return {
    stretch: layerStretch(layer),
    motionBlur: Boolean(layer.switches.motionBlur),
    ...(layer.kind === 'precomp' && {
      collapse: Boolean(layer.switches.collapse),
      timeRemap: { enabled: remap !== null, keys: remap?.keys.length ?? 0 },
    }),
    ...(rovingKeys > 0 && { rovingKeys }),
  }
}

function describeLayerEffects(layer: GraphicLayer, t: number) {
  const { root } = layer
  // The groups give what the instances don't: the enabled state and the keyframes. They are
  // matched by index, so both lists must have the same order and length.
  const own = childGroups(findGroup(root, 'effects'))
  // The label falls back from the known effect to a general label and then to the bare id.
  // Parameters whose names start with an underscore are left out of the animated ones.
  const effects = layerEffectInstances(layer, t).map(({ instanceId, effectId, params }, index) => ({
    effectId: effectId || instanceId,
    label: findGraphicEffect(effectId)?.label ?? effectLabel(effectId) ?? effectId,
    enabled: isEffectEnabled(own[index]!),
    animatedParams: animatedPaths(own[index]!).filter((name) => !name.startsWith('_')),
    instanceId,
    path: `effects/${instanceId}`,
    params,
  }))
  const groups = findGroup(root, STYLES_GROUP)
  // A style counts as on if its group exists and its switch isn't 0, so a group without that
  // switch is on too.
  const styles = LAYER_STYLE_DEFS.filter(({ name }) => {
    const group = findGroup(groups, name)
    return group && findLeafProperty(group, STYLE_ENABLED)?.value !== 0
  }).map(({ name, label }) => ({ style: name, label }))
  return { ...(effects.length > 0 && { effects }), ...(styles.length > 0 && { styles }) }
}

/** A layer as the assistant sees it; places are pixels of the picture, whatever the layer hangs on. */
export function describeGraphicLayer(
  comp: GraphicCompBody,
  layer: GraphicLayer,
  t: number,
  media: readonly MediaItem[],
) {
  const { source, inPoint, outPoint, kind } = layer
  const shape = source?.shape
  // Null for a layer without a size. Then x, y, w and h are left out as well, and only the centre
  // is told as its position.
  const size = layerSizeAt(comp, layer, t)
  const { x, y, w, h, cx, cy } = layerBoxAt(comp, layer, t)
  const box = mapValues({ x, y, w, h }, (value) => hundredths(value))
  // The order of the spreads matters: the picture's `fill: null` comes after paintsOf in order to
  // replace its fill. An open path is named 'line', whatever its number of points.
  return {
    id: layer.id,
    name: layer.name,
    kind,
    shapeType: shape ? (shape.type === 'path' && !shape.closed ? 'line' : shape.type) : null,
    position: [hundredths(cx), hundredths(cy)],
    size: size?.map(hundredths) ?? null,
    ...(size && box),
    ...paintsOf(layer, t),
    // Its colour is never seen.
    ...(source?.image && {
      fill: null,
      picture: media.find(({ url }) => url === source.image)?.name ?? 'unnamed',
    }),
    ...(kind === 'shape' && {
      contents: shapeContentsOutline(layer).items.map((item) => describeShapeItem(item, t)),
    }),
    opacity: roundedValue(layerValueAt(layer, 'transform/opacity', t)),
    rotation: roundedValue(layerValueAt(layer, 'transform/rotation', t)),
    ...(kind === 'text' && describeTextLayer(layer, t)),
    start: hundredths(ticksToSeconds(inPoint)),
    duration: hundredths(ticksToSeconds(outPoint - inPoint)),
    animatedProperties: animatedPaths(layer.root),
    moves: movesOfLayer(comp, layer),
    time: describeLayerTime(layer),
    ...(layer.parentId && { parentId: layer.parentId }),
    ...(layer.blendMode !== 'normal' && { blendMode: layer.blendMode }),
    ...(layer.trackMatte && { trackMatte: layer.trackMatte }),
    ...(layer.switches.locked && { locked: true }),
    ...(layer.switches.visible === false && { hidden: true }),
    ...describeLayerEffects(layer, t),
  }
}
