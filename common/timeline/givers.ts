import { clipParametersOf } from '@/common/effects'
import type { TimelineClip } from '@/common/project'

/** `layer("clip-1")` in the code of an expression, or a list of the pieces that a clip was cut into. */
export const LAYER_IN_CODE = /\blayer\((\[[^\]]*\]|"(?:[^"\\]|\\.)*")\)/g

export function namesInCode(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

/** Names of clips as they are kept: one, or all the pieces of a cut one. */
export const namesOf = (names: unknown): string[] =>
  typeof names === 'string' ? [names] : Array.isArray(names) ? names : []

/** The clips that cut this one out, each where it is to be seen. */
export const matteIdsOf = ({
  trackMatteSource,
  trackMatteType,
}: Pick<TimelineClip, 'trackMatteSource' | 'trackMatteType'>): readonly string[] =>
  trackMatteType ? namesOf(trackMatteSource) : []

/** The clips whose pictures the effects of this one read, each by all its pieces. */
export const pictureGiversOf = ({ effectInstances = [] }: TimelineClip): string[][] =>
  effectInstances.flatMap(({ effectId, params }) =>
    clipParametersOf(effectId).map((name) => namesOf(params?.[name])),
  )

/** All from whom a clip takes something: its place, its outline, a value or a picture; each by all its pieces. */
export function giversOf(clip: TimelineClip): string[][] {
  const { parentClipId, parentPieces = [], props } = clip
  const codes = Object.values(props?.expressions ?? {}).map(({ params }) =>
    String(params?.__customCode ?? ''),
  )
  const linked = codes.flatMap((code) =>
    [...code.matchAll(LAYER_IN_CODE)].map(([, names]) => namesOf(namesInCode(names!))),
  )
  const leader = parentClipId ? [parentClipId, ...parentPieces] : []
  return [leader, [...matteIdsOf(clip)], ...pictureGiversOf(clip), ...linked].filter((ids) => ids.length > 0)
}
