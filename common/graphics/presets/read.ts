/*
 * Turns a stored value of unknown form into a preset, checking it level by level down to the
 * single key. A bad id, name, effects list or styles list rejects the whole preset. Below that, a
 * faulty entry is dropped and its neighbours stay, either through a filter or by handing flatMap
 * an empty list. Presets, properties and keys are rebuilt field by field, so extra fields on them
 * get lost.
 */
import { isNumber, isRecord, listIn, recordsIn } from '@/common/basics'
import { isBezierPath, isFilledText, isNumberList } from '../model/checks'
import type { GraphicValue, KeyEase } from '../model/types'
import { findLayerStyle } from '../styles/styles'
import { TEXT_ANIMATOR_PROPERTIES } from '../text/animators'
import type { PresetKey, PresetProperty, UserGraphicPreset } from './types'

const isValue = (value: unknown): value is GraphicValue =>
  isNumber(value) || typeof value === 'string' || isNumberList(value) || isBezierPath(value)

const isInterp = (value: unknown) => value === 'linear' || value === 'bezier' || value === 'hold'

const readEase = (ease: unknown): KeyEase | null =>
  isRecord(ease) && isNumber(ease.speed) && isNumber(ease.influence)
    ? { speed: ease.speed, influence: ease.influence }
    : null

/**
 * Gives a list of one key or none. A negative time, an unknown interpolation or an incomplete ease
 * drops the key, while faulty spatial data costs it only the spatial part.
 */
function readKey(key: unknown): PresetKey[] {
  if (!isRecord(key) || !isNumber(key.t) || key.t < 0 || !isValue(key.v)) return []
  const easeIn = readEase(key.easeIn)
  const easeOut = readEase(key.easeOut)
  if (!isInterp(key.inInterp) || !isInterp(key.outInterp) || !easeIn || !easeOut) return []
  const { spatial } = key
  const hasSpatial =
    isRecord(spatial) &&
    isNumberList(spatial.inTangent) &&
    isNumberList(spatial.outTangent) &&
    typeof spatial.auto === 'boolean'
  // Times become whole numbers here, so 12.6 is read as 13. The sign was checked before rounding,
  // so -0.4 is already out.
  return [
    {
      t: Math.round(key.t),
      v: key.v,
      inInterp: key.inInterp as PresetKey['inInterp'],
      outInterp: key.outInterp as PresetKey['outInterp'],
      easeIn,
      easeOut,
      ...(hasSpatial && {
        spatial: {
          inTangent: spatial.inTangent as number[],
          outTangent: spatial.outTangent as number[],
          auto: spatial.auto as boolean,
        },
      }),
    },
  ]
}

/**
 * A property whose keys are all faulty still stays, with its fixed value and an empty key list.
 */
const readProps = (props: unknown): PresetProperty[] =>
  listIn(props).flatMap((prop) =>
    isRecord(prop) && isFilledText(prop.matchName) && isValue(prop.value)
      ? {
          matchName: prop.matchName,
          value: prop.value,
          keys: listIn(prop.keys).flatMap(readKey),
        }
      : [],
  )

/**
 * Only text animators are held to a list of known names; properties of effects and styles pass
 * under whatever name they carry.
 */
const isAnimated = ({ matchName }: PresetProperty) =>
  TEXT_ANIMATOR_PROPERTIES.some(({ name }) => name === matchName)

/** A stored preset with everything in it that makes sense; none when it is no preset. */
export function readPreset(stored: unknown): UserGraphicPreset | null {
  // The name may be empty, as only its type is checked.
  if (!isRecord(stored) || !isFilledText(stored.id) || typeof stored.name !== 'string') return null
  if (!Array.isArray(stored.effects) || !Array.isArray(stored.styles)) return null
  // Unlike effects and styles, text animators are no condition for a preset. A selector's kind has
  // a field of its own, so a property of that name is taken out of its list.
  const textAnimators = recordsIn(stored.textAnimators)
    .filter(({ name }) => typeof name === 'string')
    .map(({ name, props, selectors }) => ({
      name: name as string,
      props: readProps(props).filter(isAnimated),
      selectors: recordsIn(selectors)
        .filter(({ kind }) => kind === 'range' || kind === 'wiggly')
        .map((selector) => ({
          kind: selector.kind as 'range' | 'wiggly',
          props: readProps(selector.props).filter(({ matchName }) => matchName !== 'kind'),
        })),
    }))
  // An effect counts as enabled unless the stored flag is exactly false, so one without the flag
  // is on.
  return {
    id: stored.id,
    name: stored.name,
    effects: recordsIn(stored.effects)
      .filter(({ effectId }) => isFilledText(effectId))
      .map(({ effectId, enabled, props }) => ({
        effectId: effectId as string,
        enabled: enabled !== false,
        props: readProps(props),
      })),
    styles: recordsIn(stored.styles)
      .filter(({ style }) => findLayerStyle(style))
      .map(({ style, props }) => ({ style: style as string, props: readProps(props) })),
    ...(textAnimators.length > 0 && { textAnimators }),
  }
}
