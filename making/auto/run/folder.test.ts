import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { readingIn } from '@/making/chat/reading'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { openEditor } from '@/making/world/projects/testing'
import { BAKERY, type ScriptSample, sampleAnswer, ZEBRA } from '@/platform/standins/llm/samples'
import { chooseForNextFilm } from '../held'
import { manifestPath } from '../manifest'
import { asDesktopFs, filesInMemory } from '../manifest/testing'
import { orderFor } from '../order'
import { importer, makeFilm, ordered } from './testing'

const folder = { id: 'hof', name: 'Bäckerei', path: '/projects/Bäckerei', kind: 'series' }
const SCARS = 'Ihre Hände sind voller alter Brandnarben, und sie lacht mit dem ganzen Gesicht.'
const WRITTEN = {
  title: 'Bäckerei',
  kind: 'series',
  overview: { premise: 'Zwei Schwestern und eine Backstube, die keiner allein gehört.' },
  world: { period: 'Winter 1987', place: 'Ein Dorf in der Rhön' },
  characters: [
    {
      name: 'Vera Sommer',
      age: '52',
      role: 'Bäckerin in dritter Generation, Inhaberin der Backstube',
      appearance: `Breite, kräftige Frau mit langem grauem Zopf. ${Array(8).fill(SCARS).join(' ')} Am Kinn hat sie eine Narbe.`,
      background: 'Hat die Backstube nie länger als drei Tage verlassen.',
    },
  ],
  cameraAndEditing: { cutRhythm: 'Ruhig, nie unter drei Sekunden' },
}

interface Details {
  characters: { id: string; appearance: string; status: { state: string }; images: string[] }[]
  episodes: { n: number }[]
}
let details: unknown
let files: Record<string, string | Uint8Array>
/** In the folder. */
let pictures: typeof files

beforeEach(() => {
  stubPageStorage()
  files = {}
  pictures = {}
  details = WRITTEN
  vi.stubGlobal('desktopApi', {
    ...importer(),
    get fs() {
      return asDesktopFs(filesInMemory(files).fs)
    },
    system: { getPath: async () => '/library' },
    projectAPI: {
      folders: {
        list: async () => ({ success: true, folders: [folder] }),
        readDetails: async () => ({ success: true, details }),
        writeDetails: async (_: string, written: unknown) => {
          details = JSON.parse(JSON.stringify(written))
          return { success: true }
        },
        addAsset: async (_: string, _source: string, name: string) => {
          pictures[`${folder.path}/details_assets/${name}.png`] = name
          return { success: true, relativePath: `details_assets/${name}.png` }
        },
      },
    },
  })
})
afterEach(() => void vi.unstubAllGlobals())

/** What a model tells of each film; now and then it says known things once more, or too much. */
const TOLD: readonly object[] = [
  {
    characters: [
      { name: 'Vera', knowledge: 'Weiß, dass es einen dritten Schlüssel gibt.' },
      { name: 'Toni', appearance: 'Schmale Frau mit kurzem blondem Haar und runder Brille.', age: '34' },
    ],
  },
  {
    characters: [{ name: 'Vera', status: { state: 'verletzt', note: 'Trägt einen Verband am linken Arm.' } }],
  },
  {
    characters: [
      {
        name: 'Vera Sommer',
        appearance: 'Frau mit grauem Zopf.',
        role: 'Bäckerin',
        status: { state: 'lebt' },
      },
      { name: 'Toni', appearance: 'Hat seit dem Sturz einen schiefen Schneidezahn.' },
    ],
    world: { period: '1980er Jahre', society: 'Man kauft sein Brot am Samstag.' },
  },
  {
    characters: [{ name: 'Toni', status: { state: 'tot', note: 'Stirbt im Rauch.' } }],
    chronicle: [{ what: 'tod', subject: 'Toni', text: 'Toni stirbt im Rauch.' }],
  },
  {
    characters: [{ name: 'Toni', knowledge: 'Kennt den Käufer von früher.' }],
    overview: { premise: 'Krimi.' },
  },
  { characters: [{ name: 'Vera', background: 'Hatte einmal einen Laden in Fulda.', age: '53' }] },
  { characters: [{ name: 'Toni', appearance: 'Schmale Frau mit kurzem blondem Haar, runder Brille.' }] },
  { characters: [{ name: 'Vera', appearance: 'Trägt seit dem Feuer eine Augenklappe.' }] },
]

/** All that stands in the details, by its place; states, and what films list of themselves, go on. */
function textsIn(value: unknown, at = ''): [string, string][] {
  if (typeof value === 'string') return value ? [[at, value]] : []
  if (typeof value !== 'object' || value === null) return []
  return Object.entries(value).flatMap(([name, part]) =>
    ['status', 'episodes', 'updatedAt'].includes(name) ? [] : textsIn(part, `${at}/${part?.id ?? name}`),
  )
}

/** Orders a film as its user does, and makes it; tells what the model was asked. */
async function film(
  runId: string,
  prompt: string,
  want: string,
  told: object = {},
  sample: ScriptSample = BAKERY,
) {
  const projectPath = sample === BAKERY ? `${folder.path}/${runId}` : `/projects/${runId}`
  const order = await orderFor(prompt, undefined, undefined, readingIn({ want }), projectPath)
  const { targetSeconds, videoTypeId } = sample.brief
  const { run, ...from } = ordered({
    ...order,
    prompt,
    targetSeconds,
    videoTypeId,
    engineId: 'ltx-2.5-local',
    pipeline: 'advanced',
  })
  const asked: string[] = []
  const made = await makeFilm({ ...from, files, run: { ...run, runId } }, (request) => {
    const [system, question] = request.messages.map(({ content }) => String(content))
    asked.push(`${system}\n${question}`)
    if (!system!.startsWith('You are the story editor and world keeper')) return sampleAnswer(sample, request)
    return JSON.stringify({
      characters: [{ name: 'Vera' }],
      episode: { title: runId, summary: 'Es brennt.' },
      ...told,
    })
  })
  files = { ...made.kills.at(-1)!.files, ...pictures }
  return { ...made, asked: asked.join('\n') }
}

test('ten films of a folder: what was written there gets richer, and everybody is drawn after all of it', async () => {
  chooseForNextFilm({ projectFolder: folder, targetSeconds: 60 })
  let last = await film('film0001', 'Zwei Schwestern erben eine Bäckerei', 'series', TOLD[0])
  const grows = (before: unknown) => {
    const now = new Map(textsIn(details))
    // People have birthdays.
    for (const [at, text] of textsIn(before)) expect(now.get(at), at).toContain(text === '52' ? '5' : text)
  }
  for (let n = 2; n <= 10; n++) {
    const before = details
    last = await film(`film000${n % 10}`, 'Nächste Folge', 'episode', TOLD[n - 1])
    grows(before)
    if (n === 4) {
      expect((details as Details).characters.map(({ status }) => status.state)).toContain('tot')
      files[manifestPath('/projects/film', 'film0004')] = JSON.stringify(last.state)
      // Taken back, it leaves only the others in the project.
      const others = [1, 2, 3].map((m) => ({ ...clip(`c${m}`, m, 1), runId: `film000${m}` }))
      const { close } = openEditor('/projects/film', project([track('t', others)]))
      last = await film('film0014', 'Nächste Folge', 'episode', TOLD[4])
      close()
      expect(last.asked).not.toContain('Stirbt im Rauch')
      expect(last.state.brief.episodeNo).toBe(4)
      expect((details as Details).characters.map(({ status }) => status.state)).not.toContain('tot')
      grows(before)
    }
    if (n === 6) {
      const known = details
      const zebras = await film('zebras', 'Warum haben Zebras Streifen?', 'film', {}, ZEBRA)
      expect(zebras.asked).not.toMatch(/Vera|Toni|Rhön|Backstube/)
      expect(details).toBe(known)
    }
  }
  const { characters, episodes } = details as Details
  expect(episodes.map(({ n }) => n)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10])
  expect(characters).toHaveLength(2)
  for (const { appearance } of characters)
    expect(last.state.storyboard!.entities.map(({ descriptor }) => descriptor).join('\n')).toContain(
      appearance.slice(0, -1),
    )
  expect(characters[0]!.appearance).toMatch(
    /Am Kinn hat sie eine Narbe\. Trägt seit dem Feuer eine Augenklappe\.$/,
  )
  expect(Object.values(last.state.references.packs.vera!)).toContainEqual(
    expect.objectContaining({ inherited: 'folder' }),
  )
})

test('of two people with one first name, each is told of as one', async () => {
  chooseForNextFilm({ projectFolder: folder, targetSeconds: 60 })
  details = { ...WRITTEN, characters: [...WRITTEN.characters, { name: 'Vera Kern' }] }
  const sample = JSON.parse(JSON.stringify(BAKERY).replaceAll('Toni', 'Vera Kern')) as ScriptSample
  const told = { characters: [{ name: 'Vera', knowledge: 'Kennt den Käufer.' }] }
  const prompt = 'Zwei Frauen erben eine Bäckerei'
  const elsewhere = async () =>
    (await orderFor(prompt, undefined, undefined, readingIn({ want: 'film' }), '/projects/other'))
      .projectFolder
  expect(await elsewhere()).toEqual(folder)
  await film('film0001', prompt, 'series', told, sample)
  // The folder was chosen for this film, and the next one may be ordered in the same words.
  expect(await elsewhere()).toBeNull()
  expect((details as Details).characters).toMatchObject([
    { name: 'Vera Sommer', knowledge: 'Kennt den Käufer.' },
    { name: 'Vera Kern', knowledge: '' },
  ])
})
