import type { CaptionData } from '../captions/timed'
import type { AudioCrossfade, ClipAudio, EssentialSoundType, ToneParams } from './audio'
import type { ClipEffect, EffectInstance, Transition } from './effects'
import type { Keyframe, KeyframeMap } from './keyframe'
import type { ClipMarker } from './marker'
import type { BezierMask, PaintStroke, PuppetPin, Stabilization } from './masks'
import type { SpeedSettings } from './speed'
import type { TextRecords } from './textRecords'

export type ClipType =
  | 'video'
  | 'audio'
  | 'image'
  | 'text'
  | 'sticker'
  | 'shape'
  | 'solid'
  | 'effect'
  | 'graphic'
  | 'precomp'
  | '3dModel'

/** Where a text stands: margins in percent of the reference frame, from the anchored edge. */
export interface ResponsivePlacement {
  anchorX?: 'left' | 'center' | 'right'
  marginX?: number
  anchorY?: 'top' | 'center' | 'bottom'
  marginY?: number
  relativeTo?: 'canvas' | 'clip'
  /** The margins were chosen for the size that the clip had, not by hand. */
  isFitted?: boolean
  /** A caption that gave way to another one: between which places, by their names. */
  gaveWay?: { from: string; to: string }
}

/**
 * What a clip looks and sounds like. Percent for opacity, scale and volume, canvas pixels from the centre for
 * positions, degrees for angles. Each kind of clip and each subsystem keeps its own keys here.
 */
interface Properties extends TextRecords {
  opacity?: number
  scale?: number
  scaleX?: number
  scaleY?: number
  volume?: number
  pan?: number
  posX?: number
  posY?: number
  rotation?: number
  flipH?: boolean
  flipV?: boolean
  anchorX?: number
  anchorY?: number
  text?: string
  /** In which a caption was heard, as a code such as "de". */
  language?: string
  color?: string
  fontFamily?: string
  fontSize?: number
  fontWeight?: number | string
  textAlign?: string
  textTransform?: string
  /** Keeps its place beside an edge of the frame. */
  responsive?: ResponsivePlacement
  /** How large it was on the surface that it is pinned to. */
  cornerPinSize?: { width: number; height: number }
  expressions?: Record<string, ClipExpression>
  appliedStylePresetId?: string
  isSpeech?: boolean
  isDuckable?: boolean
  /** Source seconds that a cleaned recording has; the whole source when absent. */
  enhancedAudioSpan?: { from: number; to: number } | null
  stabilizationKeyframes?: KeyframeMap
  titleRun?: TitleRun
  [key: string]: unknown
}

export interface ClipProps extends Properties {
  /** The clip itself holds these. */
  blendMode?: never
  title?: never
  notes?: never
  locked?: never
  parentId?: never
  compositionId?: never
}

/** What people change of a clip's properties, whichever of them the clip itself holds. */
export interface PropsPatch extends Properties {
  blendMode?: string
  title?: string
  notes?: string
  locked?: boolean
  parentId?: string | null
  compositionId?: string
}

export interface ClipExpression {
  type: string
  params?: Record<string, unknown>
  /** Seconds that it had run before a cut; it goes on from there. */
  headStart?: number
  /** Seconds of the whole clip, in a piece of one that was cut. */
  length?: number
  /** In a frozen picture it stays as it was then. */
  stands?: boolean
  /** How many times as far its own code leads as it says, since it was written for another frame. */
  reach?: number
}

/** Of a piece of a title, shape or look that passes through the picture: how long it had passed before, and how long it takes in all. */
interface TitleRun {
  headStart: number
  length: number
}

export interface ClipAnimationPart {
  presetId: string
  durationMs?: number
  delayMs?: number
  /** Percent. */
  intensity?: number
}

export interface ClipLoopAnimation extends ClipAnimationPart {
  /** The stretch of the clip in which it repeats, from the clip's start. */
  startMs?: number
  endMs?: number
}

export interface ClipAnimation {
  in?: ClipAnimationPart | null
  out?: ClipAnimationPart | null
  loop?: ClipLoopAnimation | null
  combo?: ClipAnimationPart | null
}

export interface TimeRemap {
  /** While it is on, the clip's in and out points mean the range that may be played; `playedPiece` tells what is. */
  enabled: boolean
  /** Values are seconds of the clip before its speed is applied. */
  keyframes: Keyframe<number>[]
  /** How long the clip's whole speed curve lasts, of which a cut or trimmed one may play any part; else its own length. */
  curveLength?: number
}

export type RunPart = 'cut' | 'insert' | 'sticker' | 'sound' | 'music' | 'voice' | 'caption' | 'ending'

/** A clip on a track. `start` and `duration` are timeline seconds, in and out points source seconds. */
export interface TimelineClip {
  id: string
  type: ClipType
  start: number
  duration: number
  title?: string
  name?: string
  /** The background run that it comes from, until somebody else changes it. */
  runId?: string
  /** What a run laid it for, and what the run's plan calls it; both stay when it is changed, renamed or moved. */
  runPart?: RunPart
  planName?: string

  mediaId?: string | null
  /** The medium that it played before a tool gave it another file of the same take, such as a larger one. */
  takeOf?: string | null
  /** The second of that medium with which the file begins that it plays now. */
  takeFrom?: number
  /** In a multicam cut: when its camera's recording began as it was chosen. Cameras may be moved beside the cut. */
  cameraBegan?: number
  url?: string | null
  path?: string | null
  /** Address of clips without a medium, as older projects hold it. */
  src?: string | null
  thumbnail?: string | null
  /** `sourceIn` and `sourceOut` carry the same two values; whoever writes one pair writes both. */
  inPoint?: number
  outPoint?: number
  sourceIn?: number
  sourceOut?: number
  /** Length of the clip's whole source in seconds. */
  originalDuration?: number
  speed?: SpeedSettings
  timeRemap?: TimeRemap
  isReversed?: boolean
  reversedMediaPath?: string | null
  /** Source second at which the stretch of the reversed copy begins; without it, the clip's in point. */
  reversedSourceIn?: number
  /** Where that stretch ends; without it, at the clip's out point. */
  reversedSourceOut?: number
  isFreezeFrame?: boolean
  freezeSourceTime?: number
  frameBlending?: 'off' | 'frame-mix' | 'pixel-motion'

  props?: ClipProps
  keyframes?: KeyframeMap
  sourceTextKeyframes?: { time: number; value: string }[]
  animation?: ClipAnimation
  effectInstances?: EffectInstance[]
  effects?: ClipEffect[]
  transitionIn?: Transition | null
  transitionOut?: Transition | null
  transition?: Transition | null
  blendMode?: string

  audio?: ClipAudio
  crossfadeIn?: AudioCrossfade | null
  crossfadeOut?: AudioCrossfade | null
  essentialSoundType?: EssentialSoundType | null
  /** Which of the editor's own sounds it is, and the clip that it belongs to. */
  sfxId?: string
  sfxForClipId?: string
  isToneGenerator?: boolean
  toneParams?: ToneParams

  bezierMasks?: BezierMask[]
  paintStrokes?: PaintStroke[]
  puppetPins?: PuppetPin[]
  meshDensity?: 'low' | 'medium' | 'high'
  stabilization?: Stabilization
  /** Only the colour inspector reads this one; the grade that is drawn lies in `props.simpleColor`. */
  simpleColor?: { hsl?: { qualifier?: Record<string, unknown> } }

  locked?: boolean
  disabled?: boolean
  shy?: boolean
  labelColor?: string | null
  guideLayer?: boolean
  preserveTransparency?: boolean
  continuouslyRasterize?: boolean
  markers?: ClipMarker[]
  notes?: string
  rating?: 'good' | 'bad' | 'select'
  useProxy?: boolean
  /** Clip whose picture cuts out this one; all its pieces once it was cut. */
  trackMatteSource?: boolean | string | string[] | null
  trackMatteType?: 'alpha' | 'alpha-inverted' | 'luma' | 'luma-inverted'

  /** The clip whose film this one plays, until it is wanted back. */
  renderedFrom?: TimelineClip

  groupId?: string
  linkedClipId?: string
  linkedVideoClipId?: string
  parentClipId?: string | null
  /** All pieces of the clip that this one follows, once that was cut. */
  parentPieces?: string[]

  captionData?: CaptionData
  /** A text that says what is spoken, made from a recording. */
  isCaption?: boolean
  /** Seconds at its edges that went with the trimmed edges of its picture, and come back with these. */
  hiddenHead?: number
  hiddenTail?: number
  /** Seconds that it begins before the moment of its picture to which it belongs: that has ended too soon for it. */
  early?: number
  /** Of the held last picture that a film goes out with, or over it. */
  isEnding?: boolean
  compositionId?: string
  /** A nested composition keeps its own frame rate instead of the project's. */
  preserveFrameRate?: boolean
  /** A nested composition lets its clips reach beyond its frame. */
  collapseTransformations?: boolean
  graphicDocument?: object | null
  effectId?: string
  effectParams?: Record<string, unknown>
  enabled?: boolean
  enable3D?: boolean
  modelData?: unknown
}

/** Ties a video clip to its sound: moving one moves the other. */
export interface LinkedPair {
  id1: string
  id2: string
  videoClipId: string
  audioClipId: string
}
