/*
 * Places newly ordered films among a series of three and checks the episode number, the runs that
 * are replaced and the story that is handed on. The helper builds a manifest in memory, an open
 * project and a bible, and placeAmong compares the saved run with the timeline to see whether its
 * film is still there. Later tests also hand in the details of the folder, which may disagree with
 * the bible about episodes, people and things. The editor that the helper opens is shared between
 * the tests and closed after each.
 */
import { afterEach, expect, test } from 'vitest'
import { normalizeProjectDetails } from '@/common/details'
import { project } from '@/common/editing/testing'
import { clip, track } from '@/common/project/testing'
import { readingIn } from '@/making/chat/reading'
import { createSeriesBible, seriesContextText } from '@/making/script'
import { openEditor } from '@/making/world/projects/testing'
import { DEFAULT_AUTO_BRIEF } from '../brief'
import { createManifest, saveManifest } from '../manifest'
import { filesInMemory } from '../manifest/testing'
import type { AutoVideoManifest } from '../records'
import { placeAmong } from './place'

/**
 * Replaced whenever the helper opens an editor. The hook calls it through an arrow function, so it
 * finds the current value and not this first one.
 */
let close = () => {}
afterEach(() => close())

/**
 * The third order equals the prompt of several cases that still expect episode 4: asking for the
 * next one does not repeat the film that was ordered in those words.
 */
const ORDERS = ['Zwei Schwestern backen', 'Nächste Folge: Der Käufer', 'Nächste Folge']

/** A series of three, the last of which lies in a project that is open. */
async function series(tracks: Parameters<typeof project>[0], isDeleted = false) {
  const { fs } = filesInMemory()
  // Only r3 gets a manifest, so only r3 can be found taken back. Its medium m and its track noises
  // are the traces looked for in the timeline.
  const run = {
    ...createManifest({ runId: 'r3', brief: DEFAULT_AUTO_BRIEF }),
    assets: { shots: { s1: { mediaId: 'm' } }, lines: {}, sfx: {} },
    summary: { sfxTrackId: 'noises', titleTrackId: null },
  } as unknown as AutoVideoManifest
  if (!isDeleted) await saveManifest(fs, '/film', run)
  ;({ close } = openEditor('/film', project(tracks)))
  const episodes = ORDERS.map((order, at) => ({
    n: at + 1,
    runId: `r${at + 1}`,
    order,
    projectPath: '/film',
  }))
  return {
    fs,
    bible: { ...createSeriesBible(), episodes } as unknown as ReturnType<typeof createSeriesBible>,
  }
}

/**
 * The track is none of the run's own, so the medium of the clip alone shows that the third film is
 * still there.
 */
const FILM = [track('t', [{ ...clip('c', 0, 4), mediaId: 'm' }])]

// After the name come the tracks, whether the project is gone, the prompt, and then the number,
// the replaced runs and the episodes still told. With an empty timeline r3 is replaced, two films
// remain and the next is 3. Asking for episode 2 replaces r2 and leaves out r3 as later, so one
// episode is told.
test.each([
  ['the next one', FILM, false, 'Nächste Folge', 4, [], 3],
  ['one in other words', FILM, false, 'Toni zieht aus', 4, [], 3],
  ['the last one, taken back', [], false, 'Nächste Folge', 3, ['r3'], 2],
  ['the last one, taken back, by its number', [], false, 'Folge 3: Der Käufer', 3, ['r3'], 2],
  ['the next one after the timeline was cleared', [track('noises', [])], false, 'Nächste Folge', 4, [], 3],
  ['the next one after the project was deleted', [], true, 'Nächste Folge', 4, [], 3],
  ['the second one again', FILM, false, 'Folge 2: Der Käufer kommt nachts', 2, ['r2'], 1],
  ['the first one in the same words', FILM, false, ORDERS[0]!, 1, ['r1'], 0],
] as const)('a film that is ordered as %s', async (_, tracks, isDeleted, prompt, n, replaced, told) => {
  const { fs, bible } = await series([...tracks], isDeleted)
  const brief = { ...DEFAULT_AUTO_BRIEF, prompt }
  const { episodeNo, replaces, series: before } = await placeAmong({ brief }, bible, fs)
  expect([episodeNo, replaces, before!.episodes.length]).toEqual([n, replaced, told])
})

test('the second part of something else replaces no film of a folder', async () => {
  const { fs, bible } = await series(FILM)
  // The episodes come from the folder here and the series is null, so a number in the prompt picks
  // no film and the next number, 4, is taken.
  const details = normalizeProjectDetails({ episodes: bible.episodes })
  const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Teil 2: Wale' }
  expect(await placeAmong({ brief, details }, null, fs)).toMatchObject({ episodeNo: 4, replaces: [] })
})

test('an episode that was taken back before later ones were made keeps its number', async () => {
  const { fs, bible } = await series(FILM)
  const [first, , third] = bible.episodes
  const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Folge 2: Der Käufer' }
  // The number 2 is free but below the next one, so it is kept and nothing is replaced. Episode 3
  // comes later in the story and is left out, which leaves episode 1.
  const place = await placeAmong({ brief }, { ...bible, episodes: [first!, third!] }, fs)
  expect(place).toMatchObject({ episodeNo: 2, replaces: [], series: { episodes: [{ n: 1 }] } })
})

test('the first one that is ordered again takes its own place, and its story is known to its writer', async () => {
  const { fs, bible } = await series(FILM)
  // The replaced episode is dropped from the story, so its title and summary reach the writer by
  // the separate field for a film that is made again.
  Object.assign(bible.episodes[0]!, { title: 'Mehl', summary: 'Vera backt.' })
  const reading = readingIn({ want: 'episode', episode: 1 })
  const brief = { ...DEFAULT_AUTO_BRIEF, prompt: 'Folge 1 noch mal, lustiger', reading }
  const place = await placeAmong({ brief }, bible, fs)
  expect(place).toMatchObject({ episodeNo: 1, replaces: ['r1'] })
  expect(seriesContextText(place.series, { episodeNo: 1 })).toContain('It told: Mehl: Vera backt.')
})

test('whom somebody has taken out of the folder, the series has lost as well', async () => {
  const { fs, bible } = await series(FILM)
  const cast = ['Vera', 'Toni', 'Ida'].map((name) => ({ id: name, name, kind: 'character', descriptor: '' }))
  const note = { writtenAt: '', shows: ['Vera', 'Toni'], changes: [] }
  // Who was added by hand has an id of their own there.
  const ofFolder = { n: 1, runId: 'r1', order: ORDERS[0], note: { ...note, shows: ['id-1', 'id-2'] } }
  // Toni was shown by r1 and is missing here, so he was taken out. Vera is found although her id
  // differs, and Ida stays because no film has shown her.
  const characters = [{ id: 'id-1', name: 'Vera' }]
  const details = normalizeProjectDetails({ characters, episodes: [ofFolder] })
  const [first, ...others] = bible.episodes
  const known = { ...bible, cast, episodes: [{ ...first, note }, ...others] } as unknown as typeof bible
  const place = await placeAmong({ brief: DEFAULT_AUTO_BRIEF, details }, known, fs)
  expect(place.series!.cast.map(({ name }) => name)).toEqual(['Vera', 'Ida'])
})

test('films of earlier versions, which did not note their runs, all count', async () => {
  const { fs } = await series(FILM)
  // Episodes without a run must not be compared by it: three absent ids would pass for one film,
  // and the next number would be too low.
  const details = normalizeProjectDetails({ episodes: [{ n: 1 }, { n: 2 }, { n: 3 }] })
  expect(await placeAmong({ brief: DEFAULT_AUTO_BRIEF, details }, null, fs)).toMatchObject({ episodeNo: 4 })
})

test('what is gone is offered to the writer only as such', async () => {
  const { fs, bible } = await series(FILM)
  const deed = { id: 'deed', name: 'Vertrag', kind: 'object', descriptor: 'three sheets' }
  // It was gone in their last film already.
  const objects = [{ ...deed, change: 'looks as described here' }]
  // The state in the folder replaces the change noted by the last film, and is added to the
  // descriptor in brackets.
  const details = normalizeProjectDetails({ objects: [{ name: 'Vertrag', status: { state: 'zerstört' } }] })
  const known = { ...bible, objects } as unknown as typeof bible
  const place = await placeAmong({ brief: DEFAULT_AUTO_BRIEF, details }, known, fs)
  expect(place.series!.objects).toMatchObject([{ descriptor: 'three sheets (zerstört)' }])
})

test('whom somebody has renamed or dressed anew in the folder, the series knows so as well', async () => {
  const { fs, bible } = await series(FILM)
  const cast = [
    { id: 'vera', name: 'Vera Sommer', kind: 'character', descriptor: '', change: 'red hair' },
  ] as unknown as typeof bible.cast
  // Neither id nor name equals that of the series. The entry is matched all the same, keeps the id
  // vera, and takes its name and wardrobe from here.
  const characters = [{ id: 'vera-sommer', name: 'Vera Winter', wardrobe: 'Rote Jacke' }]
  const details = normalizeProjectDetails({ characters })
  const place = await placeAmong({ brief: DEFAULT_AUTO_BRIEF, details }, { ...bible, cast }, fs)
  expect(place.series!.cast).toMatchObject([{ id: 'vera', name: 'Vera Winter', wardrobe: 'Rote Jacke' }])
})
