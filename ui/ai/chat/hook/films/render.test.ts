import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { timelineStateOf } from '@/common/project'
import type { ChatMessage } from '@/making/chat/messages'
import { provideWorld, type World } from '@/making/world'
import type { Chat } from '../chat'
import type { Room } from '../room'
import { createFilms, stopFilms } from '.'

// Otherwise it is loaded with the first film, which takes long on a busy machine.
await import('@/making/pro')

test('with a part marked, people are told that their film is one, and a device gets the whole', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const film = { ...project([track('t1', [clip('V', 0, 4)])]), timelineInPoint: 1, timelineOutPoint: 2 }
  const lengths: number[] = []
  let meanwhile = (_: AbortSignal) => {}
  const make = async (
    { payload }: { payload: { durationSec: number } },
    { signal }: { signal: AbortSignal },
  ) => {
    lengths.push(payload.durationSec)
    meanwhile(signal)
    const lists = { audioSkipped: [], undrawnEffects: [], warnings: [] }
    return { ...lists, bytes: 9, ms: 1, audioMissing: false, frozen: false, staleFrames: 0 }
  }
  provideWorld({ films: { make: make as unknown as World['films']['make'] } })
  vi.stubGlobal('desktopApi', {
    timelineAPI: { load: async () => ({ success: true, timeline: timelineStateOf(film) }) },
    assetAPI: { list: async () => ({ success: false }) },
    fs: { readFile: async () => ({ success: false }) },
    exportAPI: { renderPath: async () => ({ success: true, path: '/p/Renders/film.mp4' }) },
  })
  const asked: unknown[] = []
  let messages: readonly ChatMessage[] = []
  const chat = {
    state: { get: () => ({ chatId: 'c', messages, chatList: [{ id: 'c', projectPath: '/p' }] }) },
    patch: ({ renderingMsgId }: Partial<Room>) => void asked.push(renderingMsgId),
    say: (_: string, ...added: ChatMessage[]) => void (messages = [...messages, ...added]),
    changeMessage: (_: string, id: string, change: (message: ChatMessage) => ChatMessage) =>
      void (messages = messages.map((message) => (message.id === id ? change(message) : message))),
    deleteMessage() {},
  } as unknown as Chat
  const films = createFilms(chat, () => ({}))
  const first = films.renderPreview('plan')
  // It waits for the other one, and says so at once.
  const second = films.renderPreview('', true)
  expect(asked).toEqual(['plan', ''])
  await Promise.all([first, second])
  expect(lengths).toEqual([1, 4])
  expect(messages).toMatchObject([
    { engineNotice: expect.stringMatching(/^Das ist nur der Teil von 0:01 bis 0:02/) },
    { engineNotice: null },
  ])
  // Without its card nobody could stop a film, and the next one waits for it. "Stopp" means it, too.
  for (const end of [() => films.deleteMessage(messages.at(-1)!.id), () => stopFilms('c')]) {
    let isStopped = false
    meanwhile = (signal) => {
      end()
      isStopped = signal.aborted
    }
    await films.renderPreview('plan')
    expect(isStopped).toBe(true)
  }
  expect(stopFilms('c')).toBe(false)
})
