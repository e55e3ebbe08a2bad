/*
 * Exercises the chat storage through its public entry, from what gets written to moving, pruning,
 * undo, a full storage and a restart. Each test gets its own stubbed page storage, and some read
 * its raw text to tell what is stored from what is only in memory. A restart is played by
 * resetting the modules while that storage stays.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { finishChatRun, getChatRun, startChatRun } from '@/making/chat/records'
import { provideWorld, world } from '@/making/world'
import * as chats from '.'
import { stubPageStorage } from './testing'

const toasts = { error: vi.fn() }
// Everything else of the world's messages stays; only error is replaced, so that the tests can
// count what the user is told.
provideWorld({ messages: { ...world.messages, error: toasts.error } })

const PROJECT = '11111111-2222-3333-4444-555555555555'
const CHAT = `project_chat_${PROJECT}`
const OTHER = 'project_chat_99999999-2222-3333-4444-555555555555'

/**
 * The text defaults to the id, which keeps lists in the tests short.
 */
const says = (id: string, text = id): ChatMessage => ({ id, role: 'user', text })
const idsOf = (chatId: string) => chats.loadChatMessages(chatId).map(({ id }) => id)

let storage: Storage
beforeEach(() => {
  // A new storage object also empties the messages cached in memory, as the cache is dropped once
  // localStorage is another object. Chats of one test therefore don't reach the next.
  storage = stubPageStorage()
  toasts.error.mockClear()
  // Some tests cause failures on purpose, and their output would only clutter the report.
  for (const method of ['warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

describe('what a chat keeps', () => {
  test('a plan keeps the number of its changes, a card no address of an object in memory', () => {
    const plan = { baseFingerprint: 'f', actions: Array.from({ length: 12 }, () => ({ type: 'X' })) }
    chats.upsertChatMessages(CHAT, [
      { id: 'a', role: 'review_plan', plan, decision: null, isProcessing: true },
      { id: 'b', role: 'pro_video', videoUrl: 'blob:x', outputPath: '/v.mp4' },
      {
        id: 'c',
        role: 'user',
        text: '',
        attachments: [{ slot: 'target', fileName: 'f', thumbnailUrl: 'blob:y' }],
      },
      { id: 'd', role: 'system', isNotice: true, content: 'kurz', ephemeral: true },
    ] as unknown as ChatMessage[])
    // The twelve actions have become the number 12, isProcessing and both blob addresses are gone,
    // and the ephemeral message d is missing altogether.
    expect(JSON.parse(storage.getItem(`videoeditor_chat_${CHAT}`)!)).toEqual([
      { id: 'a', role: 'review_plan', plan: { baseFingerprint: 'f', actionCount: 12 }, decision: null },
      { id: 'b', role: 'pro_video', outputPath: '/v.mp4' },
      { id: 'c', role: 'user', text: '', attachments: [{ slot: 'target', fileName: 'f' }] },
    ])
  })

  test('a message with a known id takes the old one’s place, and listeners hear which', () => {
    const heard = vi.fn()
    const stop = chats.subscribeChatStorage(heard)
    chats.saveChatMessages(CHAT, [says('a'), says('b')], 'me')
    // The last message has no id, so merging skips it. The event still carries the upserts as they
    // were passed, which is why three are expected below while the chat gains only c.
    chats.upsertChatMessages(
      CHAT,
      [says('a', 'neu'), says('c'), { role: 'user', text: '' } as ChatMessage],
      'me',
    )
    stop()
    expect(idsOf(CHAT)).toEqual(['a', 'b', 'c'])
    // Call 0 was the save, call 1 is the upsert.
    expect(heard.mock.calls[1]![0]).toMatchObject({
      chatId: CHAT,
      token: 'me',
      upserts: [{ id: 'a', text: 'neu' }, { id: 'c' }, {}],
    })
  })
})

describe('chats and projects', () => {
  test('only chats of projects get into the list, with the project’s name as title', () => {
    // This id belongs to no project, so it must leave no entry.
    chats.upsertChatListEntry('aichat_1_abc', { preview: 'x' })
    chats.upsertChatListEntry(CHAT, { title: 'falsch', preview: 'Schneide' })
    expect(chats.loadChatList()).toMatchObject([{ id: CHAT, title: 'Projekt-Chat', preview: 'Schneide' }])
    // Only the title and path are new here; the preview from before has to survive.
    chats.upsertProjectChatEntry({ projectId: PROJECT, projectName: 'Wale', projectPath: '/p' })
    expect(chats.loadChatList()).toMatchObject([{ title: 'Wale', preview: 'Schneide', projectPath: '/p' }])
  })

  test('a moved chat takes its messages along and keeps the settings of its new place', () => {
    chats.saveChatMessages('aichat_1_abc', [says('a')])
    chats.storeChatType('aichat_1_abc', 'crafting')
    chats.storeAiVideos('aichat_1_abc', true)
    chats.storeChatType(CHAT, 'auto_edit')
    chats.saveChatMessages(CHAT, [says('z')])
    chats.moveChatMessages('aichat_1_abc', CHAT)
    // The target's messages come first and those that move in are appended, hence z before a.
    expect([idsOf(CHAT), idsOf('aichat_1_abc')]).toEqual([['z', 'a'], []])
    // Each setting is decided by itself: the target had a type and keeps it, but had no choice
    // about AI videos and takes over true.
    expect([chats.storedChatType(CHAT), chats.aiVideosFor(CHAT)]).toEqual(['auto_edit', true])
  })

  test('a chat named after its folder becomes the project’s', () => {
    // Pins the id made of a folder. If it came out differently, chats stored under the earlier one
    // would no longer be found.
    expect(chats.legacyPathChatId('/a')).toBe('project_chat_176')
    chats.saveChatMessages('project_chat_176', [says('a')])
    expect(chats.migrateLegacyProjectChat({ projectId: PROJECT, projectPath: '/a' })).toBe(true)
    expect([idsOf(CHAT), idsOf('project_chat_176')]).toEqual([['a'], []])
    // Neither id was in the list before, so the entry is built from the project and the one
    // message that was copied.
    expect(chats.loadChatList()).toMatchObject([{ id: CHAT, messageCount: 1, projectPath: '/a' }])
  })

  test('pruning spares messages of gone projects and the records of living ones', () => {
    chats.saveChatMessages('aichat_1_abc', [says('a')])
    chats.saveChatMessages(OTHER, [says('b')])
    startChatRun({ chatId: CHAT, mode: 'standard', prompt: 'x' })
    for (const id of [CHAT, OTHER]) chats.upsertChatListEntry(id, {})
    const empty = 'project_chat_77777777-2222-3333-4444-555555555555'
    chats.upsertChatListEntry(empty, {})
    // The loose chat was saved but never listed, so it is counted once, through its key in the
    // storage.
    expect(chats.pruneLooseChats()).toBe(1)
    expect(chats.pruneProjectChats([])).toBe(0)
    // CHAT is alive and OTHER has a message, which leaves the empty chat as the one to go.
    expect(chats.pruneProjectChats(new Set([PROJECT]))).toBe(1)
    expect(
      chats
        .loadChatList()
        .map(({ id }) => id)
        .sort(),
    ).toEqual([CHAT, OTHER])
    // The key of a run begins like that of a chat's messages, so pruning by prefix alone could
    // have hit it.
    expect(storage.getItem(`videoeditor_chat_run_${CHAT}`)).not.toBeNull()
  })

  test('a deleted project’s chat comes back with an undo', () => {
    chats.upsertProjectChatEntry({ projectId: PROJECT, projectName: 'Wale', projectPath: '/p' })
    chats.saveChatMessages(CHAT, [says('a')])
    chats.storeAiVideos(CHAT, true)
    startChatRun({ chatId: CHAT, mode: 'standard', prompt: 'x' })
    finishChatRun(CHAT, { conversation: [{ role: 'user', content: 'Mach es kürzer' }] })
    const snapshot = chats.snapshotProjectChat(PROJECT)
    chats.deleteChatsForProjectPath('/p')
    // Reads the setting and the run's conversation afresh each time, to compare them after the
    // deletion and after the undo.
    const known = () => [chats.aiVideosFor(CHAT), getChatRun(CHAT)?.conversation?.length]
    expect([idsOf(CHAT), chats.loadChatList(), known()]).toEqual([[], [], [false, undefined]])
    // The trip through JSON shows that a snapshot is plain data and still works after being kept
    // as text.
    expect(chats.restoreProjectChat(JSON.parse(JSON.stringify(snapshot)))).toBe(true)
    expect([idsOf(CHAT), chats.loadChatList()[0]!.title, known()]).toEqual([['a'], 'Wale', [true, 1]])
  })
})

describe('a full storage', () => {
  const long = (length: number) => 'x'.repeat(length)

  test('old conversations make room for new messages', () => {
    stubPageStorage(10_000)
    for (const chatId of [OTHER, CHAT]) {
      startChatRun({ chatId, mode: 'standard', prompt: 'x' })
      finishChatRun(chatId, { conversation: [{ role: 'user', content: long(4000) }] })
    }
    // Two conversations of 4000 characters fit into 10,000, but 3000 more don't. Giving up the one
    // of OTHER, whose run began first, leaves about 7000, so the write succeeds at the second try
    // and nobody has to be told.
    chats.upsertChatMessages(CHAT, [says('a', long(3000))])
    expect(localStorage.getItem(`videoeditor_chat_${CHAT}`)).toContain('xxx')
    expect(localStorage.getItem(`videoeditor_chat_run_${OTHER}`)).toContain('"conversation":null')
    expect(toasts.error).not.toHaveBeenCalled()
  })

  test('what finds no room stays in view, is told once and is written when there is room', () => {
    stubPageStorage(5000)
    const heard = vi.fn()
    const stop = chats.subscribeChatStorage(heard)
    // These 4000 characters fit into 5000; the 2000 that follow don't, and there is no
    // conversation to give up.
    chats.saveChatMessages(OTHER, [says('old', long(4000))])
    chats.upsertChatMessages(CHAT, [says('a', long(2000))])
    chats.upsertChatMessages(CHAT, [says('b', 'kurz')])
    stop()
    // Both upserts fail to be written, but the message appears again only after a write has
    // succeeded in between.
    expect(toasts.error).toHaveBeenCalledTimes(1)
    // Listeners hear of all three changes, written or not, and the list in memory holds both
    // messages.
    expect([idsOf(CHAT), heard.mock.calls.length]).toEqual([['a', 'b'], 3])
    // Deleting frees the room and at once retries the waiting chats. The latest list is written,
    // so the second message is there as well.
    chats.deleteStoredChat(OTHER)
    expect(localStorage.getItem(`videoeditor_chat_${CHAT}`)).toContain('kurz')
  })
})

test('only what comes from an earlier session is marked so', async () => {
  chats.saveChatMessages(CHAT, [says('a')])
  // In the same session the list comes from memory, without the mark.
  expect(chats.loadChatMessages(CHAT)).toEqual([says('a')])
  // The new import starts with an empty cache and has to read from the storage, as after a
  // restart.
  vi.resetModules()
  const again = await import('.')
  again.upsertChatMessages(CHAT, [says('b')])
  expect(again.loadChatMessages(CHAT)).toEqual([{ ...says('a'), restored: true }, says('b')])
  // The mark is put on while reading and left out while writing, so it isn't kept in the storage.
  expect(storage.getItem(`videoeditor_chat_${CHAT}`)).not.toContain('restored')
})

test('a run that a restart interrupted says so', async () => {
  startChatRun({ chatId: CHAT, mode: 'standard', prompt: 'x' })
  vi.resetModules()
  const again = await import('@/making/chat/records')
  // The record was left as that of a running request; fresh modules can't know that run any more
  // and report it as stopped.
  expect(again.getChatRun(CHAT)).toMatchObject({
    status: 'stopped',
    error: again.RUN_INTERRUPTED_TEXT,
  })
  // The new status is also written back, not just shown.
  expect(storage.getItem(`videoeditor_chat_run_${CHAT}`)).toContain('stopped')
})
