/*
 * Checks how panel layouts survive a restart and how stored values become sizes on the screen. A
 * map stands in for `localStorage`, and constructing a second `LayoutStore` plays the next start,
 * because the store reads its keys on construction.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { frameSizes } from './frameSizes'
import { LayoutStore } from './layoutStore'

const storage = new Map<string, string>()
vi.stubGlobal('localStorage', {
  getItem: (key: string) => storage.get(key) ?? null,
  setItem: (key: string, value: string) => void storage.set(key, value),
  removeItem: (key: string) => void storage.delete(key),
})
// Stores share the map, so presets of one test would otherwise turn up in the next.
beforeEach(() => storage.clear())

test('keeps a changed width for the next start', () => {
  new LayoutStore().updateLayout({ rightSidebarWidth: 444 })
  expect(new LayoutStore().currentLayout).toMatchObject({ rightSidebarWidth: 444, leftSidebarWidth: 420 })
})

test('an older version starts with the standard layout and keeps the own presets', () => {
  const before = new LayoutStore()
  before.updateLayout({ upperTierHeight: 500 })
  const id = before.savePreset('Schnitt')
  // 8 is below the store's version 10, which makes the next constructor migrate.
  storage.set('video-editor-layout-version', '8')
  const after = new LayoutStore()
  expect(after.activePresetId).toBe('editing')
  // The standard preset sets no upper height, so undefined shows that the stored 500 was dropped.
  expect(after.currentLayout.upperTierHeight).toBeUndefined()
  expect(after.loadPreset(id)).toBe(true)
  expect(after.currentLayout.upperTierHeight).toBe(500)
})

test('deleting the active preset returns to the standard one, which stays as it is', () => {
  // The refused calls on the built-in preset warn on the console.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const layouts = new LayoutStore()
  const id = layouts.savePreset('B')
  layouts.updatePreset(id, { name: 'b', layout: { scopesVisible: true } })
  expect(layouts.getPresetList().map(({ name }) => name)).toEqual(['Standard', 'b'])
  layouts.deletePreset(id)
  expect(layouts.activePresetId).toBe('editing')
  expect(layouts.deletePreset('editing')).toBe(false)
  expect(layouts.updatePreset('editing', { name: 'x' })).toBe(false)
})

test('the picture takes most of the window until somebody sets its height', () => {
  // At 1080 the height is 620: 1080 − 460 for the tracks beats both 52 % (562) and the minimum of
  // 360.
  expect(frameSizes({}, 280, 1080).upperTierHeight).toBeGreaterThan(540)
  expect(frameSizes({ upperTierHeight: 400 }, 280, 1080).upperTierHeight).toBe(400)
})

test('a small screen with enlarged text leaves room for two tracks', () => {
  // 614 − 360 gives 254 for the picture, which leaves 360 below it.
  expect(614 - frameSizes({}, 280, 614).upperTierHeight).toBeGreaterThanOrEqual(354)
})

test.each([
  [{ upperTierHeight: 120 }, 280, { upperTierHeight: 200 }],
  [{ rightSidebarWidth: 300 }, 420, { rightWidth: 420, showRight: true }],
  [{ leftSidebarWidth: 0 }, 280, { showLeft: false }],
  [{ rightSidebarVisible: false }, 280, { showRight: false }],
])('a stored layout %j is shown as %j', (layout, minWidth, sizes) => {
  expect(frameSizes(layout, minWidth)).toMatchObject(sizes)
})
