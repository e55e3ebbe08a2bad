/*
 * Tells from a property's path whether its value steps between keys instead of blending. Text and
 * shape paths are matched directly; a switch of an effect is looked up through the layer, by the
 * effect's id and the parameter's name. Without a layer no effect path counts.
 */
import { findGroup, findLeafProperty } from '../model/tree'
import type { GraphicLayer } from '../model/types'

const STEPPED_TEXT = new Set(['text/content', 'text/font', 'text/weight', 'text/italic'])
const STEPPED_CONTENT = /^contents\/[^/]+(\/items\/[^/]+)*\/(stops|dashes)$/

/** Switches of effects that no control shows as one. */
const STEPPED_EFFECTS: Readonly<Record<string, readonly string[]>> = {
  edgeDetect: ['invert'],
  hslSecondary: ['invert', 'showMask'],
  fractalNoise: ['invert'],
  'optics-compensation': ['reverse'],
  'photo-filter': ['preserveLuminosity'],
  'gradient-wipe': ['invert'],
  detailPreservingUpscale: ['alpha'],
}

export function isHoldProperty(path: string, layer?: Pick<GraphicLayer, 'root'>): boolean {
  if (STEPPED_TEXT.has(path) || STEPPED_CONTENT.test(path)) return true
  const [group, instance, param, ...rest] = path.split('/')
  // Paths that go below a parameter have a fourth part and are refused.
  if (group !== 'effects' || !layer || !param || rest.length > 0) return false
  const effect = findGroup(findGroup(layer.root, 'effects'), instance!)
  const id = findLeafProperty(effect, '_effectId')?.value
  return typeof id === 'string' && (STEPPED_EFFECTS[id]?.includes(param) ?? false)
}
