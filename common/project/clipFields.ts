import type { TimelineClip } from './clip'

export interface ClipField {
  /**
   * What becomes of it when its clip is cut, filmed, frozen or nested:
   *
   * - `place`: which clip it is and where it lies; every piece has its own
   * - `source`: which file it plays, and which stretch of it
   * - `inside`: what is made of that; a film of the clip holds all of it
   * - `between`: how it goes together with other clips and with the film
   * - `start`, `end`: lies on that edge, and goes with it
   * - `note`: what people wrote on it
   */
  of: 'place' | 'source' | 'inside' | 'between' | 'start' | 'end' | 'note'
  /** What its value names; those of other clips and of files follow what happens to these. */
  names?: 'clips' | 'media' | 'composition' | 'file'
  /**
   * What it ties the clip to: `partner`: sound and picture; `owner`: the clip at whose edge it is heard; `leader`: the
   * one that it moves with; `matte`: what cuts it out; `neighbour`: the sound that it fades into; `ground`: what lies below.
   */
  ties?: 'partner' | 'owner' | 'leader' | 'matte' | 'neighbour' | 'group' | 'ground'
  /** What it can change of the source's picture and sound. */
  changes?: 'picture' | 'sound' | 'both'
  /** Only a clip whose picture runs has it. */
  runs?: true
}

/** Every field of a clip. Whatever cuts, copies, films, freezes, nests or locks clips reads nothing else. */
export const CLIP_FIELDS = {
  id: { of: 'place' },
  type: { of: 'place' },
  start: { of: 'place' },
  duration: { of: 'place' },

  title: { of: 'note' },
  name: { of: 'note' },
  runId: { of: 'note' },
  runPart: { of: 'note' },
  planName: { of: 'note' },
  labelColor: { of: 'note' },
  notes: { of: 'note' },
  rating: { of: 'note' },
  markers: { of: 'note', runs: true },
  locked: { of: 'note' },
  shy: { of: 'note' },
  isEnding: { of: 'note' },
  essentialSoundType: { of: 'note', changes: 'sound' },

  mediaId: { of: 'source', names: 'media' },
  takeOf: { of: 'source', names: 'media' },
  takeFrom: { of: 'source' },
  url: { of: 'source', names: 'file' },
  path: { of: 'source', names: 'file' },
  src: { of: 'source', names: 'file' },
  thumbnail: { of: 'source', names: 'file' },
  inPoint: { of: 'source' },
  outPoint: { of: 'source' },
  sourceIn: { of: 'source' },
  sourceOut: { of: 'source' },
  originalDuration: { of: 'source', runs: true },
  useProxy: { of: 'source' },
  renderedFrom: { of: 'source', names: 'media', runs: true },
  cameraBegan: { of: 'source' },
  sfxId: { of: 'source', changes: 'sound' },

  speed: { of: 'inside', changes: 'both', runs: true },
  timeRemap: { of: 'inside', changes: 'both', runs: true },
  isReversed: { of: 'inside', changes: 'both' },
  reversedMediaPath: { of: 'inside', changes: 'both' },
  reversedSourceIn: { of: 'inside', changes: 'both' },
  reversedSourceOut: { of: 'inside', changes: 'both' },
  isFreezeFrame: { of: 'inside', changes: 'picture' },
  freezeSourceTime: { of: 'inside', changes: 'picture' },
  frameBlending: { of: 'inside', changes: 'picture' },

  props: { of: 'inside', changes: 'both' },
  keyframes: { of: 'inside', changes: 'both' },
  sourceTextKeyframes: { of: 'inside', changes: 'picture' },
  animation: { of: 'inside', changes: 'picture', runs: true },
  effectInstances: { of: 'inside', changes: 'picture' },
  effects: { of: 'inside', changes: 'picture' },
  bezierMasks: { of: 'inside', changes: 'picture' },
  paintStrokes: { of: 'inside', changes: 'picture' },
  puppetPins: { of: 'inside', changes: 'picture' },
  meshDensity: { of: 'inside', changes: 'picture' },
  stabilization: { of: 'inside', changes: 'picture' },
  simpleColor: { of: 'inside' },

  captionData: { of: 'inside', changes: 'picture' },
  isCaption: { of: 'inside', changes: 'picture' },
  compositionId: { of: 'inside', names: 'composition', changes: 'both' },
  preserveFrameRate: { of: 'inside', changes: 'picture' },
  collapseTransformations: { of: 'inside', changes: 'picture' },
  continuouslyRasterize: { of: 'inside' },
  graphicDocument: { of: 'inside', changes: 'picture' },
  effectId: { of: 'inside', changes: 'picture' },
  effectParams: { of: 'inside', changes: 'picture' },
  enabled: { of: 'inside', changes: 'picture' },
  enable3D: { of: 'inside', changes: 'picture' },
  modelData: { of: 'inside', changes: 'picture' },

  audio: { of: 'inside', changes: 'sound' },
  isToneGenerator: { of: 'inside', changes: 'sound' },
  toneParams: { of: 'inside', changes: 'sound' },

  hiddenHead: { of: 'start' },
  hiddenTail: { of: 'end' },
  early: { of: 'end' },
  transitionIn: { of: 'start', changes: 'picture' },
  transition: { of: 'start', changes: 'picture' },
  crossfadeIn: { of: 'start', names: 'clips', ties: 'neighbour', changes: 'sound' },
  transitionOut: { of: 'end', changes: 'picture' },
  crossfadeOut: { of: 'end', names: 'clips', ties: 'neighbour', changes: 'sound' },

  groupId: { of: 'between', ties: 'group' },
  linkedClipId: { of: 'between', names: 'clips', ties: 'partner' },
  linkedVideoClipId: { of: 'between', names: 'clips', ties: 'partner' },
  sfxForClipId: { of: 'between', names: 'clips', ties: 'owner' },
  parentClipId: { of: 'between', names: 'clips', ties: 'leader', changes: 'picture' },
  parentPieces: { of: 'between', names: 'clips', ties: 'leader', changes: 'picture' },
  trackMatteSource: { of: 'between', names: 'clips', ties: 'matte', changes: 'picture' },
  trackMatteType: { of: 'between', ties: 'matte', changes: 'picture' },
  blendMode: { of: 'between', ties: 'ground', changes: 'picture' },
  preserveTransparency: { of: 'between', ties: 'ground', changes: 'picture' },
  disabled: { of: 'between', changes: 'both' },
  guideLayer: { of: 'between', changes: 'both' },
} as const satisfies Record<keyof Required<TimelineClip>, ClipField>

type Rows = typeof CLIP_FIELDS
export type ClipFieldName = keyof Rows

type NamesWhere<Column extends keyof ClipField, Value> = {
  [Name in ClipFieldName]: Rows[Name] extends { [column in Column]: Value } ? Name : never
}[ClipFieldName]

const ROWS = Object.entries<ClipField>(CLIP_FIELDS)

/** The fields that have one of these values in a column; without values, any. */
export function clipFieldsWhere<
  Column extends keyof ClipField,
  const Value extends NonNullable<ClipField[Column]>,
>(column: Column, ...values: Value[]): NamesWhere<Column, Value>[] {
  const isMeant = (value: unknown) =>
    values.length > 0 ? (values as unknown[]).includes(value) : value !== undefined
  return ROWS.flatMap(([name, row]) => (isMeant(row[column]) ? [name as NamesWhere<Column, Value>] : []))
}

export function dropFields<Clip extends Partial<TimelineClip>>(
  clip: Clip,
  names: readonly ClipFieldName[],
): Clip {
  const rest = { ...clip }
  for (const name of names) delete rest[name]
  return rest
}

/** What ties a clip to others that lie beside it, and is wrong where these are not. */
export const TIED_FIELDS = [
  ...new Set([...clipFieldsWhere('ties'), ...clipFieldsWhere('of', 'start', 'end')]),
]

/** The media that a clip plays, and those that it plays again once its original is wanted back. */
export const mediaOf = ({ mediaId, renderedFrom }: TimelineClip): string[] => [
  ...(mediaId ? [mediaId] : []),
  ...(renderedFrom ? mediaOf(renderedFrom) : []),
]

/** The medium whose take a clip shows, whatever file tools have given it since. */
export const takeOf = (clip: TimelineClip): string | null | undefined =>
  clip.renderedFrom ? takeOf(clip.renderedFrom) : (clip.takeOf ?? clip.mediaId)
