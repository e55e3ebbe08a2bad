/*
 * Sets, replaces or removes what joins a clip to its neighbour in time: a transition for pictures,
 * a crossfade for sounds. The tool first reads what is there now, works out the length and whether
 * the neighbour touches, and then takes the path for removal, for sounds or for pictures. A length
 * is told whole, but at a cut it is stored as one half in each clip, so reading adds up both
 * sides. The warning about hard cuts stands apart and compares two states of the project.
 */
import { byId, messageOf } from '@/common/basics'
import { allClips, type EditorAction, editorReducer, headroom, soundBeside } from '@/common/editing'
import { transitionIn } from '@/common/plan'
import {
  CUT_TOLERANCE_S,
  clipEnd,
  clipIs,
  clipKind,
  type EditorState,
  findClip,
  findCutPoints,
  inTimeOrder,
  leadsFilm,
  type TimelineClip,
} from '@/common/project'
import { DEFAULT_TRANSITION_DURATION, transitionOver } from '@/common/timeline'
import { newTransition, TRANSITION_CATALOGUE } from '@/common/transitions'
import { setTransitionSfxActions } from '@/making/sfx'
import type { AgentTool } from '../../types'
import { captionStands, clipNamed, listed, type Note, refuse, UNCHANGED, withWarnings } from '../input'

const NONE = ['none', 'cut']
/**
 * Only a whole answer such as "harter Schnitt" or "keine" means none, in any case of letters;
 * other words are looked up and may give undefined.
 */
const kindNamed = (said: string) =>
  /^(?:keine?|ohne|(?:harter )?schnitt|hard cut)$/i.test(said) ? 'none' : transitionIn(said)?.id
const KINDS = [...TRANSITION_CATALOGUE.map(({ id }) => id), ...NONE]
const NOTHING_LEFT = 'neither sound goes on beyond this cut, so it stays hard — give them fadeOut and fadeIn'

/** Where a clip comes from and goes to that slides without another one. */
const SIDES: Record<string, string> = { left: 'right', right: 'left', up: 'top', down: 'bottom' }

function wayAlone(kind: string, isIn: boolean): string {
  // A kind without one of the four ways gives an empty or unknown key, so it is told as a fade.
  const side = SIDES[/^(?:slide|push)-(\w+)$/.exec(kind)?.[1] ?? '']
  if (!side) return isIn ? 'fades in' : 'fades out'
  return isIn ? `comes in from the ${side}` : `leaves to the ${side}`
}

/**
 * The clip must be the very object in the list, since indexOf compares identity: a copy gives -1,
 * and "out" would then return the first clip. At the ends of the track the result is undefined.
 */
const neighbourOf = (clips: TimelineClip[], clip: TimelineClip, isIn: boolean) => {
  const ordered = inTimeOrder(clips)
  return ordered[ordered.indexOf(clip) + (isIn ? -1 : 1)]
}

/** What `setTransition` would be given for it: of two clips on a cut, each keeps the length of its own side. */
export function transitionAt({ tracks }: EditorState, clip: TimelineClip, side: 'in' | 'out') {
  const isIn = side === 'in'
  const transition = isIn ? clip.transitionIn : clip.transitionOut
  if (!transition) return null
  const other = neighbourOf(findClip(tracks, clip.id)?.track.clips ?? [clip], clip, isIn)
  const [first, second] = isIn ? [other, clip] : [clip, other]
  const over = first && second && transitionOver(first, second)
  const alone = Math.min(transition.duration || DEFAULT_TRANSITION_DURATION, clip.duration)
  // A cut with 0.5s before it and 0.5s after it is told as 1s. Without a shared transition, the
  // clip's own length counts, but no more than the clip lasts.
  return { ...transition, duration: over ? over.before + over.after : alone }
}

/** The crossfade at an edge of a clip's sound, which a picture carries itself or has beside it. */
export function crossfadeAt(state: EditorState, clip: TimelineClip, side: 'in' | 'out') {
  const sound = soundBeside(state, clip) ?? clip
  const fade = side === 'in' ? sound.crossfadeIn : sound.crossfadeOut
  // The id is that of the sound, which may be another clip than the one asked for, and removal
  // needs it.
  return fade ? { clipId: sound.id, ...fade } : null
}

function cutsOf({ tracks }: EditorState) {
  const film = tracks.filter(leadsFilm)
  const cuts = findCutPoints(film)
  const clips = byId(allClips(film))
  const hard = cuts.filter(
    ({ fromClipId, toClipId }) => !transitionOver(clips.get(fromClipId)!, clips.get(toClipId)!),
  )
  return { cuts, hard, transitions: cuts.length - hard.length }
}

/** Told when clips with other neighbours have lost a transition, which belongs to both clips of its cut. */
export function hardCutWarnings(before: EditorState, after: EditorState): Note {
  // The same tracks object means that nothing moved, which spares the search for cuts.
  if (before.tracks === after.tracks) return null
  const [was, now] = [cutsOf(before), cutsOf(after)]
  const known = new Set(was.cuts.map(({ id }) => id))
  const made = now.hard.filter(({ id }) => !known.has(id))
  // Both are needed: fewer transitions and a hard cut that was not there before. If B goes from
  // between A and C and these now touch, a lost transition from A to B is told as the hard cut A
  // to C.
  return was.transitions > now.transitions && made.length > 0
    ? `a transition went with its cut, and there are hard cuts now: ${listed(made.map(({ fromClipId, toClipId }) => `${fromClipId} to ${toClipId}`))} — set_transition there, unless the user wants that`
    : null
}

export const setTransition: AgentTool = {
  name: 'set_transition',
  description:
    'Set the transition at an edge of a clip. direction "in" is its beginning (with the clip before it), "out" its end (with the clip after it). duration in seconds, half of it on each side of the cut; kind "none" takes the transition away. Where no other clip touches, the clip fades in or out by itself. Between two sounds it is a crossfade. Where two pictures only have one of their sounds, "none" takes that away.',
  input: {
    clipId: { type: 'string' },
    direction: { type: 'string', enum: ['in', 'out'] },
    kind: { type: 'string', enum: KINDS, words: kindNamed },
    duration: { type: 'number' },
  },
  required: ['clipId', 'direction', 'kind'],
  changes: true,
  async run(project, { clipId, direction, kind, duration: wanted }) {
    const { clip, track } = clipNamed(project.state(), clipId)
    const isSound = clipKind(clip)?.picture === null
    const present = transitionAt(project.state(), clip, direction)
    const crossfade = crossfadeAt(project.state(), clip, direction)
    // The same kind again keeps the present record with its settings, so that only its length
    // changes; another kind starts from a new record.
    const entry = present?.type !== kind && TRANSITION_CATALOGUE.find(({ id }) => id === kind)
    const like = entry ? newTransition(entry) : present!
    // A new record holds the length of one side, hence the doubling: 0.5 becomes 1s, and a cut
    // halves it again below. What the caller wants comes first, then the length already there.
    const duration = wanted ?? (isSound ? crossfade : present)?.duration ?? 2 * (like?.duration ?? 0)
    // A record without a length would be drawn as the usual one.
    const isGone = NONE.includes(kind) || duration <= 0
    // Captions can lose a transition but get none.
    if (clip.captionData && !isGone) refuse(captionStands(clipId))
    const isIn = direction === 'in'
    const neighbour = neighbourOf(track.clips, clip, isIn)
    const [first, second] = isIn ? [neighbour, clip] : [clip, neighbour]
    // Positive where the clips overlap, negative for a gap: an end at 4s and a start at 4.5s give
    // -0.5. A gap beyond the tolerance leaves no touching neighbour.
    const overlap = first && second ? clipEnd(first) - second.start : 0
    const other = neighbour && overlap >= -CUT_TOLERANCE_S ? neighbour.id : null
    const told = { clipId, direction, kind: isGone ? 'none' : kind, duration, overlap }
    const fade = isGone && crossfade
    // A picture with both loses its transition first and keeps the crossfade; the next call finds
    // no transition and comes here.
    if (fade && (isSound || !present)) {
      const { clipId: soundId, linkedClipId } = fade
      project.apply([{ type: 'REMOVE_AUDIO_CROSSFADE', payload: { clipId: soundId, linkedClipId } }])
      return { ...told, note: 'the crossfade of their sounds is gone' }
    }
    if (isSound) {
      if (!clipIs(clip, 'heard')) refuse(`a ${clip.type} clip has no transitions`)
      // This also refuses "none" for a loose sound; past it, first and second both exist.
      if (!other)
        refuse(`no sound touches clip ${clipId} there — fade it with update_clip_prop fadeIn or fadeOut`)
      if (isGone) return { ...told, note: UNCHANGED }
      const crossed = { clipId1: first!.id, clipId2: second!.id, duration, beyondCut: true }
      project.apply([{ type: 'ADD_AUDIO_CROSSFADE', payload: { ...crossed, type: 'constantPower' } }])
      // Measured after the crossfade is applied. Without sound beyond the cut or a real overlap
      // there is nothing to blend.
      const left = headroom(project.state(), first!).end + headroom(project.state(), second!).start
      return left > 0 || overlap > CUT_TOLERANCE_S ? told : { ...told, note: NOTHING_LEFT }
    }
    // Both clips are looked at, so a record on the neighbour's side alone is still removed.
    if (isGone && !first?.transitionOut && !second?.transitionIn && !second?.transition)
      return { ...told, note: UNCHANGED }
    // Both clips of a cut have a record, each for its own side.
    const transition = isGone ? null : { ...like, duration: other ? duration / 2 : duration }
    // The earlier clip comes first, and null stands for a side that nothing touches.
    const [clipAId, clipBId] = isIn ? [other, clipId] : [clipId, other]
    // clipBId can be null here, but the order is only used where another clip touches.
    const order = { clipId: clipBId!, sfx: transition?.sfx, state: project.state, projectPath: project.path }
    const isHeardAnew = transition && other && transition.sfx?.id !== present?.sfx?.id
    // A failure becomes its message, a string instead of actions, so the transition is still set
    // without its new sound.
    const sounds = isHeardAnew ? await setTransitionSfxActions(order).catch(messageOf) : []
    const keepsSound = typeof sounds === 'string'
    // The record is a copy made above, so the old sound can be put back without changing the
    // present one.
    if (transition && keepsSound) transition.sfx = present?.sfx
    const action: EditorAction = { type: 'ADD_TRANSITION', payload: { clipAId, clipBId, transition } }
    project.apply([action, ...(keepsSound ? [] : sounds)])
    const after = editorReducer(project.state(), action)
    const made = !isGone && transitionAt(after, clipNamed(after, clipId).clip, direction)
    // If 2s were wanted and the clips leave room for 1.2s, 1.2 is told along with a warning.
    const isCut = made && made.duration < duration - CUT_TOLERANCE_S
    const note = `no ${isIn ? 'preceding' : 'following'} clip touches it: it ${wayAlone(kind, isIn)} by itself`
    // At most one of the three notes applies: the first needs a clip that stands alone, the second
    // a removal, the third a new sound at a cut. A shortened duration must come after told to
    // replace the wanted one.
    return {
      ...told,
      ...(!other && !isGone && { note }),
      ...(fade && { note: 'their sounds still have a crossfade — the same call again takes that away' }),
      ...(keepsSound && { note: `its sound stays as it was: ${sounds}` }),
      ...(isCut && {
        duration: made.duration,
        ...withWarnings([`it lasts ${made.duration}s: the clips are too short for ${duration}s`]),
      }),
    }
  },
}
