/*
 * Checks that presets survive saving and loading, that unreadable storage yields none, and which
 * layers take a preset. Desk builds the layers by running commands, and localStorage is a stub
 * that is removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { layerToPreset } from '@/common/graphics'
import { Desk } from '@/common/graphics/testing'
import { loadUserPresets, saveUserPresets, takesPreset } from '.'

afterEach(() => vi.unstubAllGlobals())

/**
 * A storage with a single slot, whatever the key; null means that nothing has been stored yet.
 */
const storageWith = (text: string | null) => {
  let stored = text
  vi.stubGlobal('localStorage', {
    getItem: () => stored,
    setItem: (_: string, next: string) => (stored = next),
  })
}

test('a layer becomes a preset that stays and works on another layer', () => {
  storageWith(null)
  const work = new Desk()
    .run('layer.new.text', { layerId: 'A', text: { content: 'A' } })
    .run('layer.new.text', { layerId: 'B', text: { content: 'B' } })
    .run('effect.add', { layerIds: ['A'], effectId: 'blur', params: { radius: 30 } })
  expect(saveUserPresets([layerToPreset(work.layer('A'), { name: 'Weich' })])).toBe(true)
  const [preset] = loadUserPresets()
  work.run('preset.apply', { layerIds: ['B'], preset, at: 0 })
  // B got no blur of its own, so a value of 30 in it must have come through the stored preset.
  expect(JSON.stringify(work.layer('B').root)).toContain('"value":30')
})

test('a preset is for layers that show something of it', () => {
  const work = new Desk()
    .run('layer.new.text', { layerId: 'text' })
    .run('layer.new.solid', { layerId: 'solid' })
    .run('layer.new.null', { layerId: 'null' })
    .run('text.animator.add', { layerIds: ['text'], properties: ['opacity'] })
  // Makes the preset anew at each call. At first it holds just a text animator, which suits text
  // alone; with the blur it has an effect too, which the solid can show but the null layer can't.
  const takers = () =>
    ['text', 'solid', 'null'].filter((id) => takesPreset(work.layer(id), layerToPreset(work.layer('text'))))
  expect(takers()).toEqual(['text'])
  work.run('effect.add', { layerIds: ['text'], effectId: 'blur' })
  expect(takers()).toEqual(['text', 'solid'])
})

// The last text is a proper list, but its entry has nothing besides an id and is dropped as
// unreadable.
test.each([null, 'no json', '{}', '[{"id":"x"}]'])('stored %s means no presets', (text) => {
  storageWith(text)
  expect(loadUserPresets()).toEqual([])
})

test('a full storage is said', () => {
  vi.stubGlobal('localStorage', {
    // Throws as a browser does when its quota is used up; the caller must get false and no
    // exception.
    setItem: () => {
      throw new Error('full')
    },
  })
  expect(saveUserPresets([])).toBe(false)
})
