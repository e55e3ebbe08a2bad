/*
 * Checks the list of commands for dead entries. Each command's key must lead back to it, and
 * running it must change the project or call something in at least one prepared situation.
 * Recorders take the place of menu, playhead, ui and player and count calls in the shared `heard`,
 * which doesSomething clears before each run. The last test reads the sources under `ui` and
 * compares the command ids named there with the list.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test, vi } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { clip, project, track } from '@/common/editing/testing'
import { createEditorState, type EditorState } from '@/common/project'
import {
  type CommandContext,
  registerBuiltInCommands,
  runCommand,
  setFrameExporter,
  setSourcePlayer,
} from '@/ui/editor/commands'
import { defaultShortcut, keyedCommands, parseShortcut } from '@/ui/settings'
import { buildShortcutBindings, commandScope, matchShortcutCommand } from './bindings'

registerBuiltInCommands()

/** Answers to every name with a function; tells of each call. */
const recorder = <Recorded extends object>(onCall: () => void, known: Partial<Recorded> = {}) =>
  new Proxy(known as Recorded, {
    // Known values come first, and a missing name yields a function. Reading the name counts
    // nothing yet; only the call does.
    get: (target, name) => Reflect.get(target, name) ?? (() => onCall()),
  })

const [main] = createEditorState().tracks
/**
 * Uses 3 to 7 of a medium 20 seconds long, so there is material left on both sides for commands
 * that need some.
 */
const film = (id: string, start: number) => clip(id, start, 4, { mediaId: 'm', inPoint: 3, outPoint: 7 })
/**
 * With the playhead at 2, one keyframe lies before it and one after it, so a jump in either
 * direction has a target.
 */
const keyed = {
  ...film('A', 0),
  keyframes: { opacity: [0.5, 3].map((time) => ({ time, value: 50 })) },
}
const cameras = [1, 2, 3, 4, 5, 6, 7, 8, 9].map((n) =>
  track(`camera${n}`, [clip(`camera${n}`, 0, 20, { mediaId: `m${n}` })]),
)
/**
 * The common ground that each situation is laid over. Markers at 1 and 6 surround the playhead at
 * 2, and the clips on v2 leave gaps at 6–10 and 14–16.
 */
const full: Partial<EditorState> & Pick<EditorState, 'tracks'> = {
  media: [{ id: 'm', name: 'Film', type: 'video', duration: 20 }],
  tracks: [
    { ...main!, clips: [keyed, film('B', 4)] },
    track('v2', [film('C', 2), film('D', 10), { ...film('G', 16), groupId: 'g' }]),
  ],
  markers: [1, 6].map((time) => ({ id: `${time}`, time, label: '' })),
  timelineInPoint: 1,
  timelineOutPoint: 3,
  playheadPosition: 2,
  previewZoom: 200,
}
/** Where the commands can be used. */
const SITUATIONS: Partial<EditorState>[] = [
  { selectedClipId: 'A', selectedClipIds: ['A', 'B'] },
  { selectedClipId: 'G', selectedClipIds: ['G'] },
  { selectedClipId: 'C', selectedClipIds: ['C'], toolMode: 'razor' },
  {
    selectedClipId: 'D',
    selectedClipIds: ['D'],
    clipboard: [film('E', 0)],
  },
  { playheadPosition: 4 },
  { sourceMediaId: 'm', sourceMarks: { m: { in: 1, out: 3 } } },
  {
    tracks: [{ ...track('cut', [clip('cut', 0, 20)]), isMulticamOutput: true }, ...cameras],
    multicamRecording: { active: true, compositionId: null, outputTrackId: 'cut' },
  },
]

// These callbacks name `heard` above its declaration, so none of them may run before the module
// has loaded that far.
vi.stubGlobal('desktopApi', { menu: recorder(() => heard++) })
vi.stubGlobal('window', { dispatchEvent: () => heard++, innerWidth: 1280 })
vi.stubGlobal('document', { querySelector: () => null, querySelectorAll: () => [] })
afterAll(() => vi.unstubAllGlobals())
let heard = 0

/** Whether the command changes the project or asks anything of the window. */
function doesSomething(id: string, situation: Partial<EditorState>): boolean {
  // Fields of the situation replace those of `full` whole: the multicam case has only its own
  // tracks and none of the film clips.
  const state = project(situation.tracks ?? full.tracks, { ...full, ...situation })
  const history = createEditorHistory(state)
  // Compared by identity afterwards, so a new state object counts as a change.
  const before = history.getState()
  heard = 0
  const onCall = () => heard++
  setFrameExporter(() => {
    heard++
    // Never settles, so nothing that waits for the export can run later and add to the count of
    // another command.
    return new Promise(() => {})
  })
  setSourcePlayer(recorder(onCall))
  const playhead = recorder<NonNullable<CommandContext['playhead']>>(onCall, {
    getTime: () => state.playheadPosition,
  })
  // Both are given because a recorder would answer with a bare function, where commands need an
  // object with methods and a number.
  const ui = recorder<NonNullable<CommandContext['ui']>>(onCall, {
    zoom: recorder(onCall),
    projectDuration: 14,
  })
  const { getState, dispatch, apply } = history
  runCommand(id, { getState, dispatch, apply, playhead, ui }, { time: state.playheadPosition })
  return heard > 0 || history.getState() !== before
}

test('every key of the list is its own command’s, and the command does something', () => {
  const shipped = Object.fromEntries(keyedCommands().map(({ id }) => [id, defaultShortcut(id)]))
  const bindings = buildShortcutBindings(shipped, keyedCommands())
  const faults = keyedCommands().flatMap(({ id }) => {
    const shortcut = parseShortcut(shipped[id])
    if (!shortcut) return [`${id} has no key`]
    const held = (modifier: string) => shortcut.modifiers.includes(modifier as never)
    const event = {
      key: shortcut.key,
      code: '',
      metaKey: false,
      ctrlKey: held('ctrl'),
      shiftKey: held('shift'),
      altKey: held('alt'),
    }
    // Matched in the command's own area, so a key of the source is tried as if the source had the
    // focus.
    const found = matchShortcutCommand(event, bindings, commandScope(id))
    if (found !== id) return [`the key of ${id} runs ${found}`]
    // One situation is enough, and the search ends at the first that shows an effect.
    return SITUATIONS.some((situation) => doesSomething(id, situation)) ? [] : [`${id} does nothing`]
  })
  expect(faults).toEqual([])
})

test('tooltips and menus take their keys from commands that exist', () => {
  const known = new Set(keyedCommands().map(({ id }) => id))
  // The path is relative, so the test has to run from the folder that contains `ui`.
  const texts = readdirSync('ui', { recursive: true, encoding: 'utf8' })
    .filter((file) => /(?<!\.test)\.tsx?$/.test(file))
    .map((file) => readFileSync(join('ui', file), 'utf8'))
  // The first group takes the last argument of withKey, past one level of nested brackets:
  // withKey(f('x'), 'edit.undo') gives edit.undo. The second takes the argument of keyOf.
  const named = texts.flatMap((text) => [
    ...text.matchAll(/\bwithKey\((?:[^()]|\([^()]*\))*?'([a-z]+\.\w+)'\s*,?\s*\)|\bkeyOf\('([^']+)'\)/g),
  ])
  const ids = named.map(([, first, second]) => first ?? second!)
  // Makes sure that the pattern still finds something; with no ids at all the next expectation
  // would pass without checking anything.
  expect(ids.length).toBeGreaterThan(20)
  expect(ids.filter((id) => !known.has(id))).toEqual([])
})
