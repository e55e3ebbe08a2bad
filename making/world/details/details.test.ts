import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { loadProjectDetails, projectDetailsImageUrl, saveDetailsEdits, updateProjectDetails } from './index'

const folder = { path: '/p/Piraten', name: 'Piraten', kind: 'series' }

/** A folder in memory that takes a moment for everything. */
function memoryApi() {
  let stored: Record<string, unknown> | null = null
  const moment = () => new Promise((resolve) => setTimeout(resolve, 5))
  return {
    async readDetails() {
      await moment()
      return {
        success: true,
        details: stored && structuredClone(stored),
        markdown: null,
        folderPath: folder.path,
      }
    },
    async writeDetails(_path: string, details: Record<string, unknown>) {
      await moment()
      stored = structuredClone(details)
      return { success: true }
    },
  }
}

const useFolder = (folders: object) => vi.stubGlobal('desktopApi', { projectAPI: { folders } })
beforeEach(() => useFolder(memoryApi()))
afterEach(() => void vi.unstubAllGlobals())

it('keeps an edit and an episode that are saved at the same time', async () => {
  const base = await loadProjectDetails(folder)
  expect(base.title).toBe('Piraten')
  const edited = { ...base, overview: { ...base.overview, genre: 'Abenteuer' } }
  await Promise.all([
    updateProjectDetails(folder, { episodes: [{ n: 1, title: 'Anker los' }] }, { episode: 1 }),
    saveDetailsEdits(folder, base, edited),
    updateProjectDetails(folder, { episodes: [{ n: 2, title: 'Sturm' }] }, { episode: 2 }),
  ])
  const details = await loadProjectDetails(folder)
  expect(details.overview.genre).toBe('Abenteuer')
  expect(details.episodes.map(({ title }) => title)).toEqual(['Anker los', 'Sturm'])
})

it('notes that the pictures of somebody are older than their look, until a film has new ones', async () => {
  const anna = { name: 'Anna', wardrobe: 'blaue Jacke', images: ['details_assets/anna__sheet.png'] }
  const photo = { name: 'Cleo', images: ['details_assets/cleo.png'] }
  const base = await updateProjectDetails(folder, { characters: [anna, { name: 'Bert' }, photo] })
  const characters = base.characters.map((one) => ({ ...one, wardrobe: 'rote Jacke' }))
  const saved = await saveDetailsEdits(folder, base, { ...base, characters })
  expect(saved.characters.map(({ newLook }) => newLook)).toEqual([true, false, false])
  const told = await updateProjectDetails(folder, { characters: [{ name: 'Anna', age: '30' }] })
  const drawn = await updateProjectDetails(folder, { characters: [{ ...anna, images: ['neu.png'] }] })
  expect([told, drawn].map((details) => details.characters[0]!.newLook)).toEqual([true, false])
})

it.each([
  [['vorn.png', 'seite.png'], true],
  [['vorn.png', 'neu.png'], false],
  [[], false],
])(
  'knows whether the pictures that somebody leaves of a person are older than their look: %j',
  async (images, isOlder) => {
    const anna = { name: 'Anna', wardrobe: 'blaue Jacke', images: ['vorn.png', 'seite.png', 'hinten.png'] }
    const base = await updateProjectDetails(folder, { characters: [anna] })
    const inRed = { ...base, characters: [{ ...base.characters[0]!, wardrobe: 'rote Jacke' }] }
    const told = await saveDetailsEdits(folder, base, inRed)
    const left = { ...told, characters: [{ ...told.characters[0]!, images }] }
    expect((await saveDetailsEdits(folder, told, left)).characters[0]!.newLook).toBe(isOlder)
  },
)

it('knows somebody who was renamed by hand when a film still has the old name', async () => {
  const toni = { id: 'id-1', name: 'Toni' }
  const base = await updateProjectDetails(folder, { characters: [toni] })
  const characters = base.characters.map((one) => ({ ...one, name: 'Antonia' }))
  await saveDetailsEdits(folder, base, { ...base, characters })
  const told = { characters: [{ name: 'Toni', knowledge: 'Kann lesen.' }] }
  const details = await updateProjectDetails(folder, told)
  expect(details.characters).toMatchObject([{ id: 'id-1', name: 'Antonia', knowledge: 'Kann lesen.' }])
})

it('writes nothing over details that can not be read', async () => {
  useFolder({
    ...memoryApi(),
    readDetails: async () => ({ success: false, error: 'Projekt-Details nicht lesbar' }),
    writeDetails: () => Promise.reject(new Error('written')),
  })
  await expect(updateProjectDetails(folder, {})).rejects.toThrow('nicht lesbar')
})

it('addresses pictures inside of their folder', () => {
  expect(projectDetailsImageUrl('C:\\p', 'details_assets/a.png')).toBe(
    `local-media://${encodeURIComponent('C:\\p\\details_assets/a.png')}`,
  )
  expect(projectDetailsImageUrl('/p', null)).toBeNull()
})
