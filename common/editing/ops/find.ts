import { isSameSize } from '@/common/geometry'
import {
  canvasOf,
  clipEnd,
  type EditorState,
  type FoundClip,
  findClip,
  inTimeOrder,
  isMainTrack,
  isOfClip,
  isOpenTrack,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { keepEdge } from './cut'

export { type FoundClip, findClip }

/** Where a film goes that names no track: behind the last clip of the main track, or of another one. */
export function filmTrack({ tracks }: EditorState) {
  const open = tracks.filter((track) => track.type === 'video' && isOpenTrack(track))
  return open.find(isMainTrack) ?? open[0]
}

export const findTrack = (state: EditorState, trackId: string | null | undefined) =>
  state.tracks.find((track) => track.id === trackId)

export const allClips = (tracks: TimelineTrack[]) => tracks.flatMap((track) => track.clips ?? [])

/** Maps a list and gives the same list back when no entry changed. */
export function mapKeeping<T>(list: T[], change: (entry: T, index: number) => T): T[] {
  let changed = false
  const mapped = list.map((entry, index) => {
    const next = change(entry, index)
    if (next !== entry) changed = true
    return next
  })
  return changed ? mapped : list
}

/** The same with other fields in a record that it has. */
export const withPart = <Owner extends object, Field extends keyof Owner>(
  owner: Owner,
  field: Field,
  change: Partial<NonNullable<Owner[Field]>>,
): Owner => ({ ...owner, [field]: { ...(owner[field] as object), ...change } })

type Entry<Owner, Field extends keyof Owner> =
  NonNullable<Owner[Field]> extends readonly (infer One)[] ? One : never

const listOf = <Owner, Field extends keyof Owner>(owner: Owner, field: Field) =>
  (owner[field] ?? []) as (Entry<Owner, Field> & { id?: string })[]

/** Changes the entries of a list that a state, a clip or the like has; it stays the same record when none changed. */
export function mapList<Owner, Field extends keyof Owner>(
  owner: Owner,
  field: Field,
  change: (entry: Entry<Owner, Field>) => Entry<Owner, Field>,
): Owner {
  const list: Entry<Owner, Field>[] = listOf(owner, field)
  const next = mapKeeping(list, change)
  return next === list ? owner : { ...owner, [field]: next }
}

/** The same with one entry. */
export const changeEntry = <Owner, Field extends keyof Owner>(
  owner: Owner,
  field: Field,
  id: string | undefined,
  change: (entry: Entry<Owner, Field>) => Entry<Owner, Field>,
) => mapList(owner, field, (entry) => ((entry as { id?: string }).id === id ? change(entry) : entry))

export const withEntry = <Owner, Field extends keyof Owner>(
  owner: Owner,
  field: Field,
  entry: Entry<Owner, Field>,
): Owner => ({ ...owner, [field]: [...listOf(owner, field), entry] })

export function withoutEntry<Owner, Field extends keyof Owner>(
  owner: Owner,
  field: Field,
  id: string,
): Owner {
  const list = listOf(owner, field)
  const rest = list.filter((entry) => entry.id !== id)
  return rest.length === list.length ? owner : { ...owner, [field]: rest }
}

/** Changes tracks of a film, a state or a composition; it stays the same record when none changed. */
export const mapTracks = <Film extends Pick<EditorState, 'tracks'>>(
  film: Film,
  change: (track: TimelineTrack) => TimelineTrack,
): Film => mapList<Pick<EditorState, 'tracks'>, 'tracks'>(film, 'tracks', change) as Film

export const updateTrack = (
  state: EditorState,
  trackId: string,
  change: (track: TimelineTrack) => TimelineTrack,
) => mapTracks(state, (track) => (track.id === trackId ? change(track) : track))

export const withClips = (track: TimelineTrack, clips: TimelineClip[]): TimelineTrack =>
  clips === track.clips ? track : { ...track, clips }

export const setClips = (state: EditorState, trackId: string, clips: TimelineClip[]) =>
  updateTrack(state, trackId, (track) => withClips(track, clips))

export const mapTrackClips = (
  state: EditorState,
  trackId: string,
  change: (clip: TimelineClip) => TimelineClip,
) => updateTrack(state, trackId, (track) => mapList(track, 'clips', change))

/** Changes clips of all tracks; tracks without a changed clip stay the same records. */
export const mapAllClips = <Film extends Pick<EditorState, 'tracks'>>(
  film: Film,
  change: (clip: TimelineClip) => TimelineClip,
): Film => mapTracks(film, (track) => mapList(track, 'clips', change))

/** The same in all compositions, also those that aren't open. */
export function mapClipsEverywhere(
  state: EditorState,
  change: (clip: TimelineClip) => TimelineClip,
): EditorState {
  const changed = mapAllClips(state, change)
  const compositions = mapKeeping(changed.compositions, (composition) => mapAllClips(composition, change))
  return { ...changed, compositions }
}

/** Changes all compositions by how each of them was before an edit. */
export function mapFilms(
  before: EditorState,
  after: EditorState,
  change: (tracksBefore: readonly TimelineTrack[], tracks: TimelineTrack[]) => TimelineTrack[],
): EditorState {
  const isSameFrame = isSameSize(canvasOf(before), canvasOf(after))
  // Most steps choose, scroll or move the playhead.
  if (isSameFrame && before.tracks === after.tracks && before.compositions === after.compositions)
    return after
  const isNested = ({ clips }: TimelineTrack) => clips.some(({ type }) => type === 'precomp')
  const follow = (then: TimelineTrack[], now: TimelineTrack[]) =>
    isSameFrame && then === now && !now.some(isNested) ? now : change(then, now)
  const tracks = follow(before.tracks, after.tracks)
  const compositions = mapKeeping(after.compositions, (composition) => {
    const then = before.compositions.find(({ id }) => id === composition.id)
    if (!then || composition.id === after.activeCompositionId) return composition
    const own = follow(then.tracks, composition.tracks)
    return own === composition.tracks ? composition : { ...composition, tracks: own }
  })
  const isSame = tracks === after.tracks && compositions === after.compositions
  return isSame ? after : { ...after, tracks, compositions }
}

/** Changes a clip, or all its pieces where it was cut meanwhile; what is set for its ends comes to no cut. */
export function updateClipById(
  state: EditorState,
  clipId: string | null | undefined,
  change: Partial<TimelineClip> | ((clip: TimelineClip) => TimelineClip),
): EditorState {
  const own = findClip(state.tracks, clipId)?.clip
  const meant = own ? [own] : inTimeOrder(allClips(state.tracks).filter(({ id }) => isOfClip(id, clipId)))
  return mapAllClips(state, (clip) => {
    if (!meant.includes(clip)) return clip
    const next = typeof change === 'function' ? change(clip) : { ...clip, ...change }
    const begun = clip === meant[0] ? next : keepEdge(next, clip, 'start')
    return clip === meant.at(-1) ? begun : keepEdge(begun, clip, 'end')
  })
}

/** Raises the project's length to cover its clips; it never shrinks by itself. */
export function coverClips(state: EditorState): EditorState {
  let end = state.projectDuration
  for (const track of state.tracks) for (const clip of track.clips ?? []) end = Math.max(end, clipEnd(clip))
  return end > state.projectDuration ? { ...state, projectDuration: end } : state
}

/** An id that no clip of the project has, as near to the wanted one as possible. */
export function freeClipId(state: EditorState, wanted: string): string {
  const films = [state, ...state.compositions]
  if (!films.some(({ tracks }) => findClip(tracks, wanted))) return wanted
  const taken = new Set(films.flatMap(({ tracks }) => allClips(tracks).map(({ id }) => id)))
  let n = 2
  while (taken.has(`${wanted}${n}`)) n++
  return `${wanted}${n}`
}
