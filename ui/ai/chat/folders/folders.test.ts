import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import type { OpenProject } from '@/common/editing'
import { DEFAULT_AUTO_BRIEF, orderFor } from '@/making/auto'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { currentProject } from '@/making/world/projects'
import { takeFolderWork } from '.'
import { allNamed, findNamed } from './names'
import { organizeProjectFolders } from './organise'
import { type FolderPlan, folderPlanEntries } from './plan'

vi.mock('@/ui/shell/toast', () => ({ globalToast: { success() {}, error: console.error } }))
afterEach(() => vi.unstubAllGlobals())

const named = (...names: string[]) => names.map((name) => ({ name }))
const namesOf = (items: readonly { name: string }[]) => items.map(({ name }) => name)

test.each([
  ['Video 1', ['Video 10', 'Video 1', 'Mein Video 1'], ['Video 1']],
  ['video 1', ['Video 10', 'Mein Video 1', 'Video 1 neu'], ['Mein Video 1', 'Video 1 neu']],
  ['wal', ['Wale im Meer', 'Der Wal'], ['Der Wal']],
  ['', ['Wal'], []],
])('„%s“ among %j means %j', (wanted, names, found) => {
  expect(namesOf(allNamed(named(...names), wanted))).toEqual(found)
})

test('a folder is found by a longer name too, but never by half a number', () => {
  expect(findNamed(named('Staffel 10', 'Staffel 1'), 'Staffel 1')?.name).toBe('Staffel 1')
  expect(findNamed(named('Staffel 10'), 'Staffel 1')).toBeNull()
  expect(findNamed(named('Krimi'), 'der Ordner Krimi')?.name).toBe('Krimi')
})

test.each<[FolderPlan, string[]]>([
  [{ create_range: [{ pattern: 'Staffel {n}', from: 1, to: 3 }] }, ['Staffel 1', 'Staffel 2', 'Staffel 3']],
  [{ create_range: [{ pattern: 'Folge', from: '2', to: 1 }] }, ['Folge 2', 'Folge 1']],
  [{ create: ['A/B: was?', { name: 'Ruhig', kind: 'style' }, ''] }, ['A-B- was-', 'Ruhig']],
  [{ create_range: [{ pattern: 'x', from: 'eins', to: 3 }] }, []],
])('%j makes %j', (plan, names) => {
  expect(namesOf(folderPlanEntries(plan))).toEqual(names)
})

/** A desktop with one folder and two projects. */
function desktop() {
  stubPageStorage()
  const folders = [{ id: 'a', name: 'Staffel 1', path: '/p/Staffel 1' }]
  const moved: unknown[] = []
  const create = async (name: string, { kind }: { kind: string }) => {
    if (folders.some((folder) => folder.name === name))
      return { success: false, error: 'Ein Projektordner mit diesem Namen existiert bereits' }
    const folder = { id: name, name, path: `/p/${name}`, kind }
    folders.push(folder)
    return { success: true, folder }
  }
  const projects = ['Folge 1', 'Folge 10'].map((name) => ({ name, path: `/p/${name}` }))
  vi.stubGlobal('desktopApi', {
    projectAPI: {
      folders: { create, list: async () => ({ success: true, folders: [...folders] }) },
      listAll: async () => ({ success: true, projects }),
      moveToFolder: async (...given: unknown[]) => {
        moved.push(given)
        return { success: true }
      },
    },
  })
  return { folders, moved }
}

test('folders are made beside those that are there, and only what was named goes into them', async () => {
  const { moved } = desktop()
  currentProject.set({ path: '/p/Folge 10' } as OpenProject)
  onTestFinished(() => currentProject.set(null))
  const plan = {
    create: ['Staffel 1'],
    move: [
      { project: 'Folge 1', folder: 'Staffel 1 (2)' },
      { project: 'Folge 3', folder: 'Staffel 1' },
      { project: 'Folge 10', folder: 'Staffel 1' },
    ],
    use_folder: 'Staffel 1',
    rest: ' Mach ein Video ',
  }
  const outcome = await organizeProjectFolders(
    'Leg einen Ordner an',
    () => {},
    async () => plan,
  )
  expect(outcome).toMatchObject({
    created: [{ name: 'Staffel 1 (2)' }],
    moved: ['Folge 1 → Staffel 1 (2)'],
    useFolder: { id: 'a' },
    rest: 'Mach ein Video',
    errors: [
      'Verschieben „Folge 3“ → „Staffel 1“: nicht gefunden',
      '„Folge 10“: Das Projekt ist gerade offen. Verschiebe es auf der Startseite.',
    ],
  })
  expect(moved).toEqual([['/p/Folge 1', '/p/Staffel 1 (2)']])
})

test('ten thousand folders are a slip of the tongue', async () => {
  const { folders } = desktop()
  const plan = { create_range: [{ pattern: 'Folge {n}', from: 1, to: 10_000 }] }
  const outcome = await organizeProjectFolders(
    'Ordner für Folge 1 bis 10000',
    () => {},
    async () => plan,
  )
  expect(folders).toHaveLength(101)
  expect(outcome?.errors).toEqual([expect.stringContaining('höchstens 100 Ordner')])
})

test('a request that means no folder of projects is left alone', async () => {
  desktop()
  const ask = vi.fn(async () => ({ rest: 'Importiere den Ordner Urlaub' }))
  expect(await organizeProjectFolders('Importiere den Ordner Urlaub', () => {}, ask)).toBeNull()
  expect(await organizeProjectFolders('Mach den Titel größer', () => {}, ask)).toBeNull()
  expect(ask).toHaveBeenCalledTimes(1)
})

test('a folder that is named for the next film is that of one film', async () => {
  const { folders } = desktop()
  const { path } = folders[0]!
  const plan = { use_folder: 'Staffel 1', rest: 'Mach ein Video über Zebras' }
  const qwen = {
    chatBlocking: async () => ({ ok: true, fullText: JSON.stringify(plan) }),
    health: async () => null,
  }
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, qwen })
  const request = 'Mach ein Video über Zebras im Ordner Staffel 1'
  const { text } = await takeFolderWork({ text: request })
  const placeOf = async (film: string) =>
    (await orderFor(film, undefined, undefined, null)).projectFolder?.path
  expect([await placeOf(text), await placeOf(text), await placeOf('Warum ist der Himmel blau?')]).toEqual([
    path,
    path,
    undefined,
  ])
  // One that had to wait takes it along, and leaves the form alone.
  const { order } = await takeFolderWork({ text: request, order: DEFAULT_AUTO_BRIEF })
  expect([order?.projectFolder?.path, await placeOf('Wale')]).toEqual([path, undefined])
})
