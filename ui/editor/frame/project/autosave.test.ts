/*
 * Checks with fake timers that switching autosave off cancels a planned save, and that switching
 * it on again plans one without a further edit.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

// Stands before the dynamic imports, since static ones would be hoisted and run before the stub
// exists.
vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
const { editorSettings } = await import('@/ui/settings')
const { startAutosave } = await import('./autosave')

test('work that was done while nothing was saved by itself is saved once that is wished again', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let edit = () => {}
  const save = vi.fn(async () => true)
  const subscribe = (listener: () => void) => {
    edit = listener
    return () => {}
  }
  onTestFinished(startAutosave({ subscribe, isDirty: () => true, save }))
  edit()
  editorSettings.set('general.autoSave', false)
  edit()
  await vi.advanceTimersByTimeAsync(600_000)
  expect(save).not.toHaveBeenCalled()
  editorSettings.set('general.autoSave', true)
  // Ten seconds cover the two that autosave waits after a change. `save` answers true, so no retry
  // follows and the count stays at one.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(save).toHaveBeenCalledOnce()
})
