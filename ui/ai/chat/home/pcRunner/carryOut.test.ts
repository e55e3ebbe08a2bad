/*
 * Runs carryOut against a fake desk and a fake chat and checks which events the desk is told. Two
 * tests stop a request, once while its videos load and once just before its run begins; the last
 * decides whether a film must be rendered. The fake desk plays both directions: posted events are
 * collected, and a request for commands is held back until the test calls stop.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { projectChatId, upsertChatListEntry } from '@/making/chat/storage'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { runRegistry } from '@/making/runs'
import { projectInMemory } from '@/making/world/projects/testing'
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
  // Events and commands share this function, told apart by their body. The first poll has after =
  // 0 and waits for stop; the answer moves it to 1, and that next poll never settles, so the
  // cancel is delivered once and the listening loop doesn't spin.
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

/**
 * The defaults describe a chat with nothing to do. newChat and setAiVideos are needed because
 * carryOut calls them before it sends anything.
 */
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
  // Settles the pending download with a failure. As the signal is aborted by then, carryOut
  // reports 'cancelled' where it would otherwise report 'error'.
  const cancel = vi.fn(async () => arrive({ success: false, error: 'Aborted' }))
  vi.stubGlobal('desktopApi', { remote: { jobDesk }, link: { download, cancel } })
  onTestFinished(() => void vi.unstubAllGlobals())
  const sendPrompt = vi.fn()
  const work = carryOut(job, () => chatThat({ sendPrompt }))
  // Stopping must wait until the download is under way, or the test would miss the case that it is
  // about.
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
    // Follow notices the stop at about 500 ms, and endWork takes its first look then, when there
    // is no run to cancel. The run begins at 700 ms, is seen at about 1000 ms, and is cancelled in
    // the second look.
    await new Promise((resolve) => setTimeout(resolve, 700))
    const runner = ({ ctl }: { ctl: { signal: AbortSignal } }) =>
      new Promise<{ outcome: 'cancelled' }>((resolve) =>
        ctl.signal.addEventListener('abort', () => resolve({ outcome: 'cancelled' })),
      )
    ended = runRegistry.startRun({ kind: 'standard', chatId: 'chat', prompt: '', runner })!.finished
    // From here on, the registered run is the one thing that still counts as work.
    chat.busy = null
  }
  const chat = chatThat({ sendPrompt, busy: 'request' } as never) as {
    busy: unknown
  }
  await carryOut({ ...job, targets: [] }, () => chat as AIChat)
  expect(told).toEqual(['cancelled'])
  expect(await ended).toMatchObject({ outcome: 'cancelled' })
})

// The film is created at 10. Saved at 5, the project is older than its film, so nothing is
// rendered; saved at 15, it has changed since, so one render is due.
test.each([
  ['is not rendered once more when nothing was changed', 5, 0],
  ['is rendered anew after a change', 15, 1],
])('a film %s', async (_, savedAt, renders) => {
  stubPageStorage()
  vi.useFakeTimers()
  const { told, jobDesk } = desk()
  // The project needs a clip, as an empty one is never rendered.
  const disk = projectInMemory('/Film', project([track('v', [clip('a', 0, 4)])]))
  disk.file().saved_at = new Date(savedAt).toISOString()
  vi.stubGlobal('desktopApi', { ...disk.api, remote: { jobDesk } })
  onTestFinished(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })
  // A project's chat id is required: carryOut ends with an error if the chat has no project.
  const chatId = projectChatId('12345678-2222-3333-4444-555555555555')!
  upsertChatListEntry(chatId, { projectPath: '/Film' })
  const film = { id: 'film', role: 'pro_video', outputPath: '/Film/film.mp4', createdAt: 10 }
  const renderPreview = vi.fn()
  // The film is there before the request, and sendPrompt adds nothing, so a render can come from
  // the comparison of times alone.
  const chat = chatThat({ chatId, messages: [film], sendPrompt() {}, renderPreview } as never)
  const work = carryOut({ ...job, prompt: 'passt', targets: [] }, () => chat)
  // Each round of following settles after about 4.5 seconds, so even two rounds fit into these 20.
  await vi.advanceTimersByTimeAsync(20_000)
  await work
  expect(renderPreview).toHaveBeenCalledTimes(renders)
  expect(told.at(-1)).toBe('done')
})
