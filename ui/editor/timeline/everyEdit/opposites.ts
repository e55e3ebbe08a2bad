// Edits, and what takes them back by hand: both together leave the film as it was.
import { clipEnd, findClip, type TimelineClip } from '@/common/project'
import { atSpeed, backwards, EDITS, remapped } from './commands'
import type { Hand } from './timelines'

/** Answers false where it can't be done. */
type Act = (hand: Hand, ids: readonly string[], time: number) => unknown

/**
 * `fits` is asked first, on the untouched film; then `does` and `back` follow on the same hand. An
 * answer of false from either ends the attempt without a finding.
 */
export interface Opposite {
  does: Act
  /**
   * Gets the ids and the time that `does` got, although the edit may have split, renamed or
   * replaced those clips.
   */
  back: Act
  fits?(hand: Hand, ids: readonly string[]): boolean
}

/**
 * Ignores the ids and works on the selection, so an edit run as `back` acts on what the first one
 * left selected. The name is looked up only when it runs and has to exist in EDITS.
 */
const run =
  (name: string): Act =>
  (hand, _, time) =>
    EDITS[name]!.run(hand, time)

const ofOne = (
  hand: Hand,
  [id, ...others]: readonly string[],
  accepts: (clip: TimelineClip) => unknown = () => true,
) => {
  const clip = hand.clip(id!)
  // True for exactly one video clip; any second id rules the choice out before the extra condition
  // is asked.
  return !others.length && clip?.type === 'video' && Boolean(accepts(clip))
}

/** Long enough to lose a second. */
const isLong = (hand: Hand, ids: readonly string[]) => ofOne(hand, ids, ({ duration }) => duration > 1.5)

const speed =
  (rate: number): Act =>
  (hand, [id]) =>
    hand.do(...atSpeed(hand, hand.clip(id!), { mode: 'standard', rate }))

/**
 * The same act serves both ways, because the clip is read anew and its direction turned round.
 */
const turn: Act = (hand, [id]) => hand.do(...backwards(hand.clip(id!)))
const drag =
  (mode: Parameters<Hand['drag']>[1], seconds: number, rows = 0): Act =>
  (hand, [id]) =>
    hand.drag(id!, mode, seconds, rows)

const piecesOf = (hand: Hand, [id]: readonly string[]) =>
  [`${id}_a`, `${id}_b`].filter((piece) => hand.clip(piece))

const dissolve: Act = (hand) => {
  // The composition is new and has an id of its own, so it is found by the selection and not by
  // the ids. If something else is selected, the answer is false and the pair is skipped.
  const clipId = hand.state().selectedClipId!
  return (
    hand.clip(clipId)?.type === 'precomp' && hand.do({ type: 'FLATTEN_COMPOSITION', payload: { clipId } })
  )
}

/** "Keiner" in the inspector, on every cut. */
const noTransitions: Act = (hand) => {
  // Asks both sides of a cut, as a transition may be noted on either clip. The last clip has no
  // next one and is passed over.
  hand.main().clips.forEach((clip, i, clips) => {
    const next = clips[i + 1]
    if (next && (clip.transitionOut || next.transitionIn))
      hand.do({ type: 'ADD_TRANSITION', payload: { clipAId: clip.id, clipBId: next.id, transition: null } })
  })
}
/**
 * Needed because noTransitions clears every cut: a transition that was there before would be lost
 * with the new one.
 */
const hasNone = (hand: Hand) =>
  !hand.state().tracks.some(({ clips }) => clips.some((clip) => clip.transitionIn))

const isSteady = (rate: number) => ({
  does: speed(rate),
  back: speed(1),
  // A clip with a speed of its own would come back at 1x and not at what it had.
  fits: (hand: Hand, ids: readonly string[]) => ofOne(hand, ids, (clip) => !clip.speed),
})

/**
 * Exceptions are matched by the beginnings of these names, so a renamed pair can lose its entry.
 */
export const OPPOSITES: Record<string, Opposite> = {
  'speed 2x, then 1x': isSteady(2),
  'speed 0.5x, then 1x': isSteady(0.5),
  'Time-Remap on, then off': {
    does: (hand, [id]) => hand.do(...remapped(hand.clip(id!), true)),
    back: (hand, [id]) => hand.do(...remapped(hand.clip(id!), false)),
    fits: (hand, ids) => ofOne(hand, ids, (clip) => !clip.timeRemap),
  },
  'Time-Remap on, cut, then off on the second piece': {
    does: (hand, ids, time) => {
      // The remap comes before the split so that both pieces inherit it. Only the second is
      // switched off again; the first stays on with a straight line, and the film must still look
      // the same.
      hand.do(...remapped(hand.clip(ids[0]!), true))
      hand.do({ type: 'SPLIT_CLIP', payload: { clipId: ids[0]!, splitTime: time } })
    },
    back(hand, ids) {
      const piece = piecesOf(hand, ids)[1]
      return piece !== undefined && hand.do(...remapped(hand.clip(piece), false))
    },
    fits: (hand, ids) => ofOne(hand, ids, (clip) => !clip.timeRemap && !clip.speed),
  },
  'Rückwärts on, then off': { does: turn, back: turn, fits: ofOne },
  'cut, then join': {
    does: run('timeline.split'),
    back(hand, ids, time) {
      const pieces = piecesOf(hand, ids)
      if (pieces.length < 2) return false
      // The merge works on the selection, so both pieces are chosen anew.
      hand.click(...pieces)
      return run('clip.merge')(hand, pieces, time)
    },
    fits: (_, ids) => ids.length === 1,
  },
  'Pre-compose, then Flatten': { does: run('menu: Pre-compose'), back: dissolve },
  'merge, then Flatten': { does: run('clip.merge'), back: dissolve, fits: (_, ids) => ids.length > 1 },
  'Shift+D, then "Keiner"': {
    does: run('clip.addTransition'),
    back: noTransitions,
    fits: (hand, ids) => ofOne(hand, ids) && hasNone(hand),
  },
  'duplicate, then ripple delete the copy': {
    does: run('clip.duplicate'),
    back: run('timeline.rippleDelete'),
  },
  'Ctrl+X, then Ctrl+V there': {
    does: run('edit.cut'),
    // Where its picture was: a sound may have begun earlier.
    back({ state, main, do: send }) {
      const clips = state().clipboard ?? []
      // The clipboard remembers the track of each clip; those from the main track are the
      // pictures.
      const pictures = clips.filter(({ id }) => state().clipboardOrigin?.trackIds[id] === main().id)
      // If a sound began at 3 and its picture at 4, the answer is 4. Without a picture from the
      // main track, the earliest of all clips counts.
      const pasteTime = Math.min(...(pictures.length ? pictures : clips).map(({ start }) => start))
      send({ type: 'PASTE_CLIPS', payload: { pasteTime } })
    },
  },
  'trim the end by mouse, and back': { does: drag('trimEnd', -1), back: drag('trimEnd', 1), fits: isLong },
  'trim the start by mouse, and back': {
    does: drag('trimStart', 1),
    back: drag('trimStart', -1),
    fits: isLong,
  },
  'roll, and back': { does: drag('rollRight', 0.4), back: drag('rollRight', -0.4), fits: ofOne },
  'slide, and back': { does: drag('slide', 0.4), back: drag('slide', -0.4), fits: ofOne },
  'slip, and back': { does: drag('slip', 1), back: drag('slip', -1), fits: ofOne },
  'nudge right, then left': { does: run('clip.nudgeRight5'), back: run('clip.nudgeLeft5') },
  'to the front, and back': {
    does: (hand, [id]) =>
      hand.do({
        type: 'MOVE_CLIP',
        payload: { clipId: id!, newStart: 0, beforeClipId: hand.main().clips[0]!.id },
      }),
    back: (hand, [id]) => {
      const clip = hand.clip(id!)
      // With B moved to the front the order is B, A, C, D. The third is C, and putting B before it
      // gives A, B, C, D again.
      const next = hand.main().clips[2]
      return (
        clip &&
        next &&
        hand.do({
          type: 'MOVE_CLIP',
          payload: { clipId: id!, newStart: clipEnd(clip), beforeClipId: next.id },
        })
      )
    },
    // The second of the film.
    fits: (hand, ids) => ofOne(hand, ids) && hand.main().clips[1]?.id === ids[0],
  },
  'group, then ungroup': { does: run('clip.group'), back: run('clip.ungroup') },
}

/** The clip by its name in the timelines, which some edits give names of their own. */
export function named(hand: Hand, name: string): string | undefined {
  // Looks only at the tracks that are open now. Two names stand for clips whose ids are not known
  // beforehand: 'inner' is the last composition clip, and 'insert' the first clip with the given
  // beginning of an id. Others have to be ids themselves, and undefined means that this film has
  // no such clip.
  const clips = hand.state().tracks.flatMap((track) => track.clips)
  if (name === 'inner') return clips.findLast(({ type }) => type === 'precomp')?.id
  if (name === 'insert') return clips.find(({ id }) => id.startsWith('clip_src_v'))?.id
  return findClip(hand.state().tracks, name)?.clip.id
}
