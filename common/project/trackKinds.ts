import type { TimelineTrack, TrackType } from './track'

export interface TrackKind {
  /** Its tracks are called so, with a number. */
  name: string
  icon: string
  /** Pictures are drawn track by track, words in front of them, and looks lie over the whole film. */
  holds: 'pictures' | 'words' | 'looks' | 'sounds'
  /** Clips of its kind bring their sound along. */
  heard: boolean
  /** The slots of the source monitor that it takes part in. */
  source: 'video' | 'audio' | null
}

export const TRACK_KINDS = {
  video: { name: 'Video', icon: 'video', holds: 'pictures', heard: true, source: 'video' },
  sticker: { name: 'Sticker', icon: 'sticker', holds: 'pictures', heard: false, source: null },
  text: { name: 'Text', icon: 'text', holds: 'words', heard: false, source: null },
  caption: { name: 'Untertitel', icon: 'subtitles', holds: 'words', heard: false, source: null },
  overlay: { name: 'Overlay', icon: 'effects', holds: 'looks', heard: false, source: 'video' },
  effect: { name: 'Effekte', icon: 'effects', holds: 'looks', heard: false, source: null },
  audio: { name: 'Audio', icon: 'audio', holds: 'sounds', heard: true, source: 'audio' },
  submix: { name: 'Submix', icon: 'audio', holds: 'sounds', heard: true, source: null },
} satisfies Record<TrackType, TrackKind>

type Kinded = Pick<TimelineTrack, 'type'>

export const trackKind = ({ type }: Kinded): TrackKind =>
  Object.hasOwn(TRACK_KINDS, type) ? TRACK_KINDS[type] : TRACK_KINDS.video

export const holdsSounds = (track: Kinded) => trackKind(track).holds === 'sounds'
export const holdsLooks = (track: Kinded) => trackKind(track).holds === 'looks'
export const holdsWords = (track: Kinded) => trackKind(track).holds === 'words'
/** Whether its clips are drawn at places of their own. */
export const isDrawn = (track: Kinded) => holdsWords(track) || trackKind(track).holds === 'pictures'
