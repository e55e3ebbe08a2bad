import {
  isMainTrack,
  type TimelineClip,
  type TimelineTrack,
  type TrackType,
  trackEnd,
} from '@/common/project'
import { formatTimecode } from '@/common/time'
import { freeStart } from '@/ui/editor/state'
import type { DragPoint } from '../pointer-drag'
import { findClip } from '../selection'
import { type ClipDrag, type GestureDefinition, tooltipAt } from './drag'
import { freeOffset, withoutFollowers } from './group-move'
import { type SequencePlace, sequencePlace } from './sequence-place'
import { type Lane, type MagneticTarget, magneticTargets, pickTarget, trackCategory } from './targets'

export interface MoveOperations {
  onMoveToExistingTrack(clipId: string, sourceTrackId: string, targetTrackId: string, start: number): void
  onClipMoveToNewTrackAtIndex(
    clipId: string,
    sourceTrackId: string,
    insertIndex: number,
    newStart: number,
    trackType: TrackType,
  ): string
}

/** What the move needs to know of the panel around the clip. */
export interface MoveSurroundings {
  tracks(): TimelineTrack[]
  lanes(): Lane[]
  /** Middle of the drawn clip on screen. */
  centreOf(clip: TimelineClip): number
  scrollTop(): number
}

/** Start of the clip at the pointer, with the nearer of its two edges on a snap point. */
function snappedStart(drag: ClipDrag, travel: number): number {
  const start = Math.max(0, drag.clip.start + travel)
  const end = start + drag.clip.duration
  const lead = drag.snap('lead', start)
  const trail = drag.snap('trail', end)
  const useLead = lead !== null && (trail === null || Math.abs(lead - start) <= Math.abs(trail - end))
  drag.show({ snapTime: useLead ? lead : trail })
  if (useLead) return Math.max(0, lead)
  return trail === null ? start : Math.max(0, trail - drag.clip.duration)
}

/** Above the first row the clip would lie behind the ruler. */
const PEEK = 8

/** Picks the place on screen where the clip would land, and shows it. */
function verticalTarget(drag: ClipDrag, { lanes, tracks, centreOf, scrollTop }: MoveSurroundings) {
  const centre = centreOf(drag.clip)
  const scrolledFrom = scrollTop()
  const rows = lanes()
  const [top, bottom] = [rows[0]?.top ?? 0, rows.at(-1)?.bottom ?? 0]
  const targets = magneticTargets(rows, tracks(), trackCategory(drag.clip.type), drag.track.id)
  let current: MagneticTarget | null = null
  return {
    pick({ clientY }: DragPoint) {
      const scrolled = scrollTop() - scrolledFrom
      // From the clip's centre: a press near its edge must not count as a way up or down.
      current = pickTarget(targets, centre + clientY - drag.pressed.clientY + scrolled, current)
      const elsewhere = current?.type === 'track' && current.trackId === drag.track.id ? null : current
      const line =
        elsewhere?.type === 'insert' ? Math.min(bottom, Math.max(top, elsewhere.snapY)) - scrolled : null
      drag.highlightTrack(elsewhere?.type === 'track' ? elsewhere.trackId : null)
      drag.show({ insertY: line })
      return { elsewhere, shift: current ? Math.max(current.snapY, top + PEEK) - centre : 0 }
    },
  }
}

/** The clip that the main track moves: a sound linked to one of its pictures lies where that one does. */
function leaderOnMain(drag: ClipDrag, tracks: readonly TimelineTrack[]) {
  const { clip, track, editor } = drag
  if (isMainTrack(track)) return { clip, track }
  const pair = editor.getState().linkedPairs.find(({ audioClipId }) => audioClipId === clip.id)
  const picture = pair && findClip(tracks, pair.videoClipId)
  return picture && isMainTrack(picture.track) ? picture : null
}

export function moveGesture(operations: MoveOperations, surroundings: MoveSurroundings): GestureDefinition {
  const { tracks } = surroundings
  return {
    actionType: 'MOVE_CLIP',
    start(drag) {
      const { clip, track } = drag
      const state = drag.editor.getState()
      const pressedTracks = tracks()
      const selected = new Set(state.selectedClipIds)
      const group = selected.has(clip.id) && selected.size > 1 ? movable(pressedTracks, selected) : [clip]
      const ids = new Set(group.map((member) => member.id))
      const target = verticalTarget(drag, surroundings)
      const onOneTrack = track.clips.filter((other) => ids.has(other.id)).length === group.length
      const leader = group.length === 1 ? leaderOnMain(drag, pressedTracks) : null
      let start = clip.start
      let elsewhere: MagneticTarget | null = null
      let place: SequencePlace | null = null
      let latest = drag.pressed

      const moveTo = (member: TimelineClip, newStart: number, beforeClipId?: string | null) => {
        const trackId = findClip(tracks(), member.id)?.track.id
        drag.dispatch({ type: 'MOVE_CLIP', payload: { clipId: member.id, trackId, newStart, beforeClipId } })
      }
      const laneUnder = () => {
        const trackId = elsewhere?.type === 'track' ? elsewhere.trackId : null
        return tracks().find(({ id }) => id === trackId)
      }
      const showLanding = (lane: TimelineTrack | undefined, at: number, duration: number) => {
        const isDrawnThere = Math.abs(at - start) < 0.001
        const landing = lane && { trackId: lane.id, start: at, duration }
        drag.show({
          landing: landing && !(isDrawnThere && lane.id === track.id) ? landing : null,
          // The place may lie outside of what is seen.
          tooltip: landing && !isDrawnThere ? { ...tooltipAt(latest), text: formatTimecode(at) } : null,
        })
      }

      /** The main track's clips give way at once; every step starts from how they lay at the press. */
      const arrange = () => {
        const lead = leader!
        const next = elsewhere
          ? null
          : sequencePlace(
              lead.track.clips,
              new Set([lead.clip.id]),
              lead.clip.start,
              lead.clip.start + start - clip.start,
            )
        if (next?.start === place?.start && next?.beforeClipId === place?.beforeClipId) return
        if (place) drag.restart()
        place = next
        if (place) moveTo(lead.clip, place.start, place.beforeClipId)
      }

      const stepAlone = (travel: number, shiftY: number) => {
        if (leader && !elsewhere) {
          start = Math.max(0, clip.start + travel)
          drag.show({ snapTime: null })
        } else start = snappedStart(drag, travel)
        if (leader) arrange()
        else if (!elsewhere) moveTo(clip, start)

        const now = drag.latest()?.start ?? start
        const lane = laneUnder()
        if (!elsewhere) showLanding(track, now, clip.duration)
        else if (lane && isMainTrack(lane)) showLanding(lane, trackEnd(lane), clip.duration)
        else showLanding(lane, lane ? freeStart(lane.clips, clip.duration, start) : start, clip.duration)
        drag.shift([clip.id], (start - now) * drag.pxPerSec(), shiftY)
      }

      const mainMembers = () => {
        const main = pressedTracks.find(isMainTrack)
        const members = main?.clips.filter((member) => ids.has(member.id)) ?? []
        return main && members.length ? { main, members } : null
      }

      const stepGroup = (travel: number, shiftY: number) => {
        const wanted = snappedStart(drag, travel) - clip.start
        const lane = laneUnder()
        // On another track all of them need room beside what lies there.
        const rows = !lane
          ? elsewhere
            ? []
            : tracks().filter((other) => !isMainTrack(other))
          : isMainTrack(lane)
            ? []
            : [{ ...lane, clips: [...lane.clips, ...group] }]
        const offset = rows.length ? freeOffset(rows, ids, wanted) : wanted
        if (offset !== wanted) drag.show({ snapTime: null })
        start = clip.start + Math.max(offset, -Math.min(...group.map((member) => member.start)))

        const inSequence = elsewhere ? null : mainMembers()
        place = null
        if (inSequence) {
          const { main, members } = inSequence
          const first = Math.min(...members.map((member) => member.start))
          place = sequencePlace(main.clips, ids, first, first + start - clip.start)
          const duration = members.reduce((length, member) => length + member.duration, 0)
          showLanding(main, place?.start ?? first, duration)
        } else if (lane && isMainTrack(lane)) {
          const duration = group.reduce((length, member) => length + member.duration, 0)
          showLanding(lane, trackEnd(lane), duration)
        } else drag.show({ landing: null, tooltip: null })
        drag.shift([...ids], (start - clip.start) * drag.pxPerSec(), shiftY)
      }

      const finishGroup = () => {
        const offset = start - clip.start
        if (elsewhere) return moveElsewhere(group, offset)
        const sequence = new Set(mainMembers()?.members)
        if (place) for (const member of sequence) moveTo(member, place.start, place.beforeClipId)
        // The first to go are those in front, so that none lands on one that still has to move.
        const order = withoutFollowers(group, state.linkedPairs)
          .filter((member) => !sequence.has(member))
          .sort((a, b) => (offset > 0 ? b.start - a.start : a.start - b.start))
        if (offset !== 0) for (const member of order) moveTo(member, member.start + offset)
      }

      const moveElsewhere = (members: TimelineClip[], offset: number) => {
        let trackId = elsewhere?.type === 'track' ? elsewhere.trackId : null
        for (const member of members) {
          const newStart = member.start + offset
          if (trackId) operations.onMoveToExistingTrack(member.id, track.id, trackId, newStart)
          else if (elsewhere?.type === 'insert') {
            trackId = operations.onClipMoveToNewTrackAtIndex(
              member.id,
              track.id,
              elsewhere.insertIndex,
              newStart,
              trackCategory(clip.type),
            )
          }
        }
      }

      return {
        step(travel, point) {
          latest = point
          const picked = onOneTrack ? target.pick(point) : { elsewhere: null, shift: 0 }
          elsewhere = picked.elsewhere
          if (group.length > 1) stepGroup(travel, picked.shift)
          else stepAlone(travel, picked.shift)
        },
        finish() {
          if (group.length > 1) finishGroup()
          else if (elsewhere) moveElsewhere([clip], start - clip.start)
        },
      }
    },
  }
}

const isLocked = (clip: TimelineClip) => clip.locked || clip.props?.locked === true

const movable = (tracks: TimelineTrack[], ids: ReadonlySet<string>) =>
  tracks
    .filter((track) => !track.locked)
    .flatMap((track) => track.clips.filter((clip) => ids.has(clip.id) && !isLocked(clip)))
