import { jsonOrNull } from '@/common/basics'
import { clipParametersOf } from '@/common/effects'
import type { ClipExpression, TimelineClip, TimelineTrack } from '@/common/project'

/** `layer("clip-1")` in the code of an expression, or a list of the pieces that a clip was cut into. */
export const LAYER_IN_CODE = /\blayer\((\[[^\]]*\]|"(?:[^"\\]|\\.)*")\)/g

/** Names of clips as they are kept: none, one, or all the pieces of a cut one. */
export const namesOf = (names: unknown): string[] =>
  Array.isArray(names) ? names : names && typeof names === 'string' ? [names] : []

/** The clips that cut this one out, each where it is to be seen. */
export const matteIdsOf = ({
  trackMatteSource,
  trackMatteType,
}: Pick<TimelineClip, 'trackMatteSource' | 'trackMatteType'>): readonly string[] =>
  trackMatteType ? namesOf(trackMatteSource) : []

/** The clips whose pictures the effects of this one read, each by all its pieces. */
export const pictureGiversOf = ({
  effectInstances = [],
}: Pick<TimelineClip, 'effectInstances'>): string[][] =>
  effectInstances.flatMap(({ effectId, params }) =>
    clipParametersOf(effectId)
      .map((name) => namesOf(params?.[name]))
      .filter((ids) => ids.length > 0),
  )

/** The clips that this one follows: one, or all the pieces of a cut one. */
export const leaderIdsOf = ({
  parentClipId,
  parentPieces = [],
}: Pick<TimelineClip, 'parentClipId' | 'parentPieces'>): string[] =>
  parentClipId ? [parentClipId, ...parentPieces] : []

/** The clips whose settings a formula reads, each by all its pieces. */
export const clipsReadBy = (expression: ClipExpression | null): string[][] =>
  [...String(expression?.params?.__customCode ?? '').matchAll(LAYER_IN_CODE)].map(([, names]) =>
    namesOf(jsonOrNull(names!)),
  )

export const readClipsOf = ({ props }: TimelineClip): string[][] =>
  Object.values(props?.expressions ?? {}).flatMap(clipsReadBy)

/** The clips by whose settings others go: these must not change, however alike the clip looks then. */
export const leadingIds = (tracks: readonly TimelineTrack[]): ReadonlySet<string> =>
  new Set(
    tracks.flatMap(({ clips }) =>
      clips.flatMap((clip) => [...leaderIdsOf(clip), ...readClipsOf(clip).flat()]),
    ),
  )

/** All from whom a clip takes something: its place, its outline, a value or a picture; each by all its pieces. */
export const giversOf = (clip: TimelineClip): string[][] =>
  [leaderIdsOf(clip), [...matteIdsOf(clip)], ...pictureGiversOf(clip), ...readClipsOf(clip)].filter(
    (ids) => ids.length > 0,
  )
