import { getOrMake } from '@/common/basics'
import { groupIdOf } from '@/common/captions'
import { clipEnd, clipsById, type EditorState, isMainTrack, type TimelineClip } from '@/common/project'
import { isOnlyMoved } from '../ops/moments'
import { goesWithPicture, isSyncLocked } from '../ops/syncLock'
import { shifted } from './film/fitted'
import { mostShared } from './film/leaders'
import { isMostlyWith } from './film/speakers'
import type { Places } from './rule'

interface Member {
  clip: TimelineClip
  /** Whether it lies in the film, or goes with its own picture. */
  isPlaced: boolean
  /** How far the edit has moved it; unknown of what it has changed otherwise. */
  by?: number
}

const spanOf = ({ clip, by }: Member) => ({ from: clip.start, to: clipEnd(clip), by })

/**
 * Where clips of a group are left behind by those that the film has carried elsewhere, they follow the one that they lie
 * over. Whoever moves clips of a group by hand (`meant`) means these alone.
 */
export function groupsAlong(
  before: EditorState,
  after: EditorState,
  meant: ReadonlySet<string>,
  placed: Places,
): Places {
  const groups = new Map<string, Member[]>()
  for (const track of before.tracks)
    for (const clip of track.clips) {
      const groupId = groupIdOf(clip)
      if (groupId) {
        const isWord = isSyncLocked(before, track) && goesWithPicture(clip)
        getOrMake(groups, groupId, () => []).push({ clip, isPlaced: isMainTrack(track) || isWord })
      }
    }
  if (groups.size === 0) return placed
  const now = clipsById(after.tracks)
  const places = new Map(placed)
  for (const members of groups.values()) {
    for (const member of members) {
      const is = now.get(member.clip.id)
      const place = placed.get(member.clip.id) ?? is
      if (is && place && isOnlyMoved(member.clip, is)) member.by = place.start - member.clip.start
    }
    // A plate isn't shown without its title.
    const gone = members.flatMap(({ clip }) => (placed.get(clip.id) === null ? clip : []))
    for (const { clip, by, isPlaced } of members)
      if (by === 0 && !isPlaced && isMostlyWith(clip, gone)) places.set(clip.id, null)
    const isByHand = ({ clip, by }: Member) => by !== 0 && meant.has(clip.id)
    if (!members.some(({ by }) => by) || members.some(isByHand)) continue
    const leaders = members
      .filter(({ by, isPlaced }) => by !== undefined && (by !== 0 || isPlaced))
      .map(spanOf)
    for (const { clip, by, isPlaced } of members) {
      if (by !== 0 || isPlaced || places.has(clip.id)) continue
      const leader = mostShared(clip, leaders) ?? (leaders.length === 1 ? leaders[0] : undefined)
      if (leader?.by) places.set(clip.id, shifted(clip, leader.by))
    }
  }
  return places
}
