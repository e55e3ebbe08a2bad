import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import { areSameButNames } from './mattes'
import { isSameButNamesInCode } from './namesInCode'

export const isClipLocked = (clip: TimelineClip) => clip.locked === true || clip.props?.locked === true

/** Whether nothing may change this clip, by its own lock or its track's. */
export const isHeld = (track: TimelineTrack, clip: TimelineClip) =>
  track.locked === true || isClipLocked(clip)

/** Names of other clips and places of files; they follow what happens elsewhere and change nothing to see. */
const REFERENCES = new Set<string>([
  'linkedClipId',
  'linkedVideoClipId',
  'parentClipId',
  'parentPieces',
  'trackMatteSource',
  'sfxForClipId',
  'url',
  'path',
  'thumbnail',
])

const isUntouched = (clip: TimelineClip, now: TimelineClip | undefined) =>
  now === clip ||
  (now !== undefined &&
    [...new Set([...Object.keys(clip), ...Object.keys(now)])].every(
      (key) =>
        clip[key as keyof TimelineClip] === now[key as keyof TimelineClip] ||
        REFERENCES.has(key) ||
        (key === 'effectInstances' && areSameButNames(clip.effectInstances, now.effectInstances)) ||
        (key === 'props' && isSameButNamesInCode(clip.props, now.props)),
    ))

/** Whether an edit leaves everything as it is that is locked before and after it. */
export function respectsLocks(before: EditorState, after: EditorState): boolean {
  if (before.tracks === after.tracks || before.activeCompositionId !== after.activeCompositionId) return true
  const tracks = new Map(after.tracks.map((track) => [track.id, track]))
  return before.tracks.every((track) => {
    const now = tracks.get(track.id)
    if (now === track || now?.clips === track.clips) return true
    if (track.locked && now && !now.locked) return true
    const held = track.locked ? track.clips : track.clips.filter(isClipLocked)
    if (!held.length && !(track.locked && (!now || now.clips.length))) return true
    if (!now || (track.locked && now.clips.length !== held.length)) return false
    const clips = new Map(now.clips.map((clip) => [clip.id, clip]))
    return held.every((clip) => {
      const next = clips.get(clip.id)
      const isFreed = !track.locked && next !== undefined && !isClipLocked(next)
      return isFreed || isUntouched(clip, next)
    })
  })
}
