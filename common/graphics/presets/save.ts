/*
 * Collects the effects, the enabled layer styles and the text animators of a layer into a preset.
 * One start time is found first and taken off every key, so the distances in time between
 * different properties survive. Switches and identifiers that the preset keeps in fields of its
 * own, or leaves out, are not repeated among the properties.
 */
import {
  EFFECT_ENABLED,
  EFFECT_ID,
  effectIdOf,
  findEffectsGroup,
  isEffectEnabled,
} from '../effects/instances'
import { resolvedKeys } from '../keys/roving'
import { makeGraphicId } from '../model/ids'
import { childGroups, findGroup, findLeafProperty, isPropertyGroup, leavesOf } from '../model/tree'
import type { GraphicGroup, GraphicLayer } from '../model/types'
import { STYLE_ENABLED, STYLES_GROUP } from '../styles/styles'
import { animatorProperties, animatorSelectors, textAnimatorGroups } from '../text/animators'
import { animatorName } from '../text/create'
import type { PresetProperty, UserGraphicPreset } from './types'

/** What a layer can hand on to others, its times counted from its first key. */
export function layerToPreset(
  layer: GraphicLayer,
  { id = makeGraphicId('pre'), name = layer.name }: { id?: string; name?: string } = {},
): UserGraphicPreset {
  // Looks at all leaves of the layer, also those that the preset leaves out. If the first key of
  // all sits at 30 and an effect has one at 45, the effect's key is stored at 15.
  const times = leavesOf(layer.root).flatMap((leaf) => resolvedKeys(leaf).map(({ t }) => t))
  const start = times.length > 0 ? times.reduce((least, t) => Math.min(least, t)) : 0
  // Takes only the direct leaves of a group, not those of groups inside it, and a missing group
  // gives an empty list. Keys lose their id and roving flag, which PresetKey doesn't have.
  const propsOf = (group: GraphicGroup | null, ...without: string[]): PresetProperty[] =>
    (group?.children ?? []).flatMap((leaf) =>
      isPropertyGroup(leaf) || without.includes(leaf.matchName)
        ? []
        : {
            matchName: leaf.matchName,
            value: leaf.value,
            keys: resolvedKeys(leaf).map(({ id: _, roving: _roving, ...key }) => ({
              ...key,
              t: key.t - start,
            })),
          },
    )
  const textAnimators = textAnimatorGroups(layer).map((animator) => ({
    name: animatorName(animator),
    props: propsOf(animatorProperties(animator)),
    selectors: childGroups(animatorSelectors(animator)).flatMap((selector) => {
      // A selector of another kind is left out; readPreset would drop it as well.
      const kind = findLeafProperty(selector, 'kind')?.value
      return kind === 'range' || kind === 'wiggly'
        ? { kind: kind as 'range' | 'wiggly', props: propsOf(selector, 'kind') }
        : []
    }),
  }))
  // A disabled effect is kept along with its flag, whereas a disabled style is left out, since
  // styles have no such field in a preset.
  return {
    id,
    name,
    effects: childGroups(findEffectsGroup(layer)).map((instance) => ({
      effectId: effectIdOf(instance),
      enabled: isEffectEnabled(instance),
      props: propsOf(instance, EFFECT_ID, EFFECT_ENABLED),
    })),
    // Whoever applies a style switches it on.
    styles: childGroups(findGroup(layer.root, STYLES_GROUP))
      .filter((style) => findLeafProperty(style, STYLE_ENABLED)?.value)
      .map((style) => ({ style: style.matchName, props: propsOf(style, STYLE_ENABLED) })),
    ...(textAnimators.length > 0 && { textAnimators }),
  }
}
