import { expect, test } from 'vitest'
import { stubPageStorage } from '../storage/testing'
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
