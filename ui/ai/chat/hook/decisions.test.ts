import { expect, test, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { CommandEnvironment } from '../commands'
import { createChat } from './chat'
import { decideBlocked } from './decisions'

test('a film whose engine can’t work is made by another one as it was ordered', async () => {
  stubPageStorage()
  const chat = createChat(() => ({ pinnedChatId: 'c' }))
  const stop = chat.mount()
  const { chatId } = chat.state.get()
  const card = { autoRunId: 'r1', prompt: 'Ein deutscher Film\nÄnderung: Auf Englisch bitte' }
  const alternative = { id: 'gen4.5', name: 'Gen', costPerSecondUsd: 0.1 }
  chat.say(chatId, { id: 'm', role: 'auto_blocked', ...card, alternative, decision: null } as never)
  const brief = { prompt: card.prompt, language: 'en', targetSeconds: 20, engineId: null }
  const loadManifest = async () => ({ runId: 'r1', phase: 'script', storyboard: null, brief })
  const environment = () => ({ projectPath: '/film', loadManifest }) as unknown as CommandEnvironment
  const sendPrompt = vi.fn(async () => {})
  await decideBlocked(chat, { sendPrompt, environment }, 'm', 'switch')
  const order = { ...brief, engineId: 'gen4.5' }
  expect(sendPrompt).toHaveBeenCalledWith(card.prompt, false, expect.objectContaining({ order }))
  stop()
})
