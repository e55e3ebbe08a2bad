import type { SpeechSpan } from '@/common/audio'
import type {
  Composition,
  MediaItem,
  TimelineClip,
  TimelineTrack,
  TrackControls,
  TrackType,
} from '@/common/project'
import type { EffectClip } from './looks'
import type { CutMovement, TransitionState } from './transitions'

/** One use of a clip at a time of the timeline, as preview and exports draw and play it; its `props` are those of that time. */
export interface ActiveClip extends Omit<TimelineClip, keyof TransitionState>, TransitionState {
  /** Names this use: a clip shown twice at once, in two nested compositions, has two. */
  layerKey: string
  trackIndex: number
  trackId: string
  trackType: TrackType
  trackMuted: boolean
  /** Percent. */
  trackGauge: number
  trackVolume: number
  mediaItem?: MediaItem
  zIndex: number
  /** Source seconds of the frame to show. */
  clipTime: number
  /** Source seconds for each second of the timeline; 0 while a frame is held. */
  sourceRate: number
  /** Seconds since the clip's start, at which its keyframes and animations are read; a time remap bends only the picture's time. */
  timelineClipTime: number
  /** Of the transition in force: the incoming one where both run. */
  transitionProgress: number
  /** Stays visible at its end, since the timeline ends there. */
  holdsEnd: boolean
  /** Held still and silent beside its neighbour while a transition mixes both. */
  crossfadeUnderlay: boolean
  /** From whom it takes something though nobody sees them: on hidden tracks, and at its edge when it is held still. */
  beside?: readonly ActiveClip[]
  /** The transition that leads over one of its cuts; `transitionIn` and `transitionOut` don't hold it then. */
  movement?: CutMovement
  /** Kept to bridge a cut while the next picture is not ready. */
  standby: boolean
  /** Loaded before its cut, and not shown yet. */
  isComing?: boolean
  /** Linear gain that the clip's sound effects hear now. */
  volume: number
  /** Linear gain behind them, with everything that it is nested in. */
  level: number
  /** -1 left to 1 right. */
  pan: number
  /** What a nested composition shows: one picture, or two that are mixed. */
  nested?: NestedPicture[]
  /** What sounds inside of a nested composition beside its pictures. */
  nestedSounds?: ActiveClip[]
}

export interface NestedPicture {
  weight: number
  /** The composition's own. */
  time: number
  clips: ActiveClip[]
  /** What lies over them. */
  looks: EffectClip[]
}

export interface Timeline {
  tracks: readonly TimelineTrack[]
  trackControls?: TrackControls | null
  soloClipId?: string | null
  mediaById: ReadonlyMap<string, MediaItem>
  compositions?: readonly Composition[]
  /** Where people speak, for tracks that lack some of their clips. */
  speech?: readonly SpeechSpan[]
}
