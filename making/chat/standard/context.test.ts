/*
 * Checks the note on a chat's past with one chat in which a film was made between two requests.
 */
import { expect, test } from 'vitest'
import type { ChatMessage } from '../messages'
import type { ChatRunRecord } from '../records'
import { contextNoteFor } from './context'

test('the assistant knows what it has proposed before a film was made', () => {
  const messages = [
    { id: '1', role: 'user', text: 'Hast du Ideen?' },
    { id: '2', runId: 'r', role: 'model', text: '1. Ein Leuchtturm. 2. Eine Katze im Nachtzug.' },
    { id: '3', role: 'user', text: 'Mach die erste' },
    { id: '4', role: 'auto_step', phase: 'commit', status: 'done' },
    { id: '5', role: 'user', text: 'und jetzt die zweite' },
    { id: '6', role: 'model', text: 'Ich setze das hier im Chat um.' },
  ] as ChatMessage[]
  // A mode other than `standard` makes the note join the run's record with the talk before it.
  const made = { mode: 'auto', status: 'done', prompt: 'Ein Leuchtturm', summary: { appliedCount: 7 } }
  const note = contextNoteFor(messages, made as unknown as ChatRunRecord)
  expect(note).toMatch(/Ein Leuchtturm“ and applied 7[\s\S]*Eine Katze im Nachtzug/)
  // The model's last message has no `runId` and is dropped, which leaves the second request at the
  // end, where it is cut off as the one being answered.
  expect(note).not.toMatch(/jetzt die zweite|im Chat um/)
})
