/*
 * Lays a stored preset over a layer: effects first, then styles, then text animators, each step
 * working on the layer that the one before returned. New effects and animators are built from
 * their definitions and then filled from the preset, so unknown names and values of a wrong kind
 * fall away instead of getting into the document. Keys are moved to the time of applying and get
 * new ids. A step that doesn't suit the kind of layer returns it unchanged.
 */
import { EFFECT_ENABLED, EFFECT_ID, makeEffectGroup } from '../effects/instances'
import { findGraphicEffect } from '../effects/specs'
import { valuesEqual } from '../model/checks'
import { makeGraphicId } from '../model/ids'
import { findGroup, mapLeaves, updateGroup } from '../model/tree'
import type { GraphicGroup, GraphicKey, GraphicLayer, GraphicLeaf } from '../model/types'
import type { PresetProperty, UserGraphicPreset } from '../presets/types'
import { LAYER_STYLE_DEFS } from '../styles/definitions'
import { takesLayerStyles } from '../styles/styles'
import { textAnimatorGroups } from '../text/animators'
import {
  animatorName,
  makeTextAnimator,
  makeTextSelector,
  nextAnimatorName,
  SELECTOR_PARAMS,
} from '../text/create'
import { changeEffects, takesEffects } from './effects'
import { changeStyle, withSwitch } from './styles'
import { appendAnimator } from './textAnimators'
import { isCompatibleValue } from './values'

/** A value of the preset with its keys from a time on; values of another kind leave the property as it is. */
function placed(leaf: GraphicLeaf, props: readonly PresetProperty[], at: number): GraphicLeaf {
  const prop = props.find(({ matchName }) => matchName === leaf.matchName)
  // The very same leaf comes back here, with its keys and ids.
  if (!prop || !isCompatibleValue(leaf.value, prop.value)) return leaf
  // A key of a wrong kind is dropped by itself, and the others stay. New ids let one preset be
  // applied twice without clashes; with at = 100 a key stored at 3 lands on 103.
  const keys = prop.keys
    .filter(({ v }) => isCompatibleValue(leaf.value, v))
    .map((key): GraphicKey => ({ ...key, id: makeGraphicId('key'), t: at + key.t }))
  return { ...leaf, value: prop.value, keys }
}

/**
 * Leaves named in kept are not overwritten, whatever the preset says about them.
 */
const placeAll = (group: GraphicGroup, props: readonly PresetProperty[], at: number, ...kept: string[]) =>
  mapLeaves(group, (leaf) => (kept.includes(leaf.matchName) ? leaf : placed(leaf, props, at)))

const withEffects = (layer: GraphicLayer, { effects }: UserGraphicPreset, at: number): GraphicLayer => {
  const instances = effects.flatMap(({ effectId, enabled, props }) => {
    const spec = findGraphicEffect(effectId)
    if (!spec) return []
    // The id must stay the one just made, or two uses of a preset could share it. The switch is
    // kept out because the preset stores it as a flag of its own, written below as 1 or 0.
    const group = placeAll(makeEffectGroup(spec), props, at, EFFECT_ID, EFFECT_ENABLED)
    return mapLeaves(group, (leaf) =>
      leaf.matchName === EFFECT_ENABLED ? { ...leaf, value: enabled ? 1 : 0 } : leaf,
    )
  })
  // Put after the effects the layer already has, which stay as they are.
  return takesEffects(layer) ? changeEffects(layer, (old) => [...old, ...instances]) : layer
}

/**
 * placed gives keys new ids each time, so with them an animated leaf would never equal its old
 * self.
 */
const withoutIds = ({ value, keys }: GraphicLeaf) => ({ value, keys: keys.map(({ id: _, ...key }) => key) })

/** The styles of the preset over those of the layer: what it doesn't name stays. */
const withStyles = (layer: GraphicLayer, { styles }: UserGraphicPreset, at: number): GraphicLayer =>
  takesLayerStyles(layer.kind)
    ? LAYER_STYLE_DEFS.reduce((next, { name }) => {
        // Going through the definitions and not through the preset means that a style name without
        // a definition is passed over.
        const preset = styles.find(({ style }) => style === name)
        if (!preset) return next
        return changeStyle(next, name, (group) => {
          // Where values and keys already agree the old leaf stays, and with it the key ids that
          // others may refer to.
          const merged = mapLeaves(group, (old) => {
            const leaf = placed(old, preset.props, at)
            return valuesEqual(withoutIds(leaf), withoutIds(old)) ? old : leaf
          })
          // A style named by the preset ends up switched on, even if the layer had it off.
          return withSwitch(merged, 1)
        })
      }, layer)
    : layer

function placedSelector(
  { kind, props }: { kind: 'range' | 'wiggly'; props: readonly PresetProperty[] },
  at: number,
) {
  const group = placeAll(makeTextSelector(kind), props, at, 'kind')
  // Fixed parameters take the value of the preset but can't be animated, so keys that came along
  // are removed.
  const fixed = SELECTOR_PARAMS[kind].filter((param) => param.fixed).map(({ name }) => name)
  return mapLeaves(group, (leaf) => (fixed.includes(leaf.matchName) ? { ...leaf, keys: [] } : leaf))
}

function withAnimators(
  layer: GraphicLayer,
  { textAnimators = [] }: UserGraphicPreset,
  at: number,
): GraphicLayer {
  if (layer.kind !== 'text') return layer
  return textAnimators.reduce((next, preset) => {
    // Names are read from the layer as it has grown so far, so two animators of one preset with
    // the same name are told apart as well.
    const names = textAnimatorGroups(next).map(animatorName)
    const name = names.includes(preset.name) ? nextAnimatorName(next) : preset.name
    const made = makeTextAnimator(
      name,
      preset.props.map(({ matchName }) => matchName),
    )
    // The animator was made with just the properties the preset names; here they get its values
    // and keys.
    const properties = placeAll(findGroup(made, 'properties')!, preset.props, at)
    const selectors = preset.selectors.map((selector) => placedSelector(selector, at))
    // The selectors of the preset replace those the new animator was made with. If the preset has
    // none, the animator is left with none. The group is wrapped in an object with a root because
    // updateGroup works on such.
    const filled = updateGroup(
      updateGroup({ root: made }, 'properties', () => properties),
      'selectors',
      (group) => ({ ...group!, children: selectors }),
    )
    return appendAnimator(next, filled.root)
  }, layer)
}

export const applyPreset = (layer: GraphicLayer, preset: UserGraphicPreset, at: number): GraphicLayer =>
  withAnimators(withStyles(withEffects(layer, preset, at), preset, at), preset, at)
