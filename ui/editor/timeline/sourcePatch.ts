import { actionWith, type EditorAction } from '@/common/editing'
import { type EditorState, holdsLooks, type TimelineTrack, trackKind } from '@/common/project'

/** Where the source monitor's insert and overwrite put a clip: a kind of track and one of its numbered slots. */
interface SourcePatch {
  kind: 'video' | 'audio'
  /** "V1", "A2" … as they stand in the track headers. */
  label: string
  slot: string
}

/** Null for tracks that take no source; the main sound track only shows what is heard of the pictures above. */
export function sourcePatchOf(track: TimelineTrack, tracks: readonly TimelineTrack[]): SourcePatch | null {
  const kind = trackKind(track).source
  if (!kind || holdsLooks(track) || track.isMainAudioTrack) return null
  const number =
    tracks.filter((other) => trackKind(other).source === kind).findIndex(({ id }) => id === track.id) + 1
  const label = `${kind === 'video' ? 'V' : 'A'}${number}`
  return { kind, label, slot: label.toLowerCase() }
}

/** Patches a track, or takes it back when it is the target of its kind already. */
export function togglePatch(
  targets: EditorState['trackTargets'],
  trackId: string,
  { kind, slot }: SourcePatch,
): EditorAction[] {
  const set = (type: string, target: string | null): EditorAction =>
    actionWith('SET_TRACK_TARGET', { type, trackId: target })
  const patched = targets[kind] === trackId
  const target = patched ? null : trackId
  const actions = [set(kind, target), set(slot, target)]
  const defaultSlot = kind === 'video' ? 'v1' : 'a1'
  // It would take over, though no track is shown as the target.
  return patched && slot !== defaultSlot ? [...actions, set(defaultSlot, null)] : actions
}
