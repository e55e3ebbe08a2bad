import type { ClipType, TimelineClip } from './clip'
import type { TrackType } from './track'
import { holdsLooks, holdsSounds, isDrawn, trackKind } from './trackKinds'

export type ClipTrait =
  /** Plays a medium, which can be exchanged for another. */
  | 'medium'
  /** The sound of its source is heard. */
  | 'heard'
  /** No source bounds its length. */
  | 'endless'
  /** Its picture changes by itself. */
  | 'moving'
  /** Its picture is fitted into the frame. */
  | 'fitted'
  /** Its edges can be cut away. */
  | 'cropped'
  /** Its colours can be graded. */
  | 'graded'
  /** Its picture can stand in space among others. */
  | 'inSpace'
  /** It can be pinned to something that moves in a film. */
  | 'follower'
  /** Graphics have layers of this kind. */
  | 'layer'

/** The parts of the inspector; texts, shapes and looks have one of their own. */
export type ClipTab = 'video' | 'audio' | 'speed' | 'animation' | 'text' | 'shape' | 'look'

export interface ClipKind {
  name: string
  /** Above its settings, where that isn't the name. */
  heading?: string
  icon: string
  /** The kind of track that is made for it. */
  track: TrackType
  /** What is seen at its place: a file, clips inside of it, or what its settings say. */
  picture: 'file' | 'clips' | 'drawn' | null
  traits: readonly ClipTrait[]
  tabs: readonly ClipTab[]
}

/** What each kind of clip is and can do; whoever needs some of the kinds filters this table. */
export const CLIP_KINDS = {
  video: {
    name: 'Video',
    icon: 'movie',
    track: 'video',
    picture: 'file',
    traits: ['medium', 'heard', 'moving', 'fitted', 'cropped', 'graded', 'inSpace', 'follower'],
    tabs: ['video', 'audio', 'speed', 'animation'],
  },
  audio: {
    name: 'Audio',
    icon: 'audio',
    track: 'audio',
    picture: null,
    traits: ['medium', 'heard'],
    tabs: ['audio', 'speed'],
  },
  image: {
    name: 'Bild',
    icon: 'image',
    track: 'video',
    picture: 'file',
    traits: ['medium', 'endless', 'fitted', 'cropped', 'graded', 'inSpace', 'follower'],
    tabs: ['video', 'animation'],
  },
  text: {
    name: 'Text',
    icon: 'title',
    track: 'text',
    picture: 'drawn',
    traits: ['endless', 'follower', 'layer'],
    tabs: ['text'],
  },
  shape: {
    name: 'Form',
    heading: 'Shape',
    icon: 'rectangle',
    track: 'video',
    picture: 'drawn',
    traits: ['endless', 'cropped', 'graded', 'follower', 'layer'],
    tabs: ['shape'],
  },
  sticker: {
    name: 'Sticker',
    icon: 'sticker',
    track: 'sticker',
    picture: 'file',
    traits: ['endless', 'graded', 'follower'],
    tabs: ['video', 'animation'],
  },
  solid: {
    name: 'Farbfläche',
    icon: 'rectangle',
    track: 'video',
    picture: 'drawn',
    traits: ['endless', 'graded', 'inSpace', 'layer'],
    tabs: ['video'],
  },
  effect: {
    name: 'Overlay',
    icon: 'effects',
    track: 'overlay',
    picture: null,
    traits: ['endless'],
    tabs: ['look'],
  },
  graphic: {
    name: 'Grafik',
    icon: 'animation',
    track: 'video',
    picture: 'drawn',
    traits: ['endless', 'graded', 'follower'],
    tabs: ['video', 'animation'],
  },
  precomp: {
    name: 'Komposition',
    icon: 'movie',
    track: 'video',
    picture: 'clips',
    traits: ['heard', 'moving', 'fitted', 'graded', 'follower'],
    tabs: ['video', 'animation'],
  },
  '3dModel': {
    name: '3D-Modell',
    icon: 'view_in_ar',
    track: 'video',
    picture: 'file',
    traits: ['endless', 'inSpace'],
    tabs: ['video', 'animation'],
  },
} satisfies Record<ClipType, ClipKind>

type Kinded = Partial<Pick<TimelineClip, 'type'>>

const TABLE: Readonly<Record<string, ClipKind | undefined>> = CLIP_KINDS

/** None for a record from elsewhere, of a kind that isn't known. */
export const clipKind = ({ type = '' as ClipType }: Kinded): ClipKind | undefined =>
  Object.hasOwn(TABLE, type) ? TABLE[type] : undefined

export const clipIs = (clip: Kinded, trait: ClipTrait): boolean =>
  clipKind(clip)?.traits.includes(trait) === true

export const clipTypesWhere = (isMeant: (kind: ClipKind) => boolean): ClipType[] =>
  (Object.keys(CLIP_KINDS) as ClipType[]).filter((type) => isMeant(CLIP_KINDS[type]))

export const clipTypesThatAre = (...traits: ClipTrait[]): ClipType[] =>
  clipTypesWhere((kind) => traits.every((trait) => kind.traits.includes(trait)))

/** Films and photos. */
export const MEDIUM_PICTURES = clipTypesWhere(
  ({ picture, traits }) => picture === 'file' && traits.includes('medium'),
)

export const showsMedium = ({ type }: Kinded): boolean => MEDIUM_PICTURES.includes(type!)

/** Whether a clip lies somewhere on the canvas; sounds and looks don't. */
export const hasPlace = (clip: Kinded): boolean => clipKind(clip)?.picture !== null

export function playsOn(track: { type: TrackType }, clip: Kinded): boolean {
  if (clip.type === 'audio') return holdsSounds(track)
  const isSeen = hasPlace(clip) ? isDrawn(track) : holdsLooks(track)
  return isSeen && (trackKind(track).heard || !clipIs(clip, 'heard'))
}
