/*
 * Names, in German, the features of a clip that are not carried over into a graphic. Tables pair
 * each label shown to the user with a check, and lostOf returns the labels whose check gives
 * something truthy, in table order. clipWarnings runs the common table on every clip and adds the
 * shape or text table by clip type, then the keyed properties that no list of known keys covers.
 * For many shape rows analyseShape decides whether a feature is really lost.
 */
import { isNumber, isRecord } from '@/common/basics'
import { hasColorAdjustments } from '@/common/effects'
import { cropOf } from '@/common/geometry'
import type { ClipProps, TimelineClip } from '@/common/project'
import { isFittedText } from '@/common/text'
import { analyseShape } from './analysis'
import { isKeyed, type ShapeClipProps, shapeClipPropKeys, shapeOf, shapePropsOf } from './shapeProps'
import { hasPlainOutline, textAlignOf, textFrameOf } from './textLayer'

/**
 * Only the truthiness of the result counts, so a check may hand back an id, an object or a list
 * entry as it stands.
 */
type Check = (clip: TimelineClip, props: ClipProps) => unknown
/** What users call it, and whether a clip has it. */
type Rows = Readonly<Record<string, Check>>

/**
 * A missing value counts as neutral, so clips that never set the property raise nothing.
 */
const isOther = (value: unknown, neutral: unknown) => value != null && value !== neutral
const filled = (value: unknown) => Array.isArray(value) && value.length > 0
/**
 * Settings come either as a plain true or as an object with an enabled flag. An object without
 * that flag counts as off.
 */
const isOn = (value: unknown) => value === true || (isRecord(value) && value.enabled === true)

/**
 * Each key doubles as the subject of the sentence built by lost, so a new label here or in SHAPE
 * must be a German plural. The order of the rows is the order of the warnings.
 */
const COMMON: Rows = {
  Animationsvorgaben: ({ animation }, props) =>
    animation?.in ||
    animation?.out ||
    animation?.combo ||
    animation?.loop ||
    isOther(props.animation, 'none'),
  Übergänge: (clip) => clip.transitionIn || clip.transitionOut || clip.transition,
  Effekte: (clip, props) => [clip.effects, clip.effectInstances, props.effects].some(filled),
  'Farbkorrekturen und Filter': (clip, props) =>
    hasColorAdjustments(clip) ||
    ['brightness', 'contrast', 'saturation'].some((key) => isNumber(props[key]) && props[key] !== 100) ||
    ['hue', 'blur'].some((key) => isNumber(props[key]) && props[key] !== 0),
  Expressions: (_, { expressions }) => Object.keys(expressions ?? {}).length > 0,
  'Übergeordnete Ebenen': (clip) => clip.parentClipId,
  Masken: (clip, props) => filled(clip.bezierMasks) || isOn(props.mask),
  Spurmatten: (clip) => clip.trackMatteType,
  '3D-Eigenschaften': ({ enable3D }, props) => enable3D || props.enable3D,
  // Insets of zero crop nothing, and one that isn't a number fails the comparison too.
  Beschnitte: (_, props) => cropOf(props).some((inset) => Number(inset) > 0) || props.clipRect,
  'Responsive Anker': (_, { responsive }) => responsive,
  'Drehungen entlang des Wegs': (clip, { autoOrient }) =>
    autoOrient && (isKeyed(clip, 'posX') || isKeyed(clip, 'posY')),
  // A path needs two points before anything moves along it.
  Bewegungspfade: (_, { motionPath }) => Array.isArray(motionPath) && motionPath.length >= 2,
  'Geschwindigkeitskurven und -effekte': ({ speed }) => speed?.mode === 'curve' || speed?.mode === 'effect',
}

/**
 * Twist and wiggle count only with an effect: an angle of 0 or a size of 0 is ignored, while a
 * negative angle still counts. Merged paths and the wiggle transform count by being set.
 */
const PATH_CHANGES: Check = (clip, props: ShapeClipProps) => {
  const { twist, wigglePaths } = props as Record<string, Record<string, number> | undefined>
  return (
    filled(props.modifiers) ||
    props.mergePaths ||
    (twist?.angle ?? 0) !== 0 ||
    (wigglePaths?.size ?? 0) > 0 ||
    props.wiggleTransform ||
    filled(shapeOf(clip).shapeVertices)
  )
}

const isStaticallyRounded = (clip: TimelineClip) => {
  // A shape without a type is taken for a rectangle, so a roundness of 8 alone is enough. Keyed
  // roundness is left to its own row in SHAPE.
  const { shapeType = 'rectangle', roundness = 0 } = shapeOf(clip)
  return shapeType === 'rectangle' && roundness > 0 && !isKeyed(clip, 'shape.roundness')
}

const SHAPE: Rows = {
  // Several rows pair "the clip has it" with "the analysis found no way to keep it", so a feature
  // that the analysis can express raises no warning.
  Verläufe: (clip) => analyseShape(clip).hasLostGradient,
  'Mehrfache Flächen und Konturen': (clip) => analyseShape(clip).hasLists && !analyseShape(clip).lists,
  'Gestrichelte und verjüngte Konturen': (clip) => analyseShape(clip).hasLostStroke,
  // A single copy is no repetition, so only two or more count.
  Wiederholungen: (clip) => (shapePropsOf(clip).repeater?.copies ?? 0) > 1 && !analyseShape(clip).repeater,
  'Pfad-Modifikatoren': PATH_CHANGES,
  Partikel: (_, { particleEmitter }) => particleEmitter,
  'Mehrfache Pfad-Kürzungen': (clip) =>
    analyseShape(clip).hasActiveExtraTrims && !analyseShape(clip).extraTrims,
  Neigungen: (clip, { skew }) => (isNumber(skew) && skew !== 0) || isKeyed(clip, 'skew'),
  'Animierte Eckenrundungen': (clip) =>
    isKeyed(clip, 'shape.roundness') && !analyseShape(clip).movesRoundness,
  'Eckenrundungen bei animierter Größe': (clip) =>
    isStaticallyRounded(clip) && (isKeyed(clip, 'shape.width') || isKeyed(clip, 'shape.height')),
}

const isFitted = (props: ClipProps) =>
  isFittedText(props) || (props.overflowBehavior === 'shrink' && Number(props.textBoxWidth) > 0)

/**
 * These labels end up in brackets within one message, so unlike those of the other tables they
 * needn't be plural.
 */
const TEXT: Rows = {
  'Platz und Stil von Untertiteln': ({ captionData }) => captionData,
  Texteffekte: (_, props) => props.textEffect || props.fillGradientEnabled,
  // An outlineWidth of 2 passes without a warning if the outline is plain and has no inner line,
  // whereas a strokeWidth of 2 is reported regardless.
  Konturen: (_, props) =>
    props.outline ||
    props.textStroke ||
    Number(props.strokeWidth) > 0 ||
    (Number(props.outlineWidth) > 0 && (!hasPlainOutline(props) || props.innerLineEnabled)),
  Hintergrundformen: (_, props) =>
    isOther(props.backgroundShape, 'none') ||
    isOther(props.backgroundColor || 'transparent', 'transparent') ||
    props.bgBoxEnabled,
  'Bewegungen einzelner Buchstaben': (_, props) =>
    filled(props.textAnimators) || props.textAnimatorPresetId || props.textAnimator,
  'Schatten und Leuchten': (_, props) => props.shadowEnabled || props.glowEnabled,
  Tiefe: (_, props) => Number(props.extrusionDepth) > 0 || Number(props.bevelDepth) > 0,
  // Inside a text frame the alignment is lost only if textAlignOf finds none for it. Without a
  // frame everything but centred text is reported, so 'left' warns there.
  Ausrichtungen: (_, props) =>
    textFrameOf(props) ? !textAlignOf(props) : isOther(props.textAlign, 'center') || props.justification,
  'Schräg-, Unterstreichungs- und Großschreibungsstile': ({ props = {} }) =>
    !['normal', 'italic'].includes(String(props.fontStyle || 'normal')) ||
    isOther(props.textDecoration || 'none', 'none') ||
    !['none', 'uppercase'].includes(String(props.textTransform || 'none')),
  'Textrahmen mit Umbruch': (_, props) =>
    !textFrameOf(props) &&
    (props.textBoxWidth || (props.paragraphMode && props.textBox) || (props.wrapToWidth && props.textWidth)),
  'Textrahmen-Modi (Fester Rahmen, Auto-Zeilen, Auto-Größe)': (_, props) => isFitted(props),
  'Aussehen einzelner Wörter': (_, { wordStyles, wordActive }) => filled(wordStyles) || wordActive,
  'Wörter nacheinander': (_, { wordTimes }) => filled(wordTimes),
  'Abspann-Bewegungen': (_, { titleMode, rollCrawl }) =>
    titleMode === 'roll' || titleMode === 'crawl' || rollCrawl?.type,
  Pfade: (_, { textPath }) => textPath?.pathData,
}

/**
 * The checks destructure the props, which would throw on undefined, hence the empty object.
 */
const lostOf = (rows: Rows, clip: TimelineClip): string[] =>
  Object.keys(rows).filter((name) => rows[name]!(clip, clip.props ?? {}))

const lost = (what: string) => `${what} werden noch nicht übernommen`

/**
 * Skew and roundness are judged by rows of SHAPE. Listing them here keeps them from being named a
 * second time among the other animations.
 */
const KNOWN_SHAPE_KEYS = new Set<string>([
  ...Object.values(shapeClipPropKeys()),
  'skew',
  'shape.roundness',
  'shapeVertices',
])
const KNOWN_KEYS = new Set(['posX', 'posY', 'scale', 'rotation', 'opacity', 'content'])

function unknownKeys(clip: TimelineClip): string[] {
  const known = clip.type === 'shape' ? KNOWN_SHAPE_KEYS : KNOWN_KEYS
  const trims = clip.type === 'shape' ? (analyseShape(clip).extraTrims?.length ?? 0) : 0
  const isTrimKey = (key: string) => {
    // With two extra trims, places 1 and 2 are known, but trimPathsArray.0.start and
    // trimPathsArray.3.end are reported. Any other key gives NaN, which fails both comparisons.
    const place = Number(/^trimPathsArray\.(\d+)\.(start|end)$/.exec(key)?.[1])
    return place >= 1 && place <= trims
  }
  return Object.keys(clip.keyframes ?? {}).filter(
    (key) => isKeyed(clip, key) && !known.has(key) && !isTrimKey(key),
  )
}

/** What of a clip a graphic can't hold yet, in words for its user. */
export function clipWarnings(clip: TimelineClip): string[] {
  const props = shapePropsOf(clip)
  const warnings = lostOf(COMMON, clip).map(lost)
  if (clip.timeRemap?.enabled) warnings.push('Zeitverzerrung wird noch nicht übernommen')
  if (isOn(props.motionBlur)) warnings.push('Bewegungsunschärfe wird noch nicht übernommen')
  if (clip.type === 'shape') {
    warnings.push(...lostOf(SHAPE, clip).map(lost))
  }
  // A text clip gets one message for all its formats, such as "Textformatierungen (Konturen,
  // Tiefe) werden noch nicht übernommen".
  const formats = clip.type === 'text' ? lostOf(TEXT, clip) : []
  if (formats.length > 0) warnings.push(lost(`Textformatierungen (${formats.join(', ')})`))
  // These are raw property names: a text clip with keyed skew is told of "skew", as only shapes
  // have that key on their list.
  const keys = unknownKeys(clip)
  if (keys.length > 0) warnings.push(lost(`Weitere Animationen (${keys.join(', ')})`))
  return warnings
}
