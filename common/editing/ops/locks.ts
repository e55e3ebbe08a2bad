import {
  type AudioCrossfade,
  type ClipProps,
  clipFieldsWhere,
  type EditorState,
  findClip,
  isToolNote,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { shallowEqual } from '@/common/store'
import { mapList, mapTracks } from './find'
import { areSameButNames } from './mattes'
import { isSameButNamesInCode } from './namesInCode'

export const isClipLocked = (clip: TimelineClip) => clip.locked === true

/** Whether nothing may change this clip, by its own lock or its track's. */
export const isHeld = (track: TimelineTrack, clip: TimelineClip) =>
  track.locked === true || isClipLocked(clip)

/** The clips that nobody may change. */
export const heldClips = (tracks: readonly TimelineTrack[]): ReadonlySet<string> =>
  new Set(tracks.flatMap((track) => track.clips.filter((clip) => isHeld(track, clip)).map(({ id }) => id)))

/**
 * Clips that an edit of several means, without the locked ones: these would hold back all of it. Where too few are
 * left it means all, so that people are told what holds it.
 */
export function withoutHeld(state: EditorState, clipIds: readonly string[], atLeast = 1): readonly string[] {
  const free = clipIds.filter((id) => {
    const found = findClip(state.tracks, id)
    return found !== undefined && !isHeld(found.track, found.clip)
  })
  return free.length < atLeast ? clipIds : free
}

/** Changes clips of all tracks, but for those that are locked: one of them would hold back the whole edit. */
export const mapFreeClips = (
  state: EditorState,
  change: (clip: TimelineClip, track: TimelineTrack) => TimelineClip,
) =>
  mapTracks(state, (track) =>
    mapList(track, 'clips', (clip) => (isHeld(track, clip) ? clip : change(clip, track))),
  )

/** Names of other clips and places of files; they follow what happens elsewhere and change nothing to see. */
const REFERENCES = new Set<string>(clipFieldsWhere('names', 'clips', 'file'))

const FADES = new Set<string>(clipFieldsWhere('ties', 'neighbour'))
type Fade = AudioCrossfade | null | undefined
type Other = string | null | undefined

/** A clip stays tied to what took the other one's place; once nothing is there, it can't. */
const isSameTie = (old: Other, now: Other, { tracks }: EditorState) =>
  now ? Boolean(old) : !old || !findClip(tracks, old)

const isSameFade = (old: Fade, now: Fade, after: EditorState) =>
  isSameTie(old?.linkedClipId, now?.linkedClipId, after) &&
  (!now || shallowEqual({ ...old, linkedClipId: '' }, { ...now, linkedClipId: '' }))

/** What a tool notes of its last result changes nothing to see, and must not get lost: it may have been paid for. */
function withNotesOf(before: ClipProps = {}, now: ClipProps = {}): ClipProps {
  const settingsOf = ({ quality }: ClipProps) =>
    JSON.stringify(Object.entries(quality ?? {}).filter(([name]) => !isToolNote(name)))
  if (before.quality === now.quality || settingsOf(before) !== settingsOf(now)) return now
  const { quality: _, ...others } = now
  return 'quality' in before ? { ...others, quality: before.quality } : others
}

const isUntouched = (clip: TimelineClip, now: TimelineClip | undefined, after: EditorState) =>
  now === clip ||
  (now !== undefined &&
    [...new Set([...Object.keys(clip), ...Object.keys(now)])].every((name) => {
      const key = name as keyof TimelineClip
      if (clip[key] === now[key]) return true
      if (FADES.has(key)) return isSameFade(clip[key] as Fade, now[key] as Fade, after)
      if (key === 'parentClipId') return isSameTie(clip[key], now[key], after)
      return (
        REFERENCES.has(key) ||
        // Whoever looks through a finished film writes down what they think of it.
        key === 'notes' ||
        (key === 'title' &&
          after.compositions.some(({ id, name }) => id === clip.compositionId && name === now.title)) ||
        (key === 'effectInstances' && areSameButNames(clip.effectInstances, now.effectInstances)) ||
        (key === 'props' && isSameButNamesInCode(clip.props, withNotesOf(clip.props, now.props)))
      )
    }))

/** Whether an edit leaves everything as it is that is locked before and after it. */
export function respectsLocks(before: EditorState, after: EditorState): boolean {
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return true
  const tracks = new Map(after.tracks.map((track) => [track.id, track]))
  return before.tracks.every((track) => {
    const now = tracks.get(track.id)
    const isDrawnAnew = track.locked && now?.locked && now.automationKeyframes !== track.automationKeyframes
    if (now === track || now?.clips === track.clips) return !isDrawnAnew
    if (track.locked && now && !now.locked) return true
    const held = track.locked ? track.clips : track.clips.filter(isClipLocked)
    if (!held.length && !(track.locked && (!now || now.clips.length))) return true
    if (!now || (track.locked && now.clips.length !== held.length)) return false
    const clips = new Map(now.clips.map((clip) => [clip.id, clip]))
    return held.every((clip) => {
      const next = clips.get(clip.id)
      const isFreed = !track.locked && next !== undefined && !isClipLocked(next)
      return isFreed || isUntouched(clip, next, after)
    })
  })
}
