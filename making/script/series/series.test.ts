/*
 * Checks which prompts ask for a further episode, how an episode goes into a series bible, what
 * the next episode is told of it, and how a series is stored, listed and picked. Many tests grow a
 * bible through the helper episode, which turns a small model answer into a storyboard and adds
 * it; since addEpisodeToSeries returns a bible, such calls can be nested. The storage tests work
 * on a Map in place of a disk, and swap one of its functions to bring about a failure.
 */
import { expect, test, vi } from 'vitest'
import { withoutFilms } from '@/common/details'
import { parseEntities, storyboardFromModel } from '../storyboard'
import { contentWords } from '../words/sameness'
import { addEpisodeToSeries, createSeriesBible, episodeNumberOf, type SeriesBible } from './bible'
import { seriesContextText, stillOpen } from './context'
import { listSeries, loadSeriesBible, pickSeriesForPrompt, saveSeriesBible, seriesFilePath } from './files'
import { inheritSeriesEntities, seriesCastFaults } from './inherit'
import { normalizeEpisodeRecord } from './record'
import { detectEpisodeRequest } from './request'

/**
 * The Map is handed out together with the functions that work on it, so a test can plant or read
 * raw text without going through the code it checks.
 */
function memoryFiles() {
  const content = new Map<string, string>()
  return {
    content,
    exists: async (path: string) => content.has(path),
    // For an unknown path the Map gives undefined, which TextEncoder encodes as no bytes: a
    // missing file reads as an empty one here and doesn't fail.
    readFile: async (path: string) => new TextEncoder().encode(content.get(path)),
    writeFile: async (path: string, text: string) => {
      content.set(path, text)
    },
    mkdir: async () => {},
  }
}

// "Folge 123" is null because one or two digits must not be followed by another: 12 is refused for
// the 3 behind it, and 1 for the 2. "Der dritte Teil" is the second entry of the ordinals, index
// 1, and gives 1 + 2 = 3. "Zeig im ersten Teil 3 Leute" fails at "im", which may not stand among
// the words before the request.
test.each([
  ['Mach Folge 2', { episodeNo: 2 }],
  ['teil #3 bitte', { episodeNo: 3 }],
  ['Episode Nr. 4', { episodeNo: 4 }],
  ['der dritte Teil', { episodeNo: 3 }],
  ['Teil zwei', { episodeNo: 2 }],
  ['Folge 12', { episodeNo: 12 }],
  ['folge 1', null],
  ['Folge 123', null],
  ['Wie geht es weiter?', { episodeNo: null }],
  ['Fortsetzung bitte', { episodeNo: null }],
  ['the next episode', { episodeNo: null }],
  ['Ein Film über Teilchen', null],
  ['Die 2. Folge', { episodeNo: 2 }],
  ['Mach noch eine Folge, in der Anna heiratet', { episodeNo: null }],
  ['2. Teil bitte', { episodeNo: 2 }],
  ['In Folge 3 soll Anna heiraten', { episodeNo: 3 }],
  ['Wie geht die Geschichte weiter?', { episodeNo: null }],
  ['Kannst du mir bitte die nächste Folge machen?', { episodeNo: null }],
  ['Zwei Schwestern erben einen Hof. Im ersten Teil streiten sie, im zweiten Teil nicht.', null],
  ['Zwei Schwestern, die im ersten Teil streiten und sich im zweiten Teil versöhnen', null],
  ['Zeig im ersten Teil 3 Leute', null],
  ['Trailer für meinen Kanal: neue Folge jede Woche', null],
  ['One continuous drone shot', null],
  ['Mach eine Fortsetzung', { episodeNo: null }],
  ['Eine Serie über eine Frau, die ihr Studium fortsetzen will', null],
  ['Eine Serie darüber, wie es nach dem Abitur weitergeht', null],
  ['Die nächste Folge'.normalize('NFD'), { episodeNo: null }],
])('"%s" asks for %j', (prompt, request) => {
  // The two kinds of null differ: { episodeNo: null } is a further episode without a number, plain
  // null is something new.
  expect(detectEpisodeRequest(prompt)).toEqual(request)
})

/**
 * Written with the snake_case keys of a model's answer. The helpers below give this same record to
 * the episodes they add, so its open thread and its planted key are what a later test has to
 * close.
 */
const record = normalizeEpisodeRecord({
  summary: 'Ida findet den Brief.',
  end_state: { characters: { ida: 'weiß alles' }, places: { hall: 'das Fenster ist offen' } },
  open_threads: ['Wer schrieb den Brief?'],
  planted: ['ein Schlüssel'],
})
const ida = {
  id: 'ida',
  kind: 'character',
  name: 'Ida',
  descriptor: 'rote Haare',
  wardrobe: 'grüner Mantel',
  voice: 'she',
}

/**
 * The title serves as runId too, which lets tests name an episode by its title when they replace
 * it or take it back. What is in more is spread last and can override the record.
 */
function episode(
  bible: SeriesBible,
  title: string,
  episodeNo?: number,
  more: Partial<Parameters<typeof addEpisodeToSeries>[1]> = {},
) {
  const { storyboard } = storyboardFromModel(
    {
      title,
      entities: [ida],
      spine: { hook: 'Die Tür geht auf' },
      scenes: [{ shots: [{ action: 'Ida dreht sich' }] }],
    },
    { brief: { episodeNo } },
  )
  return addEpisodeToSeries(bible, { runId: title, storyboard: storyboard!, record, ...more })
}

test('an episode has the number it was ordered with, in the story so far and in the series', () => {
  const one = episode(createSeriesBible({ premise: 'Ein Haus' }), 'Der Brief')
  expect(one).toMatchObject({ title: 'Der Brief', cast: [{ id: 'ida' }], episodes: [{ n: 1 }] })
  // The bible was made without a title, so the series bears that of its first episode. Without an
  // episodeNo the text counts on: one episode is there, so this is number 2.
  expect(seriesContextText(one).split('\n')[0]).toBe(
    'THIS IS EPISODE 2 OF THE SERIES "Der Brief" — Ein Haus.',
  )
  expect(seriesContextText(one, { episodeNo: 5 })).toContain('THIS IS EPISODE 5')
  expect(seriesContextText(one, { cast: false })).not.toContain('grüner Mantel')
  // No storyboard here has an entity for the hall. It is known from the end_state of the record
  // alone, so its id stands where a name would.
  expect(seriesContextText(one)).toContain('  hall (place): das Fenster ist offen')
  const five = episode(one, 'Später', 5)
  expect(five.episodes.map(({ n }) => n)).toEqual([1, 5])
  // The next number follows from the 5, not from the count: two episodes would otherwise make the
  // next one number 3.
  expect(episodeNumberOf(five)).toBe(6)
  // Of two that were made at once, the second one is the next.
  expect(episode(five, 'Zugleich', 5).episodes.map(({ n }) => n)).toEqual([1, 5, 6])
})

test('a series keeps its name when its first episode is made once more', () => {
  const one = episode(createSeriesBible(), 'Der Brief')
  // The runId in replaces names the episode that gives way, so one row is left instead of two,
  // while the series itself isn't renamed after the new one.
  const again = episode(one, 'Der lustige Brief', 1, { replaces: ['Der Brief'], known: one })
  expect([again.title, again.episodes.map(({ title }) => title)]).toEqual([
    'Der Brief',
    ['Der lustige Brief'],
  ])
})

test('after an episode that was ordered in English, a German series goes on in German', () => {
  const after = (bible: SeriesBible, title: string, language: string) => {
    const scenes = [{ shots: [{ action: 'Ida geht' }] }]
    const { storyboard } = storyboardFromModel({ title, scenes }, { brief: { language } })
    return addEpisodeToSeries(bible, { runId: title, storyboard: storyboard!, record })
  }
  // The inner call adds the German episode first, the outer one the English; the language of the
  // first has to survive the second.
  expect(after(after(createSeriesBible(), 'Eins', 'de'), 'Two', 'en').language).toBe('de')
})

test('a question of a series closes with the episode that answers it, and opens when that is taken back', () => {
  const one = episode(createSeriesBible(), 'Eins')
  // The order counts, since resolved points into this list: "1. Wer schrieb den Brief?" closes the
  // first by number and text, the bare 2 closes the key.
  const open = ['Wer schrieb den Brief?', 'ein Schlüssel']
  const told = {
    summary: 'Bo gesteht.',
    open_threads: ['Wo ist Bo?'],
    resolved: ['1. Wer schrieb den Brief?', 2],
  }
  const two = addEpisodeToSeries(one, {
    runId: 'Zwei',
    storyboard: storyboardFromModel({ title: 'Zwei', scenes: [{ shots: [{ action: 'Bo geht' }] }] })
      .storyboard!,
    record: normalizeEpisodeRecord(told, open),
  })
  // Both entries of the first episode are closed, and the second brings a question of its own, so
  // just that one is left.
  expect([stillOpen(two, 'openThreads'), stillOpen(two, 'planted')]).toEqual([['Wo ist Bo?'], []])
  expect(seriesContextText(two)).not.toContain('Wer schrieb den Brief?')
  // Closing a question must not delete it. Without the film that answered it the question is open
  // again, and "Wo ist Bo?" goes with the film that asked it.
  expect(stillOpen(withoutFilms(two, ['Zwei']), 'openThreads')).toEqual(['Wer schrieb den Brief?'])
})

test('people who return look as they did, and the series follows them', () => {
  const bible = episode(createSeriesBible(), 'Der Brief')
  // Three cases: a known name in another case and under another id, a known name that belongs to
  // another kind, and a name that is new to the series.
  const entities = parseEntities(
    [
      { id: 'x', kind: 'character', name: 'ida', descriptor: 'blond' },
      { id: 'ida_2', kind: 'environment', name: 'Ida', descriptor: 'Ein Boot' },
      { id: 'bo', kind: 'character', name: 'Bo', descriptor: 'neu' },
    ],
    [],
  )
  const { entities: settled } = inheritSeriesEntities(entities, bible)
  expect(settled[0]).toMatchObject({
    id: 'ida',
    name: 'Ida',
    descriptor: 'rote Haare',
    wardrobe: 'grüner Mantel',
  })
  // A change marks a new look as meant, so "blond" stays, while the coat, which isn't given here,
  // still comes from the series. This starts from entities[0] again and so needs the first call to
  // have left its input as it was.
  const [changed] = inheritSeriesEntities([{ ...entities[0]!, change: 'blond' }], bible).entities
  expect(changed).toMatchObject({ id: 'ida', descriptor: 'blond', wardrobe: 'grüner Mantel' })
  expect(settled[1]!.descriptor).toBe('Ein Boot')
  // The hook differs from "Die Tür geht auf" in its capitals and a double space, and must still be
  // found to be the same.
  const spine = { cast: [{ name: 'Bo' }], hook: 'die  Tür geht AUF' }
  expect(seriesCastFaults(spine, settled, bible)).toEqual([
    expect.stringContaining('No one from the cast so far'),
    expect.stringContaining("previous episode's hook again"),
  ])
  expect(seriesCastFaults({ cast: [{ name: 'Ida' }] }, settled, bible)).toEqual([])
})

test("who pauses is not forgotten, and a new place has no old one's id", () => {
  const kitchen = { id: 'kitchen', kind: 'environment', name: 'Annas Küche', descriptor: 'blau' }
  const withPlace = { ...createSeriesBible(), places: parseEntities([kitchen], []) }
  // The kitchen is in neither storyboard, yet two episodes later the series must still have it.
  const bible = episode(episode(withPlace, 'Eins'), 'Zwei')
  expect(bible.places.map(({ name }) => name)).toEqual(['Annas Küche'])
  const other = parseEntities([{ ...kitchen, name: 'Küche der Burg', descriptor: 'grau' }], [])
  // The id "kitchen" is taken by a place with another name and another look, so the newcomer gets
  // a new id. The map ids leads from the old id to the new one, for whatever still refers to it.
  const { entities, ids } = inheritSeriesEntities(other, bible)
  expect(entities[0]).toMatchObject({ id: 'kitchen_2', name: 'Küche der Burg' })
  expect(ids.get('kitchen')).toBe('kitchen_2')
  // Here the name alone differs, while id and descriptor are those of the known kitchen: it is the
  // same place and gets its old name back.
  const translated = parseEntities([{ ...kitchen, name: "Anna's Place" }], [])
  expect(inheritSeriesEntities(translated, bible).entities[0]).toMatchObject({ name: 'Annas Küche' })
})

test('a series is found again, once in the list and the newest first', async () => {
  const files = memoryFiles()
  // The slash and the space in the id must survive being stored: the series has to be found under
  // exactly this id.
  const [a, b] = [
    createSeriesBible({ id: 'a/b c', title: 'Haus am See' }),
    createSeriesBible({ title: 'Der Turm' }),
  ]
  // A date long past makes this the older one, although it is saved once more after the other.
  a.updatedAt = '2020'
  a.cast = parseEntities([{ kind: 'character', name: 'Jan Keller', descriptor: 'a' }], [])
  // Three saves run at once, two of them of the same series: no row may get lost and none may be
  // doubled. The folder is given as "/u//" here and as "/u" below, and both must lead to the same
  // files.
  await Promise.all([a, b, a].map((bible) => saveSeriesBible(files, '/u//', bible)))
  expect(await loadSeriesBible(files, '/u', 'a/b c')).toMatchObject({ title: 'Haus am See' })
  const rows = await listSeries(files, '/u')
  expect(rows.map(({ title }) => title)).toEqual(['Der Turm', 'Haus am See'])
  const split = (text: string) => text.toLowerCase().split(' ')
  expect(pickSeriesForPrompt('am see', rows, split)).toMatchObject({
    row: { id: 'a/b c' },
    chosenBy: 'title',
  })
  // "mehr" is in no title and no name, so nothing but the date is left to choose by.
  expect(pickSeriesForPrompt('mehr', rows, split)).toMatchObject({ row: { id: b.id }, chosenBy: 'newest' })
  // Short words say nothing by themselves, and some computers write "ä" as two signs.
  const named = ['Der Turm', 'Die WG', 'Bäckerei'.normalize('NFD')].map((title) => ({ ...rows[0]!, title }))
  // The rows are copies of one row and differ in their titles alone. The title found is normalised
  // before it is compared, since its row still has the "ä" as two signs.
  for (const title of ['Die WG', 'Bäckerei'])
    expect(pickSeriesForPrompt(`Nächste Folge: ${title}`, named, contentWords)?.row.title?.normalize()).toBe(
      title,
    )
  // The newest has nobody of that name; a list of an older version doesn't know who plays where.
  const written = JSON.parse(files.content.get('/u/autovideo/series/index.json')!)
  // With people gone from the index, "Jan" can be found only if listSeries gets the names from
  // elsewhere. The first name is enough, although the cast says "Jan Keller".
  for (const row of written.series) delete row.people
  files.content.set('/u/autovideo/series/index.json', JSON.stringify(written))
  expect(pickSeriesForPrompt('Jan hat jetzt einen Bart', await listSeries(files, '/u'), split)).toMatchObject(
    {
      row: { id: 'a/b c' },
      chosenBy: 'people',
    },
  )
  // Two series that are made at once: each goes on in its own language.
  const spoken = rows.map((row) => ({ ...row, language: row.id === b.id ? 'fr' : 'de' }))
  // The other series is newer but French; the language in the last argument outweighs the date.
  expect(pickSeriesForPrompt('mehr', spoken, split, 'de')).toMatchObject({ row: { id: 'a/b c' } })
})

test.each([
  ['damaged', '{"version": 1, "epis', 'ist beschädigt'],
  ['newer', '{"version": 2, "episodes": []}', 'neueren Version'],
])('a %s series is set aside and named, and nothing is written over it', async (_, text, reason) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const files = memoryFiles()
  // Put straight into the Map, so that the text is on the disk before any of the series code has
  // run.
  files.content.set(seriesFilePath('/u', 's'), text)
  const notices: string[] = []
  expect(await loadSeriesBible(files, '/u', 's', { onNotice: (notice) => notices.push(notice) })).toBeNull()
  await saveSeriesBible(files, '/u', createSeriesBible({ id: 's' }))
  // The entries are pairs of path and text. There may be one ".old" file and no second, its text
  // must be unchanged to the letter, and the notice must name its path.
  const [aside, ...more] = [...files.content].filter(([path]) => path.endsWith('.old'))
  expect(more).toEqual([])
  expect(aside![1]).toBe(text)
  expect(notices[0]).toContain(reason)
  expect(notices[0]).toContain(aside![0])
  expect(await loadSeriesBible(files, '/u', 's')).toMatchObject({ id: 's' })
})

test('a series that cannot be read for a moment is not written over', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const files = memoryFiles()
  await saveSeriesBible(files, '/u', createSeriesBible({ id: 's', title: 'Der Turm' }))
  // This shares the Map with files, so the series exists, but reading it gives null. Saving must
  // then answer false, as it cannot know what it would write over.
  const locked = { ...files, readFile: async () => null }
  expect(await saveSeriesBible(locked, '/u', createSeriesBible({ id: 's' }))).toBe(false)
  // Read through the working functions again, to see that the title stored first is still there.
  expect(await loadSeriesBible(files, '/u', 's')).toMatchObject({ title: 'Der Turm' })
})

test('a write that the host refuses is no success', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The spread keeps the other functions and replaces one. The rejection has to come out of
  // saveSeriesBible as false and not as an error.
  const files = { ...memoryFiles(), writeFile: () => Promise.reject(new Error('voll')) }
  expect(await saveSeriesBible(files, '/u', createSeriesBible())).toBe(false)
})
