import { expect, onTestFinished, test, vi } from 'vitest'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { runRegistry } from '@/making/runs'
import type { AIChat } from '../../hook'
import { carryOut } from './carryOut'
import type { DeskJob } from './desk'

/** A desk whose device stops the request as soon as it is told to. */
function desk() {
  const told: string[] = []
  let stop = () => {}
  const stopped = new Promise<void>((resolve) => {
    stop = resolve
  })
  const jobDesk = async (_: string, { after, events }: { after?: number; events?: { type: string }[] }) => {
    if (events) return void told.push(...events.map(({ type }) => type))
    await (after ? new Promise(() => {}) : stopped)
    return { commands: [{ type: 'cancel' }], next: 1 }
  }
  return { told, stop, jobDesk }
}

const job = {
  id: 'job',
  prompt: 'Schneide das',
  mode: 'standard',
  auto: true,
  chatKey: 'key',
  reference: null,
  targets: [{ url: 'https://film.example/a', name: null }],
  settings: { chat: { chatType: null, aiVideos: false }, stored: {} },
} as DeskJob

const chatThat = (more: Partial<AIChat>) =>
  ({
    messages: [],
    busy: null,
    renderingMsgId: null,
    newChat() {},
    setAiVideos() {},
    stopStreaming() {},
    ...more,
  }) as unknown as AIChat

test('a request that is stopped while its videos are loaded is never begun', async () => {
  stubPageStorage()
  const { told, stop, jobDesk } = desk()
  let arrive = (_: object) => {}
  const download = vi.fn(() => new Promise((resolve) => (arrive = resolve)))
  const cancel = vi.fn(async () => arrive({ success: false, error: 'Aborted' }))
  vi.stubGlobal('desktopApi', { remote: { jobDesk }, link: { download, cancel } })
  onTestFinished(() => void vi.unstubAllGlobals())
  const sendPrompt = vi.fn()
  const work = carryOut(job, () => chatThat({ sendPrompt }))
  await vi.waitFor(() => expect(download).toHaveBeenCalled())
  stop()
  await work
  expect([told, sendPrompt.mock.calls]).toEqual([['cancelled'], []])
})

test('a run that begins while its request is being stopped ends too', async () => {
  stubPageStorage()
  const { told, stop, jobDesk } = desk()
  vi.stubGlobal('desktopApi', { remote: { jobDesk } })
  onTestFinished(() => void vi.unstubAllGlobals())
  let ended: Promise<unknown> | undefined
  const sendPrompt = async () => {
    stop()
    await new Promise((resolve) => setTimeout(resolve, 700))
    const runner = ({ ctl }: { ctl: { signal: AbortSignal } }) =>
      new Promise<{ outcome: 'cancelled' }>((resolve) =>
        ctl.signal.addEventListener('abort', () => resolve({ outcome: 'cancelled' })),
      )
    ended = runRegistry.startRun({ kind: 'standard', chatId: 'chat', prompt: '', runner })!.finished
    chat.busy = null
  }
  const chat = chatThat({ sendPrompt, busy: 'request' } as never) as {
    busy: unknown
  }
  await carryOut({ ...job, targets: [] }, () => chat as AIChat)
  expect(told).toEqual(['cancelled'])
  expect(await ended).toMatchObject({ outcome: 'cancelled' })
})
