/*
 * Plays edits on prepared timelines and expects no finding beyond the listed exceptions. The
 * checks build a hand, choose clips by name, keep the states before and after, and compare them by
 * rules or as films. They rely on a kept state staying as it was while the history goes on, both
 * for comparing and for restoring a start. Findings are gathered first and expected to be empty at
 * the end, so one failing test shows all of them.
 */
import { appendFileSync } from 'node:fs'
import { expect } from 'vitest'
import { withLinkedSounds } from '@/common/editing'
import { type EditorState, MAIN_COMPOSITION_ID } from '@/common/project'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import { EDITS, told } from './commands'
import { ALLOWED, isExcepted, KNOWN } from './exceptions'
import { type Frame, filmOf } from './film'
import { named, OPPOSITES } from './opposites'
import { difference, RULES } from './rules'
import { type Hand, prepare, TIMELINES } from './timelines'

/**
 * 'B+Logo' becomes the two names B and Logo. A timeline that lacks one of the names skips the
 * whole choice.
 */
const CHOICES = [
  '',
  'A',
  'B',
  'C',
  'B+C',
  'B+D',
  'A+B',
  'C_a+C_b',
  'C_b',
  'C_freeze',
  'Titel',
  'Logo',
  'B+Logo',
  'inner',
  'insert',
  'B_ovL',
  'B_ovR',
].map((one) => one.split('+').filter(Boolean))
/** Inside of a clip, on a cut, at the beginning, and elsewhere. */
const TIMES = [6, 8, 0, 9.2]
/** These don't look at the playhead. */
const isTimeless = (edit: string) => /^(mouse|menu|speed|gap)/.test(edit)

/**
 * Keyed by the tracks array itself, so states that share it share one film. The weak map lets a
 * film go with its tracks.
 */
const films = new WeakMap<object, Frame[]>()
const seen = (state: EditorState) => {
  const film = films.get(state.tracks) ?? filmOf(state)
  films.set(state.tracks, film)
  return film
}

/** All of a project that its film is made of. */
const filmPartOf = ({ tracks, compositions, linkedPairs, trackControls }: EditorState) => [
  tracks,
  compositions,
  linkedPairs,
  trackControls,
]

/** Chooses clips by their names; null where the film has none of that name. */
function choose(hand: Hand, names: readonly string[]): string[] | null {
  const ids = names.map((name) => named(hand, name))
  // One missing name drops the choice, since a smaller selection would be reported under the wrong
  // names.
  if (ids.some((id) => !id)) return null
  if (ids.length) hand.click(...(ids as string[]))
  else hand.history.dispatch({ type: 'SELECT_CLIPS', payload: [] })
  // These are the clips that were named; the selection may hold their sounds as well.
  return ids as string[]
}

/** REPORT=file writes down everything, what is known too. */
function faultsIn(timeline: string) {
  const faults: string[] = []
  const add = (edit: string, rule: string, steps: string, found: string) => {
    const line = `${edit} | ${rule} | ${timeline}: ${steps} | ${found}`
    const isKnown = isExcepted([...ALLOWED, ...KNOWN], edit, rule, timeline)
    if (process.env.REPORT) appendFileSync(process.env.REPORT, `${isKnown ? 'known' : 'new'} | ${line}\n`)
    // A known finding can reach the report, but doesn't fail the test.
    if (!isKnown) faults.push(line)
  }
  return { faults, add }
}

/** Every edit, with each choice of clips, keeps every rule. */
export function keepsRules(timeline: string) {
  registerBuiltInCommands()
  const { faults, add } = faultsIn(timeline)
  for (const names of CHOICES) {
    const hand = TIMELINES[timeline]!()
    if (!choose(hand, names)) continue
    const start = hand.state()
    const checked = new Set<string>()
    for (const time of TIMES)
      for (const [name, edit] of Object.entries(EDITS)) {
        // Edits that ignore the playhead run at the first time only.
        if (time !== TIMES[0] && isTimeless(name)) continue
        // All edits of a choice share one hand, so each has to begin from the same state,
        // selection included.
        hand.history.dispatch({ type: 'RESTORE_FULL_STATE', payload: start })
        // Must come before the state is kept, or what the preparation changes would be blamed on
        // the edit.
        const at = prepare(hand, name, time)
        const before = hand.state()
        // Emptied in place, because the array is shared with the commands that push into it.
        told.length = 0
        edit.run(hand, at)
        const after = hand.state()
        // The same array means that nothing was edited, or that the edit could not be done; there
        // is nothing to hold rules against.
        if (after.tracks === before.tracks) continue
        // Many edits do the same wherever the playhead is.
        const change = JSON.stringify([name, before.selectedClipIds, ...[before, after].map(filmPartOf)])
        if (checked.has(change)) continue
        checked.add(change)
        // Linked sounds count as chosen, so a rule about clips that are not meant leaves them out.
        const chosen = new Set(withLinkedSounds(before, before.selectedClipIds))
        const step = { edit, before, after, was: seen(before), is: seen(after), chosen }
        for (const [rule, check] of Object.entries(RULES)) {
          const found = check(step)
          if (found) add(name, rule, `${names.join('+') || 'nothing'} chosen, playhead at ${time} s`, found)
        }
      }
  }
  expect(faults).toEqual([])
}

/** What takes an edit back by hand leaves the film as it was. */
export function comesBack(timeline: string) {
  registerBuiltInCommands()
  const { faults, add } = faultsIn(timeline)
  for (const names of CHOICES)
    for (const [name, { does, back, fits }] of Object.entries(OPPOSITES)) {
      const hand = TIMELINES[timeline]!()
      const ids = names.length ? choose(hand, names) : null
      if (!ids || (fits && !fits(hand, ids))) continue
      const first = hand.clip(ids[0]!)
      // The middle of the first clip, on a whole frame. At 29.97 fps, 6 s is frame 179.82, rounded
      // to 180, which gives 6.006 s.
      const time = Math.round((first.start + first.duration / 2) * hand.state().fps) / hand.state().fps
      const before = hand.state()
      // Without a change there is nothing to take back, and comparing would prove nothing.
      if (does(hand, ids, time) === false || hand.state().tracks === before.tracks) continue
      if (back(hand, ids, time) === false) continue
      const found = difference(seen(before), seen(hand.state()), before.fps)
      if (found) add(name, 'opposite', `${names.join('+')} chosen`, found)
    }
  expect(faults).toEqual([])
}

/** The same timeline, open as a composition. */
function inside(state: EditorState): EditorState {
  const [main, ...others] = state.compositions
  // Takes the first composition for the main one. The inner one holds the very same tracks array,
  // while the main one is emptied so that the clips don't exist twice.
  const inner = { ...main!, id: 'comp-x', name: 'Innen', tracks: state.tracks, frameRate: state.fps }
  return {
    ...state,
    compositions: [{ ...main!, tracks: [] }, ...others, inner],
    activeCompositionId: inner.id,
    openCompositionIds: [MAIN_COMPOSITION_ID, inner.id],
  }
}

/** Every edit does the same in a composition that is open as in the film. */
export function isSameInside(timeline: string) {
  registerBuiltInCommands()
  const { faults, add } = faultsIn(timeline)
  for (const names of [[], ['B'], ['B', 'C'], ['Titel']]) {
    const hand = TIMELINES[timeline]!()
    if (!choose(hand, names)) continue
    const start = hand.state()
    for (const [name, edit] of Object.entries(EDITS)) {
      // Both runs use one hand in turn: restoring the second start discards what the first run
      // did, selection and all.
      const [outer, inner] = [start, inside(start)].map((from) => {
        hand.history.dispatch({ type: 'RESTORE_FULL_STATE', payload: from })
        edit.run(hand, prepare(hand, name, 6))
        return hand.state()
      })
      // Both starts share one tracks array, so the same array afterwards means that neither run
      // edited anything.
      if (outer!.tracks === inner!.tracks) continue
      const found = difference(seen(outer!), seen(inner!), start.fps)
      if (found) add(name, 'nested', `${names.join('+') || 'nothing'} chosen`, found)
    }
  }
  expect(faults).toEqual([])
}
