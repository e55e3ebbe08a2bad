import { expect, test } from 'vitest'
import type { ChatMessage } from '../messages'
import { readingIn } from '../reading'
import { stubPageStorage } from '../storage/testing'
import { inferChatRun } from './infer'
import { isUnmade, planRunContinue } from './plans'
import { finishChatRun, getChatRun, patchChatRun, startChatRun } from './records'

test('a chat remembers its film, also when something was asked while that waited for its user', () => {
  stubPageStorage()
  const film = startChatRun({ chatId: 'c', mode: 'auto', prompt: 'Ein Film über Wale' })
  patchChatRun('c', { autoRunId: 'r1' })
  startChatRun({ chatId: 'c', mode: 'standard', prompt: 'Was kostet das?' })
  finishChatRun('c', { conversation: [{ role: 'user', content: 'Was kostet das?' }] })
  finishChatRun('c', { summary: { title: 'Wale' } }, film)
  const known = { mode: 'auto', prompt: 'Ein Film über Wale', autoRunId: 'r1', pendingAuto: null }
  expect(getChatRun('c')).toMatchObject({ ...known, status: 'done', summary: { title: 'Wale' } })
})

test.each([
  ['was stopped', { status: 'stopped' }, true],
  ['was declined', { status: 'stopped', isDeclined: true }, true],
  ['lacks a clip', { status: 'error', summary: { appliedCount: 5 } }, false],
  ['is done', { status: 'done' }, false],
] as const)('whether edits wait for a film that %s', (name, end, expected) => {
  stubPageStorage()
  startChatRun({ chatId: name, mode: 'auto', prompt: 'Wale' })
  patchChatRun(name, { autoRunId: 'r1' })
  expect(isUnmade(finishChatRun(name, end))).toBe(expected)
})

test('“weiter” finds a cut that was stopped also after a question, and no cut that is done', () => {
  stubPageStorage()
  const ask = () => {
    startChatRun({ chatId: 'p', mode: 'standard', prompt: 'Was kostet das?' })
    finishChatRun('p')
  }
  startChatRun({ chatId: 'p', mode: 'pro', prompt: 'Schneide das', projectPath: '/p' })
  finishChatRun('p', { status: 'stopped' })
  ask()
  ask()
  const plan = { action: 'pro', prompt: 'Schneide das', projectPath: '/p' }
  expect([planRunContinue(getChatRun('p')), isUnmade(getChatRun('p'))]).toEqual([plan, true])
  startChatRun({ chatId: 'p', mode: 'pro', prompt: 'Schneide das' })
  finishChatRun('p')
  ask()
  expect([planRunContinue(getChatRun('p')).action, isUnmade(getChatRun('p'))]).toEqual(['notice', false])
})

test.each<[string, object[], string, string]>([
  ['a film that is there', [{ role: 'auto_step', phase: 'commit', status: 'done' }], 'Wale', 'notice'],
  ['a film that was stopped', [{ role: 'auto_step', phase: 'script', status: 'skipped' }], 'Wale', 'auto'],
  [
    'words that mean what was before them',
    [
      { role: 'auto_step', phase: 'script' },
      { role: 'user', text: 'fahr fort', reading: readingIn({ want: 'continue' }) },
    ],
    'Wale',
    'auto',
  ],
  [
    'an answered question',
    [
      { role: 'user', text: 'Was kostet das?' },
      { role: 'model', text: 'Nichts.' },
    ],
    'Was kostet das?',
    'notice',
  ],
])('in a chat whose record is lost, “weiter” knows %s', (_, since, prompt, action) => {
  const messages = [{ role: 'user', text: 'Wale' }, ...since] as unknown as ChatMessage[]
  const record = inferChatRun(messages)
  expect([record?.prompt, planRunContinue(record).action]).toEqual([prompt, action])
})
