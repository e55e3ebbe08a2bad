/*
 * Tests the keys of the graphic editor: matching and naming shortcuts, stepping the playhead,
 * choosing what a key does to the selection, dropping doubled presses and saving out of a field.
 * Most key events are plain objects made by press. The last noted action and the selected layers
 * live in shared modules, so they outlast a single test.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { Desk } from '@/common/graphics/testing'
import { registerBuiltInCommands } from '@/ui/editor/commands'
import { PlayheadClock } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { graphicViewStore } from '../view'
import { handleAction, noteAction, saveTyped } from './actions'
import { pressPlaybackKey } from './playbackKeys'
import { deleteSelection, scopeKeyCommand } from './selection'
import { formatGraphicShortcut, matchesGraphicShortcut } from './shortcut'

/**
 * Each letter in held is one modifier: c for Ctrl, m for Meta, a for Alt, s for Shift, so "cs"
 * holds Ctrl and Shift.
 */
const press = (key: string, held = '', code = '') => ({
  key,
  code,
  ctrlKey: held.includes('c'),
  metaKey: held.includes('m'),
  altKey: held.includes('a'),
  shiftKey: held.includes('s'),
})

// The third value switches to Apple keys, where Mod means Meta and not Ctrl. Alt+L has to match by
// code, since Alt can turn the key into another character, here @. A held modifier that the spec
// lacks, or an unknown one in the spec, prevents a match.
test.each([
  ['Mod+Z', press('z', 'c'), false, true],
  ['Mod+Z', press('z', 'm'), false, false],
  ['Mod+Z', press('z', 'm'), true, true],
  ['Mod+Z', press('Z', 'cs'), false, false],
  ['Alt+L', press('@', 'a', 'KeyL'), false, true],
  ['Shift+Del', press('Delete', 's'), false, true],
  ['Hyper+K', press('k'), false, false],
])('%s is pressed: %#', (spec, event, apple, isMatch) => {
  expect(matchesGraphicShortcut(event, spec, apple)).toBe(isMatch)
})

test('an arrow key stops a graphic that plays, one picture before', () => {
  registerBuiltInCommands()
  // Second 2 at 25 pictures per second is picture 50, so one step back gives 49. requestFrame
  // never calls back, so no frame moves the time in between.
  const playhead = new PlayheadClock({ duration: 8, fps: 25, requestFrame: () => 1, cancelFrame() {} })
  playhead.seek(2)
  playhead.play()
  expect(pressPlaybackKey(press('ArrowLeft'), playhead)).toBe(true)
  expect([playhead.playing, Math.round(playhead.getTime() * 25)]).toEqual([false, 49])
})

// The Apple form uses signs without plus and puts Shift before Command, though the spec has Mod
// first. A spec with an unknown modifier comes back unchanged.
test.each([
  ['Mod+Shift+F9', 'Strg+Umschalt+F9', '⇧⌘F9'],
  ['Alt+Delete', 'Alt+Entf', '⌥Entf'],
  ['Hyper+K', 'Hyper+K', 'Hyper+K'],
])('%s reads %s', (spec, usual, apple) => {
  expect([formatGraphicShortcut(spec, false), formatGraphicShortcut(spec, true)]).toEqual([usual, apple])
})

// With a keyframe and a layer both selected, Delete goes to the keyframe. F9 needs a keyframe:
// Shift picks the side in, Ctrl with Shift the side out, and Ctrl alone gives no command.
test.each([
  ['Delete', '', ['key'], ['layer'], { id: 'keys.delete' }],
  ['Backspace', '', [], ['layer'], { id: 'layer.delete' }],
  ['Delete', 's', ['key'], ['layer'], null],
  ['F9', '', ['key'], [], { id: 'keys.easyEase', side: 'both' }],
  ['F9', 's', ['key'], [], { id: 'keys.easyEase', side: 'in' }],
  ['F9', 'cs', ['key'], [], { id: 'keys.easyEase', side: 'out' }],
  ['F9', 'c', ['key'], [], null],
  ['F9', '', [], ['layer'], null],
])('%s with "%s" held acts on keyframes before layers', (key, held, keyIds, layerIds, command) => {
  expect(scopeKeyCommand(press(key, held), { keyIds, layerIds })).toEqual(command)
})

describe('one press that comes as a key and from the menu', () => {
  // The fake timers also replace Date.now, which handleAction compares, so time passes without
  // waiting.
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  // The menu call after 300 ms falls within the 400 ms and is dropped without renewing the note.
  // After 500 ms in all it is late enough to act.
  test('acts once; a later one acts again', () => {
    const done: string[] = []
    const act = () => void done.push('done')
    handleAction('undo', 'key', act)
    vi.advanceTimersByTime(300)
    handleAction('undo', 'menu', act)
    expect(done).toHaveLength(1)
    vi.advanceTimersByTime(200)
    handleAction('undo', 'menu', act)
    expect(done).toHaveLength(2)
    // Noting an action is enough to hold back the same one from the other source, even if
    // handleAction did not run it.
    noteAction('delete', 'key')
    handleAction('delete', 'menu', act)
    expect(done).toHaveLength(2)
  })
})

test('what somebody is writing is taken over before it is saved; other keys and dialogs stay as they are', () => {
  class Field extends EventTarget {
    tagName = 'TEXTAREA'
  }
  // These stubs supply the browser globals that the code asks for. A plain Event will do for
  // FocusEvent, as only its type and bubbling are set.
  vi.stubGlobal('HTMLElement', Field)
  vi.stubGlobal('FocusEvent', Event)
  const querySelector = vi.fn(() => null as object | null)
  vi.stubGlobal('document', { body: null, querySelector })
  const done: string[] = []
  const field = new Field()
  field.addEventListener('focusout', () => done.push('taken over'))
  const pressIn = (target: EventTarget, key: string) => {
    const event = Object.assign(new Event('keydown', { cancelable: true }), press(key, 'c', `Key${key}`))
    // An event gets its target only by being dispatched, and the property can't be assigned, so it
    // is defined on the instance.
    Object.defineProperty(event, 'target', { value: target })
    saveTyped(event as unknown as KeyboardEvent, () => done.push('saved'))
  }
  pressIn(field, 'b')
  pressIn(new EventTarget(), 's')
  // Only the next lookup finds an element, as if a dialog were open, so this press saves nothing
  // and the one after it goes through.
  querySelector.mockReturnValueOnce({})
  pressIn(field, 's')
  expect(done).toEqual([])
  pressIn(field, 's')
  expect(done).toEqual(['taken over', 'saved'])
  vi.unstubAllGlobals()
})

test('layers that can not be deleted stay, and people are told why', () => {
  const told = vi.spyOn(globalToast, 'info')
  const desk = new Desk()
    .run('layer.new.null', { layerId: 'free' })
    .run('layer.new.null', { layerId: 'locked' })
    .run('layer.switch', { layerId: 'locked', switch: 'locked', value: true })
  graphicViewStore.set({ selectedLayerIds: ['free', 'locked'] })
  const { compId } = desk
  // Binding keeps desk as this when the two methods are called as plain functions.
  deleteSelection({ compId, getDoc: () => desk.doc, can: desk.can.bind(desk), run: desk.run.bind(desk) })
  expect(desk.layers).toHaveLength(2)
  expect(told).toHaveBeenCalledWith('Ebene ist gesperrt')
})
