import { expect, test, vi } from 'vitest'

const ID = '11111111-2222-4333-8444-555555555555'
const CHAT = `videoeditor_chat_project_${ID}`
const PATH = '/p/Film'

interface Folder {
  id: string
  files: Map<string, Uint8Array>
}

/** What a killed application leaves behind: the page's storage, the disk and the cloud. */
const left = {
  storage: new Map<string, string>(),
  disk: new Map<string, Folder>(),
  trash: new Map<string, Folder>(),
  cloud: new Map<string, number>(),
}

/** Everything that changes something of that is a moment; from the last one on, nothing changes any more. */
let moment = 0
let last = Number.POSITIVE_INFINITY
const isAlive = () => ++moment <= last
const never = new Promise<never>(() => {})

/** A request can get lost on its way there and on its way back. */
async function ask<Answer>(work: () => Answer): Promise<Answer> {
  if (!isAlive()) return never
  const answer = work()
  return isAlive() ? answer : never
}

const inCloud = (id: string) => ({
  projectId: id,
  projectName: 'Film',
  revision: left.cloud.get(id)!,
  updatedAt: 1,
})
const cloudApi = {
  listProjects: async () => ({
    success: true,
    data: { projects: [...left.cloud.keys()].map(inCloud), totalCount: left.cloud.size },
  }),
  stateOf: async (id: string) => ({ success: true, data: left.cloud.has(id) ? inCloud(id) : null }),
  listMedia: async () => ({ success: true, data: new Set() }),
  syncProject: ({ projectId, revision }: { projectId: string; revision: number }) =>
    ask(() => left.cloud.set(projectId, revision) && { success: true, data: { revision } }),
  deleteProject: (id: string, isDeleted: (revision: number) => boolean) =>
    ask(() => {
      const livesOn = left.cloud.has(id) && !isDeleted(left.cloud.get(id)!)
      if (!livesOn) left.cloud.delete(id)
      return { success: true, data: { livesOn } }
    }),
}
vi.mock('@/ui/cloud/cloudApi', () => ({ cloudApi, isOwnFile: () => true }))
vi.mock('@/ui/shell/account', () => ({ authService: { onAuthChange: () => {} } }))
vi.mock('@/ui/shell/toast', () => ({ globalToast: {} }))

const move = (from: Map<string, Folder>, to: Map<string, Folder>) => {
  const folder = from.get(PATH)
  if (!folder) return { success: false, error: 'Projekt existiert nicht', notFound: true }
  from.delete(PATH)
  to.set(PATH, folder)
  return { success: true }
}
const fileOf = (path: string) => path.slice(PATH.length)
const desktopApi = {
  remote: { clearUnnamed: async () => {} },
  fs: {
    exists: async (path: string) => ({ exists: left.disk.has(path) }),
    readFile: async (path: string) => {
      const data = left.disk.get(PATH)?.files.get(fileOf(path))
      return { success: Boolean(data), data }
    },
    writeFile: (path: string, data: Uint8Array) =>
      ask(() => ({ success: Boolean(left.disk.get(PATH)?.files.set(fileOf(path), data)) })),
  },
  assetAPI: { list: async () => ({ success: true, assets: {} }) },
  timelineAPI: { load: async () => ({ success: true, timeline: { tracks: [] } }) },
  projectAPI: {
    folders: { list: async () => ({ success: true, folders: [] }) },
    listAll: async () => ({
      success: true,
      projects: [...left.disk].map(([path, { id }]) => ({ id, path, name: 'Film', thumbnail: 'data:' })),
    }),
    delete: () => ask(() => move(left.disk, left.trash)),
    restore: () => ask(() => move(left.trash, left.disk)),
  },
}

const storage = {
  getItem: (key: string) => left.storage.get(key) ?? null,
  setItem: (key: string, value: string) => void (isAlive() && left.storage.set(key, value)),
  removeItem: (key: string) => void (isAlive() && left.storage.delete(key)),
  key: (index: number) => [...left.storage.keys()][index] ?? null,
  get length() {
    return left.storage.size
  },
}

async function startPage() {
  vi.resetModules()
  const page = await import('@/ui/projects')
  const { connectCloud, syncSavedProject } = await import('@/ui/cloud')
  const { keepChatsWithProjects } = await import('.')
  connectCloud()
  keepChatsWithProjects()
  await page.loadProjects()
  return { ...page, syncSavedProject }
}
type Page = Awaited<ReturnType<typeof startPage>>

const idle = () => new Promise((resolve) => setTimeout(resolve, 5))
/** Until nothing changes any more. */
async function settle(page: Page) {
  await page.finishOpenDeletions()
  const state = () => JSON.stringify([...left.storage, ...left.disk.keys(), ...left.cloud])
  for (let before = ''; before !== state(); await idle()) {
    before = state()
    await page.loadProjects()
    await idle()
  }
}
const shown = ({ projectList }: Page) => projectList.get().projects.filter(({ id }) => id === ID)

/** A saved project is deleted, brought back and saved again. */
async function live() {
  const page = await startPage()
  const project = { projectId: ID, projectPath: PATH, projectName: 'Film', timeline: {} as never }
  await page.syncSavedProject(project)
  await page.loadProjects()
  await page.deleteProjects(shown(page)).finish()
  await settle(page)
  await desktopApi.projectAPI.restore()
  await settle(page)
  await page.syncSavedProject(project)
}

test('whenever the application is killed, a project is in the list or in the trash, with its chat', async () => {
  for (const method of ['log', 'warn', 'error'] as const)
    vi.spyOn(console, method).mockImplementation(() => {})
  vi.stubGlobal('localStorage', storage)
  vi.stubGlobal('addEventListener', () => {})
  vi.stubGlobal('desktopApi', desktopApi)
  const places = new Set<string>()
  let isWhole = false
  for (let kill = 1; !isWhole && kill < 400; kill++) {
    left.storage = new Map([[CHAT, JSON.stringify([{ id: 'n', role: 'user', text: 'Mach es kürzer' }])]])
    left.disk = new Map([[PATH, { id: ID, files: new Map() }]])
    left.trash = new Map()
    left.cloud = new Map()
    ;[moment, last] = [0, kill]
    isWhole = await Promise.race([
      live().then(() => true),
      (async () => {
        while (moment <= last) await idle()
        return false
      })(),
    ])

    last = Number.POSITIVE_INFINITY
    const page = await startPage()
    await settle(page)
    const found = { list: shown(page).length, trash: left.trash.size }
    places.add(JSON.stringify(found))
    expect(found.list + found.trash, `killed at ${kill}: ${JSON.stringify(found)}`).toBe(1)
    if (left.trash.size > 0) {
      await desktopApi.projectAPI.restore()
      await settle(page)
    }
    expect(shown(page), `brought back after ${kill}`).toMatchObject([{ path: PATH }])
    expect(left.storage.get(CHAT), `chat after ${kill}`).toContain('Mach es kürzer')
  }
  expect(places.size).toBe(2)
})
