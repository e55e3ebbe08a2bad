import { isMainTrack, type TimelineClip, type TimelineTrack, type TrackType } from '@/common/project'
import type { DragPoint } from '../pointer-drag'
import type { ClipDrag, GestureDefinition } from './drag'
import { freeOffset, withoutFollowers } from './group-move'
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

/** Picks the place on screen where the clip would land, and shows it. */
function verticalTarget(drag: ClipDrag, { lanes, tracks, centreOf }: MoveSurroundings) {
  const centre = centreOf(drag.clip)
  const targets = magneticTargets(lanes(), tracks(), trackCategory(drag.clip.type), drag.track.id)
  let current: MagneticTarget | null = null
  return {
    pick({ clientY }: DragPoint) {
      // From the clip's centre: a press near its edge must not count as a way up or down.
      current = pickTarget(targets, centre + clientY - drag.pressed.clientY, current)
      const elsewhere = current?.type === 'track' && current.trackId === drag.track.id ? null : current
      drag.highlightTrack(elsewhere?.type === 'track' ? elsewhere.trackId : null)
      drag.show({ insertY: elsewhere?.type === 'insert' ? elsewhere.snapY : null })
      return { elsewhere, shift: current ? current.snapY - centre : 0 }
    },
  }
}

export function moveGesture(operations: MoveOperations, surroundings: MoveSurroundings): GestureDefinition {
  const { tracks } = surroundings
  return {
    actionType: 'MOVE_CLIP',
    start(drag) {
      const { clip, track } = drag
      const state = drag.editor.getState()
      const selected = new Set(state.selectedClipIds)
      const group = selected.has(clip.id) && selected.size > 1 ? movable(tracks(), selected) : [clip]
      const ids = new Set(group.map((member) => member.id))
      const target = verticalTarget(drag, surroundings)
      const onOneTrack = track.clips.filter((other) => ids.has(other.id)).length === group.length
      let start = clip.start
      let elsewhere: MagneticTarget | null = null

      const moveTo = (member: TimelineClip, newStart: number) => {
        const trackId = tracks().find((other) => other.clips.some(({ id }) => id === member.id))?.id
        drag.dispatch({ type: 'MOVE_CLIP', payload: { clipId: member.id, trackId, newStart } })
      }

      const stepGroup = (travel: number, shiftY: number) => {
        const wanted = snappedStart(drag, travel) - clip.start
        const ordinary = tracks().filter((other) => !isMainTrack(other))
        const offset = elsewhere ? wanted : freeOffset(ordinary, ids, wanted)
        if (offset !== wanted) drag.show({ snapTime: null })
        start = clip.start + Math.max(offset, -Math.min(...group.map((member) => member.start)))
        drag.shift([...ids], (start - clip.start) * drag.pxPerSec(), shiftY)
      }

      const stepAlone = (travel: number, shiftY: number, wasElsewhere: boolean) => {
        start = snappedStart(drag, travel)
        if (!elsewhere) moveTo(clip, start)
        // Passing over its own track may have moved other clips; they go back once it leaves.
        else if (!wasElsewhere) drag.restart()
        drag.shift([clip.id], (start - (drag.latest()?.start ?? start)) * drag.pxPerSec(), shiftY)
      }

      const finishGroup = () => {
        const offset = start - clip.start
        if (elsewhere) return moveElsewhere(group, offset)
        // The first to go are those in front, so that none lands on one that still has to move.
        const order = withoutFollowers(group, state.linkedPairs).sort((a, b) =>
          offset > 0 ? b.start - a.start : a.start - b.start,
        )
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
          const wasElsewhere = elsewhere !== null
          const picked = onOneTrack ? target.pick(point) : { elsewhere: null, shift: 0 }
          elsewhere = picked.elsewhere
          if (group.length > 1) stepGroup(travel, picked.shift)
          else stepAlone(travel, picked.shift, wasElsewhere)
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
