import { textOf } from '../text/words'
import { BLEND_MODES } from './blendModes'
import type { ClipType, TimelineClip } from './clip'
import { CLIP_PROPERTIES, type ClipPropertyGroup, clipPropertiesOf, clipProperty } from './clipProperties'
import { valueAtPath } from './propertyPaths'
import { choice, color, number, onOff, type PropertyRow, record, words } from './propertyRows'
import { TEXT_LOOK } from './textLook'

type Rows = Readonly<Record<string, PropertyRow>>

const numbers = (...groups: ClipPropertyGroup[]): Rows =>
  Object.fromEntries(clipPropertiesOf(...groups).map((name) => [name, CLIP_PROPERTIES[name]]))

const records = (label: string, ...names: string[]): Rows =>
  Object.fromEntries(names.map((name) => [name, record(label)]))

const needing = (rows: Rows, needs: PropertyRow['needs']): Rows =>
  Object.fromEntries(Object.entries(rows).map(([name, row]) => [name, { ...row, needs }]))

/** Of every clip. */
const NOTED: Rows = {
  title: { ...words('Name'), at: 'title' },
  notes: { ...words('Notizen'), at: 'notes' },
  locked: { ...onOff('Gesperrt'), at: 'locked' },
}

const HEARD: Rows = {
  ...numbers('sound'),
  muted: { ...onOff('Stumm'), at: 'audio.muted' },
  fadeIn: { ...number('Einblenden', 's', 0, [0, 60], 0.1), at: 'audio.fadeIn' },
  fadeOut: { ...number('Ausblenden', 's', 0, [0, 60], 0.1), at: 'audio.fadeOut' },
}

/** A composition is as loud as its clips, and has no sides of its own. */
const { pan: _, ...NESTED_SOUND } = HEARD

const CROP = ['cropTop', 'cropRight', 'cropBottom', 'cropLeft', 'cropX', 'cropY', 'cropW', 'cropH']
const CORNERS = ['TL', 'TR', 'BL', 'BR'].flatMap((corner) => [`cornerPin${corner}X`, `cornerPin${corner}Y`])
/** As older projects hold them. */
const FILTERS = ['hue', 'brightness', 'contrast', 'saturation', 'tint', 'lutPreset']

/** Of everything that stands somewhere in the picture. */
const PLACED: Rows = {
  ...NOTED,
  ...numbers('place', 'opacity'),
  flipH: onOff('Horizontal gespiegelt'),
  flipV: onOff('Vertikal gespiegelt'),
  blendMode: {
    ...choice(
      'Mischmodus',
      'normal',
      Object.fromEntries(Object.entries(BLEND_MODES).map(([name, { label }]) => [name, label])),
    ),
    at: 'blendMode',
  },
  ...records('Expressions', 'expressions'),
  ...records('Bewegungspfad', 'motionPath', 'autoOrient'),
  ...records('Bewegungsunschärfe', 'motionBlur'),
  ...records('Platz im Rahmen', 'responsive', 'narrowed'),
  ...records('Ecken', ...CORNERS, 'cornerPinSize'),
  ...records('Maske', 'mask', 'bezierMasks'),
  ...records('Effekte', 'effectInstances'),
  ...records('Beschnitt', ...CROP, 'frameAspect', 'splitLayout', 'clipRect'),
  ...records('Farbkorrektur', 'simpleColor', 'vignette', ...FILTERS),
  ...records('Bildqualität', 'quality', 'fineTuning', 'noiseReduction', 'flickerReduction', 'autoExposure'),
  ...records('Verformung', 'liquifyMesh'),
}

const TURNED: Rows = {
  enable3D: onOff('Im Raum'),
  ...needing(numbers('space'), { enable3D: true }),
}

/** Of what light falls on. */
const litAs = (isModel: boolean): Rows => ({
  ...numbers('light'),
  acceptsLights: onOff('Nimmt Licht an', isModel),
  castsShadows: onOff('Wirft Schatten', isModel),
  receivesShadows: onOff('Fängt Schatten', isModel),
  ...records('Glanz', 'materialShininess'),
})
const LIT = litAs(false)

const TEXT_LAYOUT: Rows = {
  ...records('Textrahmen', 'textFit', 'paragraphMode', 'textBox', 'textBoxWidth', 'textBoxHeight'),
  ...records('Textbreite', 'textWidth', 'textHeight', 'wrapToWidth', 'overflowBehavior'),
  ...records('Absatz', 'justification', 'paragraphJustification', 'indent', 'columns', 'verticalAlign'),
  ...records('Pfad', 'textPath'),
  ...records('Schatten', 'shadowDistance', 'shadowAngle'),
  ...records('Wörter', 'wordStyles', 'wordTimes', 'wordActive', 'wordAnim'),
  ...records('Animator', 'textAnimators', 'textAnimatorPresetId', 'textAnimator', 'perCharacter3D'),
  ...records('Abspann', 'titleMode', 'rollCrawl', 'titleRun', 'responsiveTime'),
  ...records('Expressions', 'contentExpression'),
}

const SHAPED: Rows = {
  ...numbers('stretch', 'shape'),
  color: { ...color('Füllfarbe', '#ffffff'), at: 'props.fill.color' },
  strokeColor: {
    ...color('Konturfarbe', '#ffffff'),
    at: 'props.stroke.color',
    needs: { 'stroke.width': 3 },
  },
  'shape.roundness': { ...number('Rundung', 'px', 0, [0, 500]), moves: true },
  ...records('Form', 'shape', 'fill', 'stroke', 'fills', 'strokes', 'effects', 'particleEmitter'),
  'stroke.dashOffset': { ...record('Kontur: Versatz'), moves: true },
  'trimPaths.offset': { ...record('Linie: Versatz'), moves: true },
  ...records('Operatoren', 'trimPaths', 'trimPathsArray', 'operatorOrder', 'repeater'),
  ...records('Operatoren', 'modifiers', 'mergePaths', 'twist', 'wigglePaths', 'wiggleTransform'),
}

/** As people know it; what is in no table keeps the last part of the name that it is stored by. */
export const clipPropertyLabel = (name: string): string =>
  (clipProperty(name) ?? SHAPED[name])?.label ?? name.split('.').at(-1)!

const FITTED: Rows = {
  fitMode: choice('Bild im Rahmen', 'contain', { contain: 'Ganz', cover: 'Ausfüllen' }),
  blurredBackground: { ...onOff('Unscharfer Hintergrund'), at: 'props.bgBlur.enabled' },
  ...records('Hintergrund', 'bgBlur'),
  cropTop: number('Zuschnitt oben', '%', 0, [0, 99]),
  cropRight: number('Zuschnitt rechts', '%', 0, [0, 99]),
  cropBottom: number('Zuschnitt unten', '%', 0, [0, 99]),
  cropLeft: number('Zuschnitt links', '%', 0, [0, 99]),
  ...records('Zwischenbilder', 'frameBlending'),
}

/** The properties of each kind of clip, by the names under which everybody sets them. */
export const KIND_PROPERTIES = {
  video: { ...PLACED, ...TURNED, ...LIT, ...FITTED, ...HEARD },
  audio: { ...NOTED, ...HEARD },
  image: { ...PLACED, ...TURNED, ...LIT, ...FITTED },
  text: { ...PLACED, ...TURNED, ...TEXT_LAYOUT, ...TEXT_LOOK, text: words('Text') },
  shape: { ...PLACED, ...TURNED, ...SHAPED },
  sticker: {
    ...PLACED,
    ...TURNED,
    emoji: words('Emoji'),
    ...records('Bild', 'isGiphy', 'stickerSrc'),
    fontSize: number('Größe', 'px', 64, [8, 400]),
  },
  solid: { ...PLACED, ...TURNED, ...LIT, color: { ...color('Farbe', '#ff0000'), at: 'props.solidColor' } },
  effect: { ...NOTED, ...records('Einstellungen', 'effectParams') },
  graphic: { ...PLACED, ...TURNED },
  precomp: { ...PLACED, ...TURNED, ...NESTED_SOUND },
  '3dModel': {
    ...PLACED,
    ...numbers('space'),
    ...litAs(true),
    scaleX: CLIP_PROPERTIES.scaleX,
    scaleY: CLIP_PROPERTIES.scaleY,
    scaleZ: { ...CLIP_PROPERTIES.scaleX, label: 'Skalierung Z' },
    color: { ...color('Farbe', '#cccccc'), at: 'props.materialColor' },
    posZ: record('Tiefe'),
  },
} satisfies Record<ClipType, Rows>

/** Captions from files have a look of their own, and stand still. */
const CAPTION_PROPERTIES: Rows = {
  ...NOTED,
  text: words('Text'),
  opacity: number('Deckkraft', '%', 100, [0, 100]),
  fontFamily: { ...words('Schriftart', 'Arial, sans-serif'), at: 'captionData.style.font' },
  fontSize: { ...number('Größe', '', 24, [10, 72]), at: 'captionData.style.size' },
  color: { ...color('Textfarbe', '#FFFFFF'), at: 'captionData.style.color' },
  backgroundColor: { ...color('Hintergrund', 'rgba(0, 0, 0, 0.7)'), at: 'captionData.style.background' },
  highlightColor: { ...color('Gesprochenes Wort', '#FFD700'), at: 'captionData.style.highlightColor' },
  textAlign: {
    ...choice('Ausrichtung', 'center', { left: 'Links', center: 'Mitte', right: 'Rechts' }),
    at: 'captionData.style.alignment',
  },
  position: {
    ...choice('Position', 'bottom', { top: 'Oben', center: 'Mitte', bottom: 'Unten' }),
    at: 'captionData.style.position',
  },
}

type Kinded = Pick<TimelineClip, 'type' | 'captionData'>

export const propertiesOfClip = ({ type, captionData }: Kinded): Rows =>
  captionData ? CAPTION_PROPERTIES : (KIND_PROPERTIES[type] ?? NOTED)

export const propertyOfClip = (clip: Kinded, name: string): PropertyRow | undefined => {
  const rows = propertiesOfClip(clip)
  return Object.hasOwn(rows, name) ? rows[name] : undefined
}

/** What a property is set to, while no keyframe says otherwise. */
export function settingOfClip(clip: TimelineClip, name: string): unknown {
  if (name === 'text') return textOf(clip)
  const row = propertyOfClip(clip, name)
  // Older edits of shapes have left values under the whole name; a sound may remember how loud it was laid.
  const places = [clip.props?.[name], valueAtPath(clip, row?.at ?? `props.${name}`)]
  const stored = row?.at?.startsWith('audio.') ? (places[1] ?? places[0]) : (places[0] ?? places[1])
  return stored ?? (row && 'initial' in row ? row.initial : undefined)
}
