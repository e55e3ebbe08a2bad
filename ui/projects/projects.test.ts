import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  cleanTitle,
  isPromptName,
  provisionalProjectName,
  takenNames,
  uniqueProjectName,
} from '@/common/names'
import { duplicate, getById, update } from './actions'
import { lostNow, whileAtWork } from './atWork'
import { registerProjectCompanion } from './companions'
import { deleteProjects, keepOpened } from './deletion'
import { projectFolders } from './folders'
import { importAllDuzProjects, importDuzProject, removePlaceholders } from './imports'
import { backendProjects } from './imports/store'
import { loadProjects } from './list'
import { keyNames } from './localKeys'
import { openDeletions } from './openDeletions'
import { returnedEntries, settleReturns, visibleEntries } from './tombstones'

function stubStorage() {
  const values = new Map<string, string>()
  const storage = {
    getItem: (key: string) => values.get(key) ?? null,
    setItem: (key: string, text: string) => void values.set(key, text),
    removeItem: (key: string) => void values.delete(key),
  }
  const stub = new Proxy(storage, {
    ownKeys: () => [...values.keys()],
    getOwnPropertyDescriptor: () => ({ enumerable: true, configurable: true }),
  })
  vi.stubGlobal('localStorage', stub)
}

beforeEach(stubStorage)
afterEach(() => void vi.unstubAllGlobals())

describe('a project name', () => {
  it.each([
    ['X', ['X', 'X (2)'], 'X (3)'],
    ['', [], 'Projekt'],
    [' X ', [' X'], 'X (2)'],
    ['X', ['X', ...Array.from({ length: 98 }, (_, index) => `X (${index + 2})`)], 'X 77'],
  ])('"%s" becomes one that nobody has', (name, existing, unique) => {
    expect(uniqueProjectName(name, existing, { now: 77 })).toBe(unique)
  })

  it('is not that of a folder whose project was renamed', () => {
    const projects = [{ name: 'Urlaub', path: 'C:\\Projekte\\Film' }]
    expect(uniqueProjectName('Film', takenNames({ projects }))).toBe('Film (2)')
  })

  it.each([
    ['Projektname: „Chili Öl“', 'Chili Öl'],
    ['<think>hm\nhm</think>\n\nOrcas: Sonar.', 'Orcas- Sonar'],
    ['Edit the video so that pirates sing', 'pirates sing'],
    ['Bitte schneide das Video damit Katzen tanzen', 'Katzen tanzen'],
  ])('is cleaned out of "%s"', (answer, title) => expect(cleanTitle(answer)).toBe(title))

  it('is told from a request that was only cut', () => {
    const request = 'Ein langes Reel über Kaffee und wie er gekocht wird'
    expect(isPromptName(`${request.slice(0, 40)}…`, request)).toBe(true)
    expect(isPromptName(`${request.slice(0, 40)}… (2)`, request)).toBe(true)
    expect(isPromptName('Kaffee', request)).toBe(false)
  })

  it('starts from what is known', () => {
    expect(provisionalProjectName({ fileNames: ['', 'Strand.mov'], existing: ['Strand'] })).toBe('Strand (2)')
    expect(provisionalProjectName({})).toBe('Neues Projekt')
    const request = 'Werbung: macht Nudeln gut?'
    expect(provisionalProjectName({ prompt: request })).toBe('Werbung macht Nudeln gut')
    expect(isPromptName('Werbung macht Nudeln gut', request)).toBe(true)
  })

  it.each([
    [{ prompt: '... und jetzt ein Film' }, 'und jetzt ein Film'],
    [{ title: '.NET erklärt' }, 'NET erklärt'],
    [{ prompt: '...' }, 'Neues Projekt'],
    [{ prompt: `${'x'.repeat(39)}🐋 und Wale` }, `${'x'.repeat(39)}…`],
  ])('has a name that a folder can have: %o', (known, name) => {
    expect(provisionalProjectName(known)).toBe(name)
  })
})

it.each([
  ['zq_autosave_versions_/p/Film', '/p/Film', true],
  ['zq_autosave_versions_/p/Film 2', '/p/Film', false],
  ['zq_autosave_versions_/p/Filmabend', '/p/Film', false],
  ['zq_autosave_versions_/p/Film_2', '/p/Film', false],
  ['dock:/p/Film/timeline', '/p/Film', true],
  ['manifest-1234', '1234', true],
  ['manifest-12345', '1234', false],
  ['editor_settings', '', false],
])('the key %s belongs to "%s": %s', (key, text, belongs) => expect(keyNames(key, text)).toBe(belongs))

describe('a deleted project', () => {
  const project = { id: 'a', name: 'Urlaub', path: '/p/Urlaub' }

  it('stays hidden, while a new one on disk may take its name', () => {
    deleteProjects([project])
    const listed = [project, { id: 'b', name: 'Urlaub' }]
    expect(visibleEntries(listed, 'id').map(({ id }) => id)).toEqual(['b'])
    expect(visibleEntries(listed, 'id or name')).toEqual([])
  })

  it('keeps what the page has stored of it while it can come back, and takes only its own', async () => {
    const keys = ['zq_autosave_versions_/p/Urlaub', 'zq_autosave_versions_/p/Urlaub 2']
    for (const key of keys) localStorage.setItem(key, '[]')
    const deletion = deleteProjects([project])
    const kept = () => keys.filter((key) => localStorage.getItem(key) !== null)
    expect(kept()).toEqual(keys)
    await deletion.finish()
    expect(kept()).toEqual(keys.slice(1))
  })

  it.each([['/p/Urlaub'], [null]])(
    'shows when a folder of it comes to this disk later (%s)',
    async (path) => {
      settleReturns([])
      await deleteProjects([{ ...project, path }]).finish()
      expect(returnedEntries([project])).toEqual([project])
    },
  )

  it.each([
    ['a film is still being exported from it', { inUse: true }],
    ['its disk is away', { away: true }],
  ])('comes back when %s', async (_, why) => {
    const remove = async () => ({ success: false, error: 'Nicht jetzt.', ...why })
    vi.stubGlobal('desktopApi', { projectAPI: { delete: remove } })
    await deleteProjects([project]).finish()
    expect(visibleEntries([project], 'id')).toEqual([project])
  })

  it.each([
    ['is taken back', (deletion: ReturnType<typeof deleteProjects>) => deletion.undo()],
    ['ends after it was opened once more', () => keepOpened('\\p\\Urlaub')],
  ])('comes back whole when its deletion %s', async (_, bringBack) => {
    const remove = vi.fn()
    vi.stubGlobal('desktopApi', { projectAPI: { delete: remove } })
    const deletion = deleteProjects([project])
    bringBack(deletion)
    await deletion.finish()
    expect(remove).not.toHaveBeenCalled()
    expect(visibleEntries([project], 'id or name')).toEqual([project])
    expect(localStorage.getItem('zq_pending_removals_v1')).toBe('[]')
  })
})

it('a project that is copied again meanwhile gets two copies, and one that is no longer wanted none', async () => {
  const names = ['Film']
  const projectAPI = {
    listAll: async () => ({
      success: true,
      projects: names.map((name) => ({ id: name, name, path: `/p/${name}`, thumbnail: 'cover.jpg' })),
    }),
    async duplicate({ name }: { name: string }, { signal }: { signal?: AbortSignal }) {
      signal?.throwIfAborted()
      // Whoever closes the window or moves the project meanwhile is asked.
      expect(lostNow()).not.toBe('')
      if (names.includes(name)) throw new Error('Ein Projekt mit diesem Namen existiert bereits')
      names.push(name)
      return { projectId: name, projectPath: `/p/${name}` }
    },
  }
  vi.stubGlobal('desktopApi', { projectAPI })
  await loadProjects()
  const stopped = duplicate('Film', { signal: AbortSignal.abort() }).catch(() => 'stopped')
  expect(await Promise.all([duplicate('Film'), stopped, duplicate('Film')])).toEqual([
    'Film (Kopie)',
    'stopped',
    'Film (Kopie) (2)',
  ])
})

it('a project that is renamed while the list is read again keeps its new name there', async () => {
  let name = 'Film'
  const listAll = vi.fn(async () => {
    const projects = [{ id: 'f', name, path: '/p/Film', thumbnail: 'cover.jpg' }]
    if (listAll.mock.calls.length === 2) {
      name = 'Hochzeit'
      update('f', { name })
    }
    return { success: true, projects }
  })
  vi.stubGlobal('desktopApi', { projectAPI: { listAll } })
  await loadProjects()
  await loadProjects()
  expect(getById('f')?.name).toBe('Hochzeit')
})

it('a project is moved once nothing is made for it any more, and what hangs on it hears where it lies', async () => {
  const move = vi.fn(async () => ({ success: true, projectPath: '/p/Serie/Film' }))
  const folders = { list: async () => ({ success: true, folders: [] }) }
  vi.stubGlobal('desktopApi', { projectAPI: { folders, moveToFolder: move } })
  const onMoved = vi.fn()
  registerProjectCompanion({ onMoved })
  let finish = () => {}
  const work = whileAtWork('/p/Film', () => new Promise<void>((resolve) => (finish = resolve)), 'Ein Import')
  expect(lostNow()).toBe('Ein Import')
  const ask = () => projectFolders.moveProject('/p/Film', '/p/Serie')
  expect(await ask()).toMatchObject({ success: false, error: expect.stringContaining('entsteht gerade') })
  finish()
  await work
  expect(lostNow()).toBe('')
  expect(await ask()).toMatchObject({ success: true })
  expect(move).toHaveBeenCalledOnce()
  expect(onMoved.mock.calls).toEqual([['/p/Film', '/p/Serie/Film']])
})

it('what is being made for a project ends once that is in the trash, and not before', async () => {
  vi.stubGlobal('desktopApi', { projectAPI: { delete: async () => ({ success: true }) } })
  let isEnded = false
  const work = whileAtWork(
    '/p/Film',
    (gone) => new Promise<void>((resolve) => gone.addEventListener('abort', () => resolve())),
  ).then(() => (isEnded = true))
  const film = { id: 'film', name: 'Film', path: '/p/Film' }
  deleteProjects([film]).undo()
  const deletion = deleteProjects([film])
  await Promise.resolve()
  expect(isEnded).toBe(false)
  await deletion.finish()
  await work
})

it('what was deleted a moment ago is in the trash before its folder gets another name', async () => {
  const done: string[] = []
  const folders = {
    list: async () => ({ success: true, folders: [] }),
    rename: async () => done.push('renamed') && { success: true, folder: { path: '/p/Neu' } },
  }
  vi.stubGlobal('desktopApi', { projectAPI: { folders } })
  openDeletions.add(async () => void done.push('deleted'))
  await projectFolders.rename('/p/Serie', 'Neu')
  openDeletions.clear()
  expect(done).toEqual(['deleted', 'renamed'])
})

it('what somebody deletes while the films of the backend are imported is left out, until it is wanted anew', async () => {
  backendProjects.set((known) => ({
    ...known,
    projects: ['berg', 'strand', 'wald'].map((id) => ({ id, name: id, status: 'ready' })),
  }))
  const done: string[] = []
  const deletedDuring: Record<string, string[]> = { berg: ['duz:strand'], wald: ['duz:wald'] }
  const projectAPI = {
    async materializeDuz({ duzProjectId: id }: { duzProjectId: string }) {
      done.push(id)
      removePlaceholders(deletedDuring[id] ?? [])
      return { success: true, projectPath: `/p/${id}`, warnings: [] }
    },
    delete: async (path: string) => void done.push(`without ${path}`),
  }
  vi.stubGlobal('desktopApi', { projectAPI })
  await importAllDuzProjects()
  expect(done).toEqual(['berg', 'wald', 'without /p/wald'])
  expect(await importDuzProject('strand')).toMatchObject({ projectPath: '/p/strand' })
})
