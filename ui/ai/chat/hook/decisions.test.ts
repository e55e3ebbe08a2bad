import { expect, test, vi } from 'vitest'
import { defer } from '@/common/async'
import { projectChatId } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { runRegistry, type StartedRun } from '@/making/runs'
import type { CommandEnvironment } from '../commands'
import { createChat } from './chat'
import { decideBlocked } from './decisions'
import { commandEnvironment } from './environment'
import { beginSending, takeBack } from './room'
import { createSender } from './send'

vi.mock('@/making/generation', async (original) => ({
  ...(await original<object>()),
  refreshLocalAvailability: async () => {},
}))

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
  chat.patch({ error: 'Hier läuft gerade etwas anderes.' })
  await decideBlocked(chat, { sendPrompt, environment }, 'm', 'switch')
  expect(chat.state.get().error).toBeNull()
  const order = { ...brief, engineId: 'gen4.5' }
  expect(sendPrompt).toHaveBeenCalledWith(card.prompt, false, expect.objectContaining({ order }))
  stop()
})

test('a begun film whose server is there while something else works in its chat can still go on', async () => {
  stubPageStorage()
  const chat = createChat(() => ({ pinnedChatId: 'busy' }))
  chat.say('busy', { id: 'm', role: 'auto_blocked', autoRunId: 'r1', decision: null } as never)
  const other = defer<object>()
  const runner = () => other.promise
  let run: StartedRun | null = null
  const start = async () => {
    run = runRegistry.startRun({ kind: 'standard', chatId: 'busy', prompt: '', runner })
    return { running: run !== null }
  }
  vi.stubGlobal('desktopApi', { comfy: { start } })
  const loadManifest = async () => ({ runId: 'r1', phase: 'video', storyboard: {}, brief: {} })
  const runAuto = vi.fn(async () => {})
  const environment = () => ({ projectPath: '/film', loadManifest, runAuto }) as unknown as CommandEnvironment
  const press = () => decideBlocked(chat, { sendPrompt: async () => {}, environment }, 'm', 'start')
  await press()
  expect(chat.state.get().error).toContain('Danach kann der Film weitergehen')
  expect(runAuto).not.toHaveBeenCalled()
  other.resolve({})
  await run!.finished
  vi.stubGlobal('desktopApi', { comfy: { start: async () => ({ running: true }) } })
  await press()
  expect(runAuto).toHaveBeenCalledOnce()
  vi.unstubAllGlobals()
})

test.each([true, false])(
  '“Stopp”, written while the server of a film is started, ends that, and no film begins, whether it runs then: %s',
  async (running) => {
    stubPageStorage()
    const chat = createChat(() => ({ pinnedChatId: 'stopped' }))
    chat.say('stopped', { id: 'm', role: 'auto_blocked', prompt: 'Ein Film', decision: null } as never)
    const server = defer<object>()
    vi.stubGlobal('desktopApi', { comfy: { start: () => server.promise } })
    const sendPrompt = vi.fn(async () => {})
    const environment = () => ({ projectPath: '/film' }) as unknown as CommandEnvironment
    const starting = decideBlocked(chat, { sendPrompt, environment }, 'm', 'start')
    // Whoever takes back a request doesn't mean the server.
    const request = beginSending('stopped', 'Und Musik')
    expect(takeBack('stopped')).toBe(true)
    request.end()
    expect(chat.state.get().messages).toMatchObject([{ decision: null }])
    await createSender(chat, () => ({ pinnedChatId: 'stopped' })).sendPrompt('Stopp')
    expect(takeBack('stopped')).toBe(false)
    server.resolve({ running })
    await starting
    expect(chat.state.get().messages).toMatchObject([{ decision: 'dismissed' }])
    expect(sendPrompt).not.toHaveBeenCalled()
    vi.unstubAllGlobals()
  },
)

test('a film whose server had to be started goes on in its own chat, whichever is shown by then', async () => {
  stubPageStorage()
  const [own, other] = ['1', '2'].map((n) => projectChatId(`${n.repeat(8)}-5555-3333-4444-555555555555`)!)
  const onProjectHandoff = vi.fn(async () => ({ ok: true, chatId: own }))
  const inputs = () => ({ onProjectHandoff })
  const chat = createChat(inputs)
  chat.openChat(own!)
  chat.say(own!, { id: 'm', role: 'auto_blocked', prompt: 'Ein Film über Wale', decision: null } as never)
  const start = async () => ({ running: chat.openChat(other!) })
  vi.stubGlobal('desktopApi', { comfy: { start } })
  const { sendPrompt } = createSender(chat, inputs)
  const environment = () => commandEnvironment(chat, inputs())
  await decideBlocked(chat, { sendPrompt, environment }, 'm', 'start')
  const place = expect.objectContaining({ fromChatId: own, fromDraft: false })
  expect(onProjectHandoff).toHaveBeenCalledWith('Ein Film über Wale', 'auto', place)
  vi.unstubAllGlobals()
})
