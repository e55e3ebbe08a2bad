import {
  type Composition,
  isOfClip,
  isPieceOf,
  type LinkedPair,
  type TimelineClip,
  type TimelineTrack,
  uncutId,
} from '@/common/project'
import { type Change, collide, mapParts, withoutFields } from './changes'

/** What says when a clip plays what, and how fast. */
export const PLAYED = [
  ...(['start', 'duration', 'speed', 'timeRemap'] as const),
  ...(['inPoint', 'outPoint', 'sourceIn', 'sourceOut'] as const),
]

const REMOVED: Change = { to: null }
/** Where the clips of a project are in a change. */
export const CLIPS = ['compositions', '*', 'tracks', '*', 'clips', '*']

export const idsOf = (compositions: readonly Composition[]) =>
  new Set(compositions.flatMap(({ tracks }) => tracks.flatMap(({ clips }) => clips.map(({ id }) => id))))

const nameOf = ({ videoClipId, audioClipId }: LinkedPair) => `${videoClipId} ${audioClipId}`

/** What one has unlinked while another one cut it isn't linked in its pieces, either. */
export function withoutUnlinked(
  pairs: LinkedPair[],
  { inside = {}, removed = [] }: Change,
  before: readonly LinkedPair[] = [],
): LinkedPair[] {
  const known = before.map(nameOf)
  const isOf = (whole: string) => (pair: string) =>
    whole.split(' ').every((clip, i) => isOfClip(pair.split(' ')[i]!, clip))
  // Two who have both cut it have unlinked nothing.
  const isCut = (pair: string) => [known, Object.keys(inside)].every((names) => names.some(isOf(pair)))
  const gone = removed.filter((pair) => !known.includes(pair) && !isCut(pair))
  return gone.length > 0 ? pairs.filter((pair) => !gone.some((one) => isOf(one)(nameOf(pair)))) : pairs
}

const trackChanges = (compositions?: Change) =>
  Object.values(compositions?.inside ?? {}).flatMap((part): [string, Change][] =>
    'to' in part
      ? (part.to as Composition).tracks.map((track) => [track.id, { to: track }])
      : Object.entries(part.inside?.tracks?.inside ?? {}),
  )

/** What happens to each clip; one that is new somewhere goes with its track there. */
export function clipChanges(change: Change): Map<string, Change> {
  const gone: [string, Change][] = []
  const changed: [string, Change][] = []
  for (const [track, part] of trackChanges(change.inside?.compositions)) {
    if ('to' in part) {
      for (const clip of (part.to as TimelineTrack).clips) changed.push([clip.id, { to: [track, clip] }])
      continue
    }
    const { removed = [], inside = {} } = part.inside?.clips ?? {}
    for (const id of removed) gone.push([id, REMOVED])
    for (const [id, inner] of Object.entries(inside))
      changed.push([id, 'to' in inner ? { to: [track, inner.to] } : inner])
  }
  // A clip that moves leaves one track and comes to another.
  return new Map([...gone, ...changed])
}

/** The clips that somebody works on. Others only lie elsewhere in time after a cut before them. */
export const clipsInWork = (change: Change): string[] =>
  [...clipChanges(change)].flatMap(([id, part]) =>
    withoutFields(part, (field) => field === 'start') ? [id] : [],
  )

/** A clip that one edit brings while the other removes its track or its medium. */
function strandedClip(one: Change, { inside: { compositions, media } = {} }: Change) {
  const tracks = Object.values(compositions?.inside ?? {}).map(({ inside }) => inside?.tracks)
  const gone = new Set([media, ...tracks].flatMap((list) => list?.removed ?? []))
  return [...clipChanges(one)].find(([, { to }]) => {
    const [track, clip] = Array.isArray(to) ? (to as [string, TimelineClip]) : []
    return [track, clip?.mediaId].some((id) => gone.has(id ?? ''))
  })?.[0]
}

/** A piece that one edit cuts from a clip which the other removes, or cuts in another way. */
function orphanedPiece(ones: ReadonlyMap<string, Change>, others: ReadonlyMap<string, Change>) {
  const gone = [...others].flatMap(([id, { to }]) => (to === null ? [id] : []))
  return [...ones].find(
    ([id, { to }]) => Array.isArray(to) && !others.has(id) && gone.some((whole) => isPieceOf(id, whole)),
  )?.[0]
}

/** Who cuts as much off the beginning as another one off the end says the same of its length, but means another clip. */
const trimOtherEnds = ({ inside: one }: Change, { inside: other }: Change) =>
  Boolean(one?.duration && other?.duration && !one.inPoint !== !other.inPoint)

/** Whether an edit joins a clip into another one of the same recording, instead of deleting it. */
const joins = (edits: ReadonlyMap<string, Change>, clip: string) =>
  [...edits].some(([id, { to, inside }]) => (to || inside?.duration) && uncutId(id) === uncutId(clip))

/** Another format lays all clips anew, and means none of them. */
const clipsMeant = (change: Change) => {
  const laid = (part: Change) => ('to' in part ? part : null)
  return clipChanges((change.inside?.canvasSettings ? mapParts(change, CLIPS, laid) : change) ?? {})
}

/** The clip over which two edits disagree. */
export function disputedClip(one: Change, other: Change): string | undefined {
  const [ones, others] = [clipsMeant(one), clipsMeant(other)]
  const disputed = [...ones].find(([id, change]) => {
    const theirs = others.get(id)
    if (change.to === null && theirs?.to === null) return joins(ones, id) !== joins(others, id)
    return theirs && (collide(change, theirs) || trimOtherEnds(change, theirs))
  })
  return (
    disputed?.[0] ??
    orphanedPiece(ones, others) ??
    orphanedPiece(others, ones) ??
    strandedClip(one, other) ??
    strandedClip(other, one)
  )
}

const takenFromTracks = (change: Change) =>
  trackChanges(change.inside?.compositions).flatMap(([, { inside }]) => inside?.clips?.removed ?? [])

const toOtherTracks = (change: Change) => {
  const all = clipChanges(change)
  return takenFromTracks(change).filter((id) => all.get(id)?.to)
}

/** Likewise for an edit that goes in place first: what it cuts, trims or closes up may lie elsewhere on its track by now. */
export function disputedInPlace(edit: Change, theirs: Change): string | undefined {
  if (clipsInWork(edit).length === 0) return disputedClip(edit, theirs)
  const elsewhere = new Set([edit, theirs].flatMap(toOtherTracks))
  const [one, other] = [edit, theirs].map((change) =>
    mapParts(change, CLIPS, (part, id) =>
      elsewhere.has(id) ? part : withoutFields(part, (field) => field === 'start'),
    ),
  )
  return one && other ? disputedClip(one, other) : undefined
}

/** Whether an edit was made on another one that isn't there, and means nothing without it. */
export function isBaseless(edit: Change, lost: Change): boolean {
  const before = clipChanges(lost)
  const tracks = new Set(trackChanges(lost.inside?.compositions).map(([id]) => id))
  const gone = Object.values(edit.inside?.compositions?.inside ?? {}).flatMap(
    ({ inside }) => inside?.tracks?.removed ?? [],
  )
  if (gone.some((id) => tracks.has(id))) return true
  return [...clipChanges(edit)].some(([id, change]) => {
    const was = before.get(id)
    // Times and lengths are told as they were by then.
    const isTimed = PLAYED.some((field) => change.inside?.[field] && was?.inside?.[field])
    return was && ('to' in was || 'to' in change || isTimed)
  })
}
