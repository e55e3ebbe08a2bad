/*
 * Gives a model five tools for the clips of a film: set a property, cut, trim, delete and move. A
 * run reads one state from the project, finds the clip or the captions of a track, turns the
 * request into editor actions and hands them to project.apply. Where the answer depends on the
 * outcome, the actions first go through editorReducer on that same state. Helpers that work out
 * ends and order expect clips and tracks of this one state, since some compare them by identity.
 * What the caller might not expect comes back as a note or warning.
 */
import { isCaption } from '@/common/captions'
import {
  actionWith,
  allClips,
  type EditorAction,
  editorReducer,
  editTime,
  heldClips,
  sourceWaysOf,
  speaksWords,
  withLinkedSounds,
} from '@/common/editing'
import {
  CUT_TOLERANCE_S,
  canCutAt,
  canvasOf,
  clipEnd,
  clipIs,
  type EditorState,
  findClip,
  gapAt,
  inTimeOrder,
  isMainTrack,
  isPieceOf,
  leadsFilm,
  SEAM_S,
  settingOfClip,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sourceRangeOf } from '@/common/speed'
import { keepingWays } from '../../moves/course'
import { areTogether, hiddenNotes } from '../../shapes/ground'
import type { AgentTool } from '../../types'
import { named } from '../along'
import { clipNamed, isGiven, listed, type Note, refuse, trackNamed, UNCHANGED, withWarnings } from '../input'
import { cutTakes, withoutTakes } from '../takes'
import { settingActions } from './property'
import { longWordNotes, withinFrameAgain } from './text'
import { clipFitsTrack, trackTypeForClip } from './trackTypes'

const captionsOf = ({ clips }: TimelineTrack) => clips.filter(isCaption)

/**
 * With one of these properties a track's id doesn't stand for its captions: the same words in
 * hundreds of captions would wipe out what was said.
 */
const WORDS: ReadonlySet<string> = new Set(['text', 'title', 'name', 'content', 'notes'])

/** People mean all captions when they speak of their look or want none, and a film has hundreds: a track's id stands for all. */
function clipsMeant(state: EditorState, id: string, property = ''): TimelineClip[] {
  const track = WORDS.has(property) ? undefined : state.tracks.find((one) => one.id === id)
  const captions = track ? captionsOf(track) : []
  const held = heldClips(state.tracks)
  const free = captions.filter((caption) => !held.has(caption.id))
  // With all captions held the full list comes back instead of an empty one, so callers can rely
  // on a first clip. lockedNote then counts 0 left out and stays silent.
  if (captions.length > 0) return free.length > 0 ? free : captions
  return [clipNamed(state, id).clip]
}

/** Told of captions that a call for all of their track has left. */
function lockedNote(state: EditorState, trackId: string, { length }: readonly unknown[]): Note {
  // Needs the state from before the edit, as captions already deleted would be missing from the
  // count. Of 300 captions with 296 changed, 4 are told to be locked.
  const locked = captionsOf(trackNamed(state, trackId)).length - length
  return locked > 0 && `${locked} locked captions stay as they are`
}

/** Told of one caption that no longer looks like the others. */
function othersNotes(state: EditorState, clip: TimelineClip, property: string): string[] {
  const { track } = clipNamed(state, clip.id)
  // Wording differs from caption to caption anyway, so a changed text is no reason to speak of the
  // others.
  const others = isCaption(clip) && !WORDS.has(property) ? captionsOf(track).length - 1 : 0
  return others > 0
    ? [
        `the ${others} other captions keep their look — the same call with clipId ${track.id} changes all of them`,
      ]
    : []
}

/**
 * The texts are to be those after the change, as both callers pass them, because the notes speak
 * of the new size. One framed text is enough for the note about frames, which is given once
 * however many there are.
 */
function sizeNotes(state: EditorState, texts: readonly TimelineClip[], property: string): string[] {
  if (property !== 'fontSize') return []
  const isFramed = texts.some(({ props }) => props?.textFit?.fixed && props.textFit.autoSize)
  const framed = 'its letters get no larger than its frame has room for them: scale enlarges both'
  return [...longWordNotes(state, texts), ...(isFramed ? [framed] : [])]
}

const updateClipProp: AgentTool = {
  name: 'update_clip_prop',
  description:
    'Set one property of a clip: opacity, scale, volume (percent; scale 100 fits a picture into the frame), posX, posY (pixels from the centre), rotation (degrees), muted, fadeIn and fadeOut of sounds (seconds), blendMode, blurredBackground (true fills black bars with the blurred picture), for titles and captions text, color, fontSize, fontFamily and the like, for colour areas color. What moves over time keeps its moves. To let scale, posX, posY, rotation, opacity or volume change, give a move as value: {from: 100, to: 130} for scale zooms in over the whole clip, {to: 30, start: 10} for volume is quieter from then on, {to: 30, start: 10, end: 15} only until then, {to: 0, start: 30} fades out within 3 s, or as long as duration says; start, end and duration are seconds from the start of the clip. The look of all captions at once: the id of their track as clipId; for larger letters add a third to the fontSize that list_state shows. An unknown property is answered with those that the clip has.',
  input: { clipId: { type: 'string' }, property: { type: 'string' }, value: {} },
  required: ['clipId', 'property', 'value'],
  changes: true,
  run(project, { clipId, property: given, value }) {
    const state = project.state()
    // Other programs write "font_size".
    const property = given.replace(/_([a-z])/g, (_: string, letter: string) => letter.toUpperCase())
    const clips = clipsMeant(state, clipId, property)
    const [clip] = clips as [TimelineClip]
    // A first clip with another id than the one asked for is the sign that clipId named a track of
    // captions.
    if (clip.id !== clipId) {
      // The same setting is worked out for each caption and applied in one go. Name, value and
      // notes of the first speak for all in the answer, and so does its previous value.
      const all = clips.map((one) => settingActions(state, one, property, value))
      const actions = all.flatMap((one) => one.actions)
      project.apply(actions)
      const changed = actions.reduce(editorReducer, state)
      const { name, notes: told } = all[0]!
      const notes = [...told, ...sizeNotes(changed, captionsOf(trackNamed(changed, clipId)), name)]
      return {
        clipId,
        captions: clips.length,
        property: name,
        value: all[0]!.value,
        previous: settingOfClip(clip, name),
        ...withWarnings([...notes, lockedNote(state, clipId, clips)]),
      }
    }
    const { actions, notes, ...set } = settingActions(state, clip, property, value)
    notes.push(...othersNotes(state, clip, property))
    // The clip as it will be is needed before anything is applied: sizeNotes describes it, and
    // withinFrameAgain compares it with the old one. The props that come of this join the same
    // apply, so the project never holds the setting without them.
    const after = clipNamed(actions.reduce(editorReducer, state), clip.id).clip
    notes.push(...sizeNotes(state, [after], set.name))
    // Gets the list of notes itself, so it has to run before that list is put into the answer.
    const props = withinFrameAgain(state, [clip, after], set.name, notes)
    if (Object.keys(props).length > 0)
      actions.push({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: clip.id, props } })
    project.apply(actions)
    return { clipId: clip.id, property: set.name, value: set.value, ...withWarnings(notes) }
  },
}

/** A clip, or its part at a time: calls that come together know only the whole one. */
function clipToSplit(state: EditorState, clipId: string, time: number): TimelineClip {
  // When clip A was cut at 10 s its id is gone, and a second call for A at 20 s finds the piece
  // that has 20 s strictly inside. As long as a clip with the very id exists, that one is taken.
  const part = allClips(state.tracks).find(
    (clip) => isPieceOf(clip.id, clipId) && clip.start < time && clipEnd(clip) > time,
  )
  return part && !findClip(state.tracks, clipId) ? part : clipNamed(state, clipId).clip
}

const splitClip: AgentTool = {
  name: 'split_clip',
  description:
    'Cut a clip in two at a time on the timeline (seconds). splitTime lies inside of the clip: start < splitTime < start + duration.',
  input: { clipId: { type: 'string' }, splitTime: { type: 'number', filmTime: 'inClip' } },
  required: ['clipId', 'splitTime'],
  changes: true,
  run(project, { clipId, splitTime }) {
    const state = project.state()
    const clip = clipToSplit(state, clipId, splitTime)
    if (splitTime <= clip.start || splitTime >= clipEnd(clip))
      refuse(`splitTime ${splitTime} is outside clip range [${clip.start}, ${clipEnd(clip)}]`)
    // The range is checked with the time that was asked for, the edge with the one that is really
    // cut at. At 25 fps 2.013 s becomes 2 s, and the answer names that time, so later calls can
    // build on it.
    const at = editTime(state, splitTime)
    if (!canCutAt(clip, at, state.fps))
      refuse(`splitTime ${splitTime} is less than a frame from the edge of the clip, where it is cut already`)
    project.apply([{ type: 'SPLIT_CLIP', payload: { clipId: clip.id, splitTime: at } }])
    return { clipId: clip.id, splitTime: at }
  },
}

/** What isn't given follows from the rest: a length alone cuts off the end, a later start with the same end the beginning. */
function endsMeant(
  clip: TimelineClip,
  newStart: number,
  given: { newDuration?: number; newInPoint?: number; newOutPoint?: number },
) {
  // All four ends are worked out here so that they agree: cutOff and begins count seconds of the
  // clip, in and out points count seconds of its source, and sourceWaysOf leads from one to the
  // other at any speed.
  const range = sourceRangeOf(clip)
  const isSame = (one: number, other: number) => Math.abs(one - other) < SEAM_S
  // Without a newDuration the sum is just newStart, so a later start alone doesn't count as
  // cutting off the beginning. It leaves the length as it was, which trimClip then takes as
  // unclear on the film's own track.
  const isEndKept = isSame(newStart + (given.newDuration ?? 0), clipEnd(clip))
  const isBeginning = isEndKept && !isGiven(given.newOutPoint) && !clipIs(clip, 'endless')
  // Whoever cuts off the beginning of a faster or slower clip often counts as many seconds of its source.
  const shorter = clip.duration - (given.newDuration ?? clip.duration)
  // A clip of 5 s at double speed shows 10 s of its source. Asked for newDuration 3 and newInPoint
  // 2, it is 2 s shorter and its in point is 2 s later, so the 2 are read as seconds of the clip:
  // the in point becomes 4. Taken literally, 2 would cut only 1 s off the beginning.
  const isCounted =
    isSame((given.newInPoint ?? range.in) - range.in, shorter) &&
    isSame(given.newOutPoint ?? range.out, range.out)
  const cutOff = isCounted ? shorter : isBeginning ? newStart - clip.start : 0
  const { toSource, toClip } = sourceWaysOf(clip)
  const newInPoint = (isCounted ? null : given.newInPoint) ?? toSource(cutOff)
  const begins = toClip(newInPoint)
  // A given length wins over the out point. Without one, the length is the way from the new in
  // point to the out point in clip seconds, and may come out as 0 or less: in 3 and out 2 give -1
  // at normal speed, which trimClip refuses.
  const newDuration = given.newDuration ?? toClip(given.newOutPoint ?? range.out) - begins
  return { newDuration, newInPoint, newOutPoint: given.newOutPoint ?? toSource(begins + newDuration) }
}

/** As by mouse on the main track: first the beginning, then the end, and what lies behind follows. */
function rippledTrim(clip: TimelineClip, ends: ReturnType<typeof endsMeant>): EditorAction[] {
  const { id: clipId, duration } = clip
  const range = sourceRangeOf(clip)
  const cutOff = sourceWaysOf(clip).toClip(ends.newInPoint)
  // An in point at or behind the clip's present end can't be reached by trimming the start, as
  // nothing would be left in between. Both ends are then set by the second action alone.
  const isStartKept = Math.abs(cutOff) < SEAM_S || cutOff >= duration
  // A negative cutOff makes the clip longer at its beginning: 6 s with an in point 1 s earlier
  // give 7 s.
  const rest = isStartKept ? duration : duration - cutOff
  const start = { clipId, newDuration: rest, newInPoint: ends.newInPoint, newOutPoint: range.out }
  // The end counts as kept only if the start was trimmed, so at least one action comes out. A clip
  // of 6 s from source 2–8 that shall show 3–6 is first trimmed to 5 s, then to 3 s.
  const isEndKept = !isStartKept && Math.abs(rest - ends.newDuration) < SEAM_S
  return [
    ...(isStartKept ? [] : [{ type: 'RIPPLE_TRIM_START', payload: start } as const]),
    ...(isEndKept ? [] : [{ type: 'RIPPLE_TRIM_CLIP', payload: { clipId, ...ends } } as const]),
  ]
}

const trimClip: AgentTool = {
  name: 'trim_clip',
  description:
    'Give a clip a new start and duration on the timeline and a new in and out point in its source, all in seconds. To cut 1 s off the beginning: newInPoint = inPoint + 1, newDuration = duration - 1. Must not reach into its neighbours, except on the main track, where the clips behind it follow by themselves.',
  input: {
    clipId: { type: 'string' },
    newStart: { type: 'number', filmTime: 'inClip' },
    newDuration: { type: 'number', filmTime: 'length' },
    newInPoint: { type: 'number' },
    newOutPoint: { type: 'number', filmTime: 'length' },
  },
  required: ['clipId'],
  changes: true,
  run(project, { clipId, newStart: wantedStart, ...wanted }) {
    const state = project.state()
    const { clip, track } = clipNamed(state, clipId)
    const newStart = wantedStart ?? clip.start
    // The sound of a picture begins earlier or later, and stays in step with it.
    const isLed = state.linkedPairs.some(({ audioClipId }) => audioClipId === clipId)
    const isOnlyStart = isLed && !Object.values(wanted).some(isGiven)
    // A linked sound of 10–20 s that is only told to start at 12 s gets a length of 8 s. Its end
    // then stays, and endsMeant cuts 2 s off its beginning.
    const ends = endsMeant(clip, newStart, isOnlyStart ? { newDuration: clipEnd(clip) - newStart } : wanted)
    if (ends.newDuration <= 0)
      refuse('nothing would be left of it — needs a duration more than 0, newOutPoint behind newInPoint')
    const isAsLong = Math.abs(ends.newDuration - clip.duration) < SEAM_S
    // Two starts are clear: the present one, and the one that leaves the end in place. For a clip
    // of 4–10 s with newDuration 5 these are 4 and 5. Any other start on the film's track needs a
    // newInPoint to say what is cut off.
    const startsKept = [clip.start, clipEnd(clip) - ends.newDuration]
    const isElsewhere = startsKept.every((start) => Math.abs(newStart - start) >= SEAM_S)
    const isUnclear = leadsFilm(track) && isElsewhere && !isGiven(wanted.newInPoint)
    if (isUnclear || ![wantedStart, ...Object.values(wanted)].some(isGiven))
      refuse(
        `unclear what to cut off from ${clip.start}s to ${clipEnd(clip)}s — give newDuration, and newInPoint where its beginning is cut off; move_clip gives it another place`,
      )
    // As long as before, it only shows other pictures of its source.
    const trim = (trims: EditorAction[]) => {
      const now = clipNamed(trims.reduce(editorReducer, state), clipId).clip
      project.apply([...trims, ...keepingWays(clip, now)])
    }
    if (leadsFilm(track) && !isAsLong) {
      // What cutTakes gives is worked out on the untrimmed state, so it goes ahead of the trims
      // that shift the row.
      trim([...cutTakes(state, clip, track, clip.start), ...rippledTrim(clip, ends)])
      return { clipId, start: clip.start }
    }
    const isOutKept = Math.abs(ends.newOutPoint - sourceRangeOf(clip).out) < SEAM_S
    // A linked sound of 0–10 s that gets only newInPoint 2 keeps its out point and is 8 s long. It
    // then starts at 2 s instead of 0, so that what is left is heard when it was before.
    const follows = isLed && isOutKept && newStart === clip.start
    const start = leadsFilm(track) ? clip.start : follows ? clipEnd(clip) - ends.newDuration : newStart
    trim([{ type: 'TRIM_CLIP_FULL', payload: { clipId, newStart: start, ...ends } }])
    return { clipId }
  },
}

const deleteClip: AgentTool = {
  name: 'delete_clip',
  description:
    'Delete a clip, and with a film the sound that is linked to it. With forceRipple the film behind it closes the gap, which else stays black. All captions at once: the id of their track as clipId.',
  input: { clipId: { type: 'string' }, forceRipple: { type: 'boolean' } },
  required: ['clipId'],
  changes: true,
  run(project, { clipId, forceRipple }) {
    const state = project.state()
    const held = heldClips(state.tracks)
    const meant = clipsMeant(state, clipId).map(({ id }) => id)
    if (meant[0] !== clipId) {
      // Captions have nothing to close up, so forceRipple isn't passed on even when it was given.
      project.apply([{ type: 'DELETE_SELECTED_CLIPS', payload: { clipIds: meant, forceRipple: false } }])
      return { clipId, captions: meant.length, ...withWarnings([lockedNote(state, clipId, meant)]) }
    }
    const { clip, track } = clipNamed(state, clipId)
    if (held.has(clipId)) refuse(`clip ${clipId} is locked${clip.locked ? '' : ' by its track'}`)
    const all = withLinkedSounds(state, [clipId])
    // Linked sounds that are held stay, and the answer names them. With only the clip itself left
    // the plain deletion is used. The answer lists the sounds by leaving out the first id, so the
    // clip has to come first in this list.
    const clipIds = all.filter((id) => !held.has(id))
    const isAlone = clipIds.length === 1
    // What lies over a film or below it belongs to what is seen or said there.
    const isBeside =
      !isMainTrack(track) && state.tracks.some((other) => isMainTrack(other) && other.clips.length > 0)
    const gap = { forceRipple: forceRipple === true && !isBeside && !isCaption(clip) }
    // withoutTakes needs the state in which the clip still lies there, so its actions go first. It
    // is asked only where the film really closes up.
    project.apply([
      ...(gap.forceRipple && leadsFilm(track) ? withoutTakes(state, clip) : []),
      isAlone
        ? { type: 'DELETE_CLIP', payload: { clipId, ...gap } }
        : { type: 'DELETE_SELECTED_CLIPS', payload: { clipIds, ...gap } },
    ])
    const hasLater = track.clips.some(({ start }) => start > clip.start)
    // Needs forceRipple unset, while the other note below needs it set, so never more than one of
    // them fills note.
    const leavesGap = !forceRipple && leadsFilm(track) && hasLater
    const words = allClips(state.tracks).filter((one) => isCaption(one) && areTogether(one, clip))
    const said = speaksWords(clip, track, words) ? words : []
    return {
      clipId,
      ...(!isAlone && { withSounds: clipIds.slice(1) }),
      ...(leavesGap && {
        note: `${clip.duration}s without a picture are left there — move_clip the next clip to ${clip.start}s if nobody wants that`,
      }),
      ...(forceRipple &&
        isBeside &&
        hasLater && {
          note: 'the later clips of its track stay where they are in the film — move_clip them if they shall close the gap',
        }),
      ...withWarnings([
        clipIds.length < all.length &&
          `locked, so still heard without its picture: ${listed(all.filter((id) => held.has(id)))}`,
        said.length > 0 &&
          `${named(said)} with its words stayed — delete_clip them, too, unless they are to be spoken anew`,
      ]),
    }
  },
}

/**
 * One clip's way from track to target. Both tracks must come from the same state, because moveTo
 * takes them for one and the same only if they are the same object.
 */
interface Move {
  clip: TimelineClip
  track: TimelineTrack
  target: TimelineTrack
  newStart: number
}

/** The main track has no free places: a clip goes before the first one that the time doesn't pass. */
function nextInRow(clip: TimelineClip, { clips }: TimelineTrack, newStart: number): TimelineClip | undefined {
  const others = inTimeOrder(clips).filter(({ id }) => id !== clip.id)
  // The middle of a clip decides: a time before it means ahead of that clip, a later one behind
  // it.
  const next = others.find((other) => newStart < other.start + other.duration / 2)
  const isMeant = (time: number) => Math.abs(time - newStart) < CUT_TOLERANCE_S
  // The start of the clip directly behind is left out here, because going ahead of that one would
  // change nothing. With a at 0–3 and b at 3–7, a moved to 3 goes behind b.
  if (next && isMeant(next.start) && next !== others.find(({ start }) => start > clip.start)) return next
  // The time may be the one at which it lies once others have made room, or that of the next one, before which it is.
  const passed =
    others.find((other) => other.start > clip.start && isMeant(clipEnd(other) - clip.duration)) ??
    (next && isMeant(next.start) ? next : undefined)
  // Undefined stands for the end of the row, which moveTo passes on as null.
  return passed ? others[others.indexOf(passed) + 1] : next
}

function moveTo({ clip, track, target, newStart }: Move): EditorAction {
  const clipId = clip.id
  if (target !== track) {
    if (!clipFitsTrack(target.type, clip.type))
      refuse(
        `a ${clip.type} clip is neither seen nor heard on track ${target.id} (type '${target.type}') — move it to a track of type '${trackTypeForClip(clip.type)}'`,
      )
    const payload = { clipId, sourceTrackId: track.id, targetTrackId: target.id, newStart }
    return { type: 'MOVE_CLIP_BETWEEN_TRACKS', payload }
  }
  // On the main track a gap comes before the order of the row. If it ends where the clip begins,
  // closing it brings the clip forward; any other gap takes the clip in. Off the main track
  // neither a gap nor beforeClipId is passed.
  const gap = isMainTrack(track) ? gapAt(track, newStart) : undefined
  if (gap?.end === clip.start) return { type: 'CLOSE_GAP', payload: { trackId: track.id, time: newStart } }
  if (gap) return { type: 'MOVE_CLIP', payload: { clipId, newStart, intoGap: true } }
  const order = isMainTrack(track) && { beforeClipId: nextInRow(clip, track, newStart)?.id ?? null }
  return { type: 'MOVE_CLIP', payload: { clipId, newStart, ...order } }
}

/** A clip and all behind it, in an order in which none meets another on its way. */
function movesWithLater(clip: TimelineClip, { clips }: TimelineTrack, newStart: number): EditorAction[] {
  const by = newStart - clip.start
  const ordered = inTimeOrder(clips)
  const [earlier, later] = [ordered.slice(0, ordered.indexOf(clip)), ordered.slice(ordered.indexOf(clip))]
  // Only clips ahead can be in the way, as those behind move just as far.
  const hit = earlier.find((other) => clipEnd(other) > newStart + CUT_TOLERANCE_S)
  if (hit) refuse(`clip ${hit.id} lies there until ${clipEnd(hit)}s: move or delete it first`)
  // Going earlier, the first clip moves first; going later, the last one does. With clips at 5–7
  // and 7–9 moved by 2 s, the second has to leave 7–9 before the first arrives.
  return (by < 0 ? later : later.toReversed()).map(({ id, start }) =>
    actionWith('MOVE_CLIP', { clipId: id, newStart: start + by }),
  )
}

const moveClip: AgentTool = {
  name: 'move_clip',
  description:
    'Move a clip to another start (seconds), also to another track of the same kind. On the main track the others make room, so clips change places.',
  input: {
    clipId: { type: 'string' },
    start: { type: 'number', filmTime: 'put' },
    trackId: { type: 'string' },
    withLater: {
      type: 'boolean',
      description: 'All clips behind it on its track, such as captions, move as far.',
    },
  },
  required: ['clipId', 'start'],
  changes: true,
  run(project, { clipId, start, trackId, withLater }) {
    const state = project.state()
    const { clip, track } = clipNamed(state, clipId)
    const target = trackId ? trackNamed(state, trackId) : track
    if (withLater && target !== track)
      refuse('withLater moves clips along their own track — leave trackId out')
    // Sounds of films go with their pictures.
    const isLed = state.linkedPairs.some(({ audioClipId }) => audioClipId === clipId)
    // On the main track, and for sounds linked to a picture, withLater changes nothing: the
    // ordinary move below handles them.
    if (withLater && !isMainTrack(track) && !isLed) {
      const actions = movesWithLater(clip, track, Math.max(0, start))
      project.apply(actions)
      return { clipId, trackId: track.id, start: Math.max(0, start), moved: actions.length }
    }
    // The last clip of the row has nothing behind it to change places with, so a later time is
    // answered as unchanged instead of leaving a gap.
    const isLast = target === track && isMainTrack(track) && clip === inTimeOrder(track.clips).at(-1)
    if (isLast && start > clip.start) return { clipId, trackId: track.id, start: clip.start, note: UNCHANGED }
    const action = moveTo({ clip, track, target, newStart: Math.max(0, start) })
    // Run on a copy to learn where the clip really lands, since the row may give it another start
    // than was asked for. cutTakes and the answer both use that start.
    const after = editorReducer(state, action)
    const now = findClip(after.tracks, clipId)?.clip
    const moved = now?.start
    const cuts = now && target === track ? cutTakes(state, clip, track, now.start) : []
    project.apply([...cuts, action])
    // Of what is locked the check tells, also where it is the sound of a picture in the row.
    const held = heldClips(state.tracks)
    const row = isMainTrack(track) ? track.clips.map(({ id }) => id) : [clipId]
    // On the main track anything held in the row or linked to it can be why the clip didn't move.
    // The message about a taken time would then mislead, so it is held back.
    const isFree = !withLinkedSounds(state, row).some((id) => held.has(id))
    if (target === track && moved === clip.start && start !== moved && isFree)
      refuse(`clip ${clipId} stays at ${moved}s: ${start}s is taken, or the track has no gaps`)
    return {
      clipId,
      trackId: target.id,
      start: moved,
      ...(moved !== start && { note: `it lies at ${moved}s: ${start}s was taken, or the track has no gaps` }),
      ...withWarnings(now && target !== track ? hiddenNotes(after, now, canvasOf(state)) : []),
    }
  },
}

export const clipTools = [updateClipProp, splitClip, trimClip, deleteClip, moveClip]
