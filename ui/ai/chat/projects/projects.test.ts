import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import {
  loadChatList,
  loadChatMessages,
  projectChatId,
  snapshotProjectChat,
  upsertChatMessages,
} from '@/making/chat/storage'
import { deleteProjects, loadProjects, PROJECT_RENAMED_EVENT } from '@/ui/projects'
import { keepChatsWithProjects } from '.'

test('the chat of a deleted project comes back with it from the trash, and follows it into another folder', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const kept = new Map<string, string>()
  let isFull = false
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem(key: string, value: string) {
      if (isFull && !kept.has(key)) throw new Error('QuotaExceededError')
      kept.set(key, value)
    },
    removeItem: (key: string) => void kept.delete(key),
    key: (index: number) => [...kept.keys()][index] ?? null,
    get length() {
      return kept.size
    },
  }
  vi.stubGlobal('localStorage', storage)
  const page = new EventTarget()
  vi.stubGlobal('addEventListener', page.addEventListener.bind(page))
  const files = new Map<string, Uint8Array>()
  let projects: object[] = []
  const pendingDelete = vi.fn(async () => ({ success: true }))
  vi.stubGlobal('desktopApi', {
    library: { pendingDelete },
    fs: {
      writeFile: async (path: string, data: Uint8Array) => files.set(path, data) && { success: true },
      readFile: async (path: string) => ({ success: files.has(path), data: files.get(path) }),
    },
    projectAPI: {
      listAll: async () => ({ success: true, projects }),
      delete: async () => ({ success: true }),
    },
  })
  const id = '11111111-2222-4333-8444-555555555555'
  const chatId = projectChatId(id)!
  const film = { id, name: 'Film', path: '/p/Film', thumbnail: 'data:', projectType: 'video' }
  projects = [film]
  const said: ChatMessage = { id: 's', role: 'user', text: 'Hallo' }
  kept.set('videoeditor_chat_migration_v1', 'true')
  kept.set('videoeditor_chat_aichat_1_abc', JSON.stringify([said]))
  keepChatsWithProjects()
  upsertChatMessages('aichat_2_abc', [said], 'turn')
  await loadProjects()
  const loose = ['aichat_1_abc', 'aichat_2_abc'].map((chat) => loadChatMessages(chat).length)
  expect(loose, 'of new chats only those of an earlier session are gone').toEqual([0, 1])
  upsertChatMessages(chatId, [{ id: 'n', role: 'user', text: 'Mach es kürzer' }], 'turn')
  upsertChatMessages(chatId, [{ id: 'p', role: 'pro_video', proRequestId: 'run-1' } as ChatMessage], 'run')
  const renamed = { projectId: id, projectPath: film.path, name: 'Omas Geburtstag' }
  page.dispatchEvent(new CustomEvent(PROJECT_RENAMED_EVENT, { detail: renamed }))
  expect(loadChatList()).toMatchObject([{ projectName: 'Omas Geburtstag' }])
  deleteProjects([film as never]).undo()
  await loadProjects()
  expect(pendingDelete, 'what its cards offer to save stays').not.toHaveBeenCalled()
  const chat = snapshotProjectChat(id)
  expect(chat?.raw).toContain('Mach es kürzer')

  await deleteProjects([film as never]).finish()
  expect(pendingDelete).toHaveBeenCalledExactlyOnceWith(['run-1'])
  projects = []
  await loadProjects()
  expect(snapshotProjectChat(id)?.raw ?? null).toBeNull()
  projects = [film]
  await loadProjects()
  await expect.poll(() => snapshotProjectChat(id)?.raw).toBe(chat!.raw)

  const made = { id: 'v', role: 'pro_video', outputPath: '/p/Film/a.mp4', localProject: { path: '/p/Film' } }
  upsertChatMessages(chatId, [made as ChatMessage], 'run')
  projects = [{ ...film, path: '/p/Serie/Film' }]
  await loadProjects()
  expect(loadChatMessages(chatId).at(-1), 'in another folder, its films are found there').toMatchObject({
    outputPath: '/p/Serie/Film/a.mp4',
    localProject: { path: '/p/Serie/Film' },
  })

  // Without room for a second copy, the chat stays where it is.
  const grown = snapshotProjectChat(id)
  isFull = true
  deleteProjects([{ ...film, path: '/p/Film' } as never]).undo()
  await loadProjects()
  expect(snapshotProjectChat(id)?.raw, 'an older one from the folder does not take its place').toBe(
    grown?.raw,
  )
})
