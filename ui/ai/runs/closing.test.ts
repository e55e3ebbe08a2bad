/*
 * Starts a run and three pieces of work that all hang on one promise, reads the closing note while
 * they are pending, then lets them finish and expects it to be empty.
 */
import { expect, it, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { runRegistry } from '@/making/runs'
import { whileAtWork } from '@/ui/projects'
import { askBeforeClosing } from './closing'

it('tells whoever closes the window on a run what else would be lost', async () => {
  stubPageStorage()
  vi.stubGlobal('window', new EventTarget())
  const stopAsking = askBeforeClosing()
  // The promise's executor runs at once, so the real resolver is in place before anything waits.
  let finish = () => {}
  const untilDone = new Promise<void>((resolve) => (finish = resolve))
  const runner = () => untilDone.then(() => ({ outcome: 'done' as const }))
  const run = runRegistry.startRun({ kind: 'standard', chatId: 'chat', prompt: '', runner })!
  const works = ['Ein Upload.', 'Ein Import.', 'Ein Import.'].map((lost) =>
    whileAtWork(null, () => untilDone, lost),
  )
  // Two imports are pending, yet their sentence appears once.
  expect(globalThis.leavingNote!()).toMatch(/^Ein Upload\. Ein Import\. Die KI .*„weiter“/)
  finish()
  await Promise.all([run.finished, ...works])
  expect(globalThis.leavingNote!()).toBe('')
  stopAsking()
})
