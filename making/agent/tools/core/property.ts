import { clipAudioOf, isTrackAudible } from '@/common/audio'
import { byWord, clamp, inCapitals, isRecord, lookUp } from '@/common/basics'
import { captionLanguage, isCaption } from '@/common/captions'
import { type EditorAction, editorReducer, heardBeside, propertyActions, soundBeside } from '@/common/editing'
import { bundledWeightsOf } from '@/common/fonts'
import { type ResponsivePlacement, responsiveShift } from '@/common/frame'
import { mostCropOf } from '@/common/geometry'
import { shapePropsOf, valuesEqual } from '@/common/graphics'
import { type Fit, seenPlace } from '@/common/layout'
import {
  type ClipProps,
  canvasOf,
  clipKind,
  clipProperty,
  type EditorState,
  emptyTrack,
  mediumOf,
  type PropertyRow,
  propertiesOfClip,
  propertyOfClip,
  settingOfClip,
  type TimelineClip,
} from '@/common/project'
import { knownFontName, textOf } from '@/common/text'
import { clipColor, readPaint } from '../../shapes/color'
import { choiceFrom, numberFrom, percentFrom, refuseMoreOrLess, switchFrom } from '../fields'
import { atPlayhead, clampToRange, clipNamed, howItMoves, isText, listed, refuse } from '../input'
import { lateFadeNotes } from '../tail'
import { movingActions, withCourse } from './moving'
import { lineBreaks } from './text'
import { trackTypeForClip } from './trackTypes'

/** Properties with other names that models give them; the first that a clip has is meant. */
const OTHER_NAMES = Object.entries({
  posX: 'x',
  posY: 'y',
  fontSize: 'size',
  scale: 'size zoom',
  fontFamily: 'font',
  color: 'fontColor textColor solidColor fillColor fill',
  fontWeight: 'bold',
  fontStyle: 'italic',
  textDecoration: 'underline',
  textTransform: 'uppercase',
  textAlign: 'align',
  opacity: 'alpha',
  rotation: 'rotate',
  text: 'content',
  title: 'name',
  muted: 'mute',
  'stroke.width': 'strokeWidth',
  outlineWidth: 'strokeWidth',
  'shape.width': 'width',
  'shape.height': 'height',
  bgBoxRadius: 'borderRadius cornerRadius',
  'shape.roundness': 'roundness borderRadius cornerRadius',
  shadowEnabled: 'shadow',
  glowEnabled: 'glow',
  strokeColor: 'stroke',
  outlineColor: 'stroke strokeColor outline',
  backgroundColor: 'background',
  blurredBackground: 'bgBlur backgroundBlur',
})

/** What sets them in place of the properties that models name. */
const OTHER_TOOLS = byWord({
  move_clip: 'start trackId',
  '"posX" and "posY"': 'position',
  trim_clip: 'duration inPoint outPoint',
  set_speed: 'speed rate',
  apply_effect: 'effects effectInstances',
  'apply_effect with gaussianBlur': 'blur',
  'add_shapes, which draws a new one': 'shape shapeType',
  '"scale", in percent': 'width height',
  '"flipH" or "flipV"': 'flip',
  '"cropTop", "cropRight", "cropBottom" and "cropLeft", each in percent': 'crop',
  'Eigenschaften › Video › Frame › Maskenform, as only the user can': 'mask borderRadius cornerRadius',
  'set_color with exposure': 'brightness',
  set_color: 'exposure contrast saturation temperature simpleColor',
  set_transition: 'transition transitionIn transitionOut',
  text_preset: 'animation',
  'set_transition with direction in and kind fade': 'fadeIn',
  'set_transition with direction out and kind fade': 'fadeOut',
  '"scale", "posX", "posY", "rotation" or "opacity" with a value such as {"from": 100, "to": 130}':
    'keyframes keyframedProps moves',
  'Eigenschaften › Geschwindigkeit › Rückwärts, as only the user can': 'reverse isReversed',
  '"opacity" with 0': 'hidden',
  '"opacity" with 0, or "muted" for sounds': 'disabled',
})

const kindOf = ({ type, captionData }: TimelineClip) => (captionData ? 'caption' : `${type} clip`)

const settableNames = (clip: TimelineClip) =>
  Object.entries(propertiesOfClip(clip)).flatMap(([name, row]) => (row.kind === 'record' ? [] : [name]))

const WEIGHTS: Readonly<Record<string, number>> = { bold: 700, fett: 700, true: 700, normal: 400, false: 400 }

interface Property {
  name: string
  row: PropertyRow
}

/** A property of a clip by any of its names; raises what it is called or who else changes it. */
function propertyNamed(clip: TimelineClip, given: string): Property {
  // The words of a title are what people see of it.
  const own = given === 'title' && clip.type === 'text' ? 'text' : given
  const meant = OTHER_NAMES.filter(([, names]) => names.split(' ').includes(given)).map(([name]) => name)
  for (const known of [own, ...meant]) {
    const { shapeType = 'rectangle' } = shapePropsOf(clip).shape ?? {}
    // A line has no area to be filled.
    const name = clip.type === 'shape' && shapeType === 'line' && known === 'color' ? 'strokeColor' : known
    const row = propertyOfClip(clip, name)
    if (row && name.startsWith('shape.') && shapeType !== 'rectangle')
      refuse(`this ${shapeType} has no ${given} to be set here: update_shape changes its size with w and h`)
    if (row && row.kind !== 'record') return { name, row }
  }
  if (given === 'animation' && clip.type !== 'text')
    refuse(`a ${kindOf(clip)} has no animation of its own — ${howItMoves(clip)}`)
  const tool = lookUp(OTHER_TOOLS, given)
  const inside =
    clip.type === 'graphic'
      ? '. What is drawn in it, words and colours too, is changed in its own project, which the user opens by a right click on the clip › Grafik bearbeiten'
      : ''
  return refuse(
    tool
      ? `${given} is no property to be set here: use ${tool}`
      : `a ${kindOf(clip)} has no property ${given} that can be set — it has ${listed(settableNames(clip))}${inside}`,
  )
}

/** "italic: true" is the choice "italic" of its property, and "italic: false" ends that alone. */
function choiceMeant({ name, row }: Property, clip: TimelineClip, given: string, value: unknown): unknown {
  const isOn = row.kind === 'choice' && Object.hasOwn(row.choices, given) ? switchFrom(value) : null
  if (row.kind !== 'choice' || isOn === null) return value
  const now = settingOfClip(clip, name)
  return isOn ? given : now === given ? row.initial : now
}

/** A font as the editor spells it. Nobody knows here what else is installed. */
function fontFor(wanted: string, notes: string[]): string {
  const known = knownFontName(wanted)
  if (!known)
    notes.push(
      `${wanted} is none of the editor's usual fonts: where it is neither installed nor found online, another one is drawn`,
    )
  return known ?? wanted
}

const OF_GRADIENT: ReadonlySet<string> = new Set(['fillGradientTop', 'fillGradientBottom'])

function valueFor({ name, row }: Property, clip: TimelineClip, value: unknown, notes: string[]): unknown {
  const wrong = (what: string) =>
    refuse(`${name} of clip ${clip.id} must be ${what}, got ${JSON.stringify(value)}`)
  switch (row.kind) {
    case 'words':
      if (!isText(value) && typeof value !== 'number') return wrong('a text')
      return name === 'fontFamily' ? fontFor(String(value), notes) : lineBreaks(String(value))
    case 'color': {
      if (!OF_GRADIENT.has(name) && clip.type !== '3dModel')
        return clipColor(value) ?? wrong('a colour such as #ff8800')
      const { color, opacity = 100 } = readPaint(value) ?? wrong('a colour such as #ff8800')
      if (opacity < 100) notes.push(`${name} lets nothing through: opacity does that for the whole clip`)
      return color
    }
    case 'switch':
      return switchFrom(value) ?? wrong('true or false')
    case 'choice': {
      const words = Object.fromEntries(Object.entries(row.choices).map(([choice, label]) => [label, choice]))
      const choices = Object.keys(row.choices)
      // Nothing chosen is an empty word there.
      if (choices.includes('')) words.none = ''
      return (
        choiceFrom(value, choices, words) ??
        wrong(`one of ${listed(choices.map((choice) => choice || 'none'))}`)
      )
    }
    case 'number': {
      const number =
        numberFrom(name === 'fontWeight' ? (WEIGHTS[String(value)] ?? value) : value) ?? wrong('a number')
      const weights = bundledWeightsOf(String(settingOfClip(clip, 'fontFamily')), false)
      if (name === 'fontWeight' && weights[0] && !weights.includes(number)) wrong(`one of ${weights.join()}`)
      const [least, most] = row.range
      if (row.unit === '%' && least === 0) refuseMoreOrLess(value, name)
      // Nobody would see letters without a size, and a height of lines in pixels is none.
      const isOut = row.unit === '×' && number !== clamp(number, least, most)
      if (isOut || (least === 0 ? number < 0 : least >= 1 && number < 1))
        wrong(`a number from ${least} to ${most}`)
      const now = Number(settingOfClip(clip, name)) || 0
      if (now !== 0 && /^\s*\+[^%]*$/.test(String(value)))
        refuse(`${name} takes the new value, and ${value} would make it ${now + number}`)
      const isPercent = String(value).includes('%')
      if (row.unit !== '%') return isPercent ? wrong(`a number${row.unit ? ` in ${row.unit}` : ''}`) : number
      // A balance of -1 is all to the left.
      const percent = isPercent ? number : Math.sign(number) * percentFrom(Math.abs(number), most)
      if (percent !== number) notes.push(`${name} ${number} was read as ${percent} percent`)
      // A crop told in pixels would leave nothing of the picture.
      const room = name.startsWith('crop') ? mostCropOf(clip.props ?? {}, name) : percent
      if (percent > room) wrong(`a number from 0 to ${room}, in percent`)
      // Nothing is more than all of it, and sounds break above theirs.
      return most === 100 || row.at?.startsWith('audio.')
        ? clampToRange(percent, name, { min: least, max: most }, notes)
        : percent
    }
    case 'record':
      return value
  }
}

/** The ground of a title is the box that people find among its settings, unless it has a shape of its own. */
function boxOf(clip: TimelineClip, given: string, value: unknown): ClipProps | null {
  const { backgroundShape = 'none', backgroundColor = 'transparent', bgBoxOpacity = 100 } = clip.props ?? {}
  const isGround = ['background', 'backgroundColor', 'bgBoxColor'].includes(given)
  if (clip.type !== 'text' || clip.captionData || !isGround || backgroundShape !== 'none') return null
  const isNone = clipColor(value) === 'transparent' || switchFrom(value) === false
  const paint = readPaint(value)
  const plain = backgroundColor === 'transparent' ? {} : { backgroundColor: 'transparent' }
  if (isNone) return { ...plain, bgBoxEnabled: false }
  return (
    paint && {
      ...plain,
      bgBoxEnabled: true,
      bgBoxColor: paint.color,
      bgBoxOpacity: paint.opacity ?? bgBoxOpacity,
    }
  )
}

/** Told of a place that counts from where the frame holds a text, such as most captions, and not from its middle. */
function heldNotes(state: EditorState, clip: TimelineClip, name: string): string[] {
  const placement = clip.props?.responsive as ResponsivePlacement | undefined
  const held = responsiveShift(placement, state.tracks, clip.start, canvasOf(state))
  const from = Math.round(name === 'posX' ? held.x : name === 'posY' ? held.y : 0)
  return from === 0
    ? []
    : [`${name} counts from where the frame holds it, ${from} pixels from the centre: ${-from} is the middle`]
}

/** Told of a sound that nobody hears, however loud it is set. */
function silentNotes(state: EditorState, clip: TimelineClip, name: string, value: unknown): string[] {
  if (name !== 'volume' && (name !== 'muted' || value)) return []
  const sound = soundBeside(state, clip) ?? clip
  if (name === 'volume' && clipAudioOf(sound).muted)
    return ['it is muted and stays silent: set muted to false to hear it']
  const { track } = clipNamed(state, sound.id)
  return isTrackAudible(track, state.tracks, state.trackControls)
    ? []
    : [`it stays silent, since track ${track.id} is muted or another plays alone: see set_track_audio`]
}

/** Told of what else is heard with a picture, such as a recorder beside its camera's own sound. */
function otherSoundNotes(state: EditorState, clip: TimelineClip, { name, row }: Property): string[] {
  if (!row.at?.startsWith('audio.')) return []
  const others = heardBeside(state, clip).map(({ id }) => id)
  return others.length > 0
    ? [
        `${listed(others)} is heard with it and keeps its ${name}: set it there, too, if all of its sound is meant`,
      ]
    : []
}

/** Told of a shape that has no line of which a part could be seen. */
function lineNotes(clip: TimelineClip, name: string): string[] {
  const { shape, stroke, strokes } = shapePropsOf(clip)
  const hasLine = stroke || strokes?.length || shape?.shapeType === 'line'
  return name.startsWith('trimPaths.') && !hasLine ? ['it has no line yet: strokeColor gives it one'] : []
}

const isCapitals = (text: string) => text === inCapitals(text) && text !== text.toLowerCase()

/** One caption that is corrected stays like the others, which may be written in capitals. */
function likeOthers(state: EditorState, clip: TimelineClip, words: unknown): unknown {
  const captions = isCaption(clip) ? clipNamed(state, clip.id).track.clips.filter(isCaption) : []
  return isCapitals(captions.map(textOf).join(' ')) ? inCapitals(String(words), captionLanguage(clip)) : words
}

export const expressionNotes = ({ props }: TimelineClip, names: readonly string[]) =>
  names
    .filter((name) => props?.expressions?.[name])
    .map(
      (name) => `its expression changes ${name} too, and may undo this: the user ends it by the fx beside it`,
    )

/** The edits that set a property as a model names it, and what it should know of them. */
export function settingActions(state: EditorState, clip: TimelineClip, given: string, value: unknown) {
  const notes: string[] = []
  const box = boxOf(clip, given, value)
  if (box) {
    const change: EditorAction = { type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: box } }
    return { actions: [change], name: 'bgBoxColor', value: box.bgBoxColor ?? 'none', notes }
  }
  const property = propertyNamed(clip, given)
  const { name } = property
  notes.push(...otherSoundNotes(state, clip, property), ...expressionNotes(clip, [name]))
  const moving = property.row.kind === 'number' && movingActions(state, clip, name, value, notes)
  if (moving)
    return { actions: moving, name, value, notes: [...notes, ...silentNotes(state, clip, name, value)] }
  const read = valueFor(property, clip, choiceMeant(property, clip, given, value), notes)
  const set = name === 'text' ? likeOthers(state, clip, read) : read
  if (name === 'textTransform' && set === 'none' && isCapitals(textOf(clip)))
    notes.push('its words are written in capitals themselves: text changes them')
  const time = clamp(state.playheadPosition - clip.start, 0, clip.duration)
  const own = { ...state, autoKeyframe: false }
  notes.push(...heldNotes(state, clip, name))
  const course = withCourse(state, clip, name, set)
  const actions = course ?? [...propertyActions(own, clip, name, set, time)]
  // What is cropped or turned is whole or fills the frame as it is seen.
  const place =
    name === 'fitMode' && seenPlace(clip, mediumOf(clip, state.media), canvasOf(state), set as Fit)
  if (place) actions.push({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props: place } })
  notes.push(...silentNotes(state, clip, name, set), ...lineNotes(clip, name))
  if (course) notes.push(`it keeps its moves, which {"from": ${set}, "to": ${set}} ends`)
  else if (actions.some(({ type }) => type === 'ADD_KEYFRAME'))
    notes.push(`${atPlayhead([name])}, ${time}s after the clip's start`)
  const heard = soundBeside(state, clip) ?? clip
  if ((name === 'fadeIn' || name === 'fadeOut') && set) {
    if (Number(set) > heard.duration) notes.push(`it fades for ${heard.duration}s, as long as it is heard`)
    if (clipKind(clip)?.picture !== null)
      notes.push('only its sound fades — set_transition lets the picture fade')
  }
  if (name === 'fadeOut' && set) notes.push(...lateFadeNotes(state, heard))
  const { textWidth, textBoxWidth, textFit, posX } = clip.props ?? {}
  const hasRoom = textWidth || textBoxWidth || textFit?.fixed
  const isOneLine = !clip.captionData && !hasRoom && !textOf(clip).includes('\n')
  if (name === 'textAlign' && isOneLine && !posX)
    notes.push('its one line stays in the middle: posX moves it to a side')
  if (name === 'text' && clip.sourceTextKeyframes?.length) {
    actions.unshift({ type: 'SET_SOURCE_TEXTS', payload: { clipId: clip.id, texts: [] } })
    notes.push('its words changed over time and now stand still — animate_text lets them type or count again')
  }
  return { actions, name, value: set, notes }
}

/** Whether nobody chose it: models copy whole records, and other kinds of clips have more in them. */
const isInitial = (name: string, value: unknown) =>
  clipProperty(name)?.initial === value || value === null || (Array.isArray(value) && value.length === 0)

/** Whether another clip of its kind has just that, which can only be copied. */
const isCopied = ({ tracks }: EditorState, { type }: TimelineClip, name: string, value: unknown) =>
  tracks.some(({ clips }) =>
    clips.some((clip) => clip.type === type && valuesEqual(clip.props?.[name], value)),
  )

/** What looks at other values: a place moves the box, a shadow gets an offset, and one line is aligned by its place. */
const LAST: ReadonlySet<string> = new Set(
  'clipRect shadowEnabled shadowColor shadowOpacity textAlign align'.split(' '),
)

/** A clip that lies nowhere yet, with properties as a model names them. */
export function withSettings(
  state: EditorState,
  clip: TimelineClip,
  values: Readonly<Record<string, unknown>>,
  notes: string[],
): TimelineClip {
  const track = { ...emptyTrack({ id: 'new', name: '', type: trackTypeForClip(clip.type) }), clips: [clip] }
  let scratch: EditorState = { ...state, tracks: [track], linkedPairs: [], playheadPosition: clip.start }
  const made = () => scratch.tracks[0]!.clips[0]!
  // What is said to be off stays so, whatever else is said of its look.
  const offLast = Object.entries(values).toSorted(([, a], [, b]) => Number(!a) - Number(!b))
  const inOrder = offLast.toSorted(([a], [b]) => Number(LAST.has(a)) - Number(LAST.has(b)))
  for (const [name, value] of inOrder) {
    if (isInitial(name, value)) continue
    const row = propertyOfClip(made(), name)
    // Forms and the like are whole records, which nobody changes by a single value.
    const isStored = !row || row.kind === 'record'
    const isWhole = isStored && ((row && isRecord(value)) || isCopied(state, clip, name, value))
    const setting = isWhole
      ? { actions: propertyActions(scratch, made(), name, value), notes: [] }
      : settingActions(scratch, made(), name, value)
    scratch = setting.actions.reduce(editorReducer, scratch)
    notes.push(...setting.notes)
  }
  return made()
}
