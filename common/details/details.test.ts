/*
 * Follows a record of project details through its life: it is normalised from loose input, patched
 * with what films tell, freed of films that are taken back, and merged with edits made by hand.
 * Most tests start from a small known record, apply one or more patches in order and compare only
 * the fields that matter. Patches name people as a model would, so much here is about who is
 * meant, and about what a film may overwrite. What a person has typed generally outlasts what a
 * film says.
 */
import { describe, expect, it } from 'vitest'
import {
  applyDetailsPatch,
  mergeEdits,
  newProjectDetails,
  normalizeProjectDetails,
  withoutFilms,
} from './index'

/**
 * Deliberately sparse, with a thread as bare text: normalising has to fill in the rest. Tests
 * share this record, so none may change it in place.
 */
const series = normalizeProjectDetails({
  title: 'Piraten',
  characters: [{ name: 'Änne Bär', skills: ['Segeln'], appearance: 'rotes Haar', firstEpisode: 1 }],
  places: [{ name: 'Hafen' }],
  openThreads: ['Wo ist die Karte?'],
})
/**
 * Patches the shared record unless another is given. The fixed time keeps results comparable. To
 * apply several patches, the result of one is passed as the details of the next.
 */
const patched = (patch: object, episode?: number, details: unknown = series) =>
  applyDetailsPatch(details, patch, { episode, now: '2026-01-01' })

describe('a record of project details', () => {
  it('is whole whatever it is made from, and stays as it is', () => {
    expect(normalizeProjectDetails({ kind: 'Style' })).toEqual(newProjectDetails())
    // Normalising twice must change nothing, as records pass through it again and again.
    expect(normalizeProjectDetails(series)).toEqual(series)
    // The id comes from the name, in lower case and without umlauts.
    expect(series.characters[0]).toMatchObject({ id: 'anne-bar', status: { state: 'lebt' } })
    expect(series.openThreads[0]).toEqual({ text: 'Wo ist die Karte?', since: null, resolvedIn: null })
  })

  it('drops what names nothing and sorts the episodes', () => {
    // The cook has no name and the relationship no content, so both go. An episode number given as
    // text is read as a number, while an empty one drops its episode rather than counting as 0.
    const details = normalizeProjectDetails({
      characters: [{ role: 'Koch' }, { name: 'Ida', relationships: [{ with: 'Jo', relation: '' }] }],
      episodes: [{ n: 3 }, { n: '1' }, { n: '' }, { n: 2 }],
    })
    expect(details.characters.map(({ name, relationships }) => [name, relationships])).toEqual([['Ida', []]])
    expect(details.episodes.map(({ n }) => n)).toEqual([1, 2, 3])
  })

  it('takes the names out of records that a model puts in the place of texts', () => {
    const [character] = normalizeProjectDetails({
      characters: [
        { name: 'Ida', skills: [{ name: 'Kochen' }, { text: 'Singen' }, { x: 1 }], role: { a: 1 } },
      ],
    }).characters
    // A record without a usable text leaves nothing behind: the third skill disappears and the
    // role becomes empty, instead of showing up as "[object Object]".
    expect(character).toMatchObject({ skills: ['Kochen', 'Singen'], role: '' })
  })
})

describe('what an episode adds', () => {
  it.each([
    ['of somebody renamed by hand', ['Toni'], [['toni', 'Antonia Sommer', 'Kann lesen.']]],
    [
      'of another one with the name that somebody had before',
      ['Antonia Sommer', 'Toni'],
      [
        ['toni', 'Antonia Sommer', 'Kann lesen.'],
        ['toni-1', 'Toni', 'Kann lesen.'],
      ],
    ],
  ])('is written down with them: %s', (_, names, known) => {
    // The id still carries the old name. "Toni" alone therefore means the renamed person, but once
    // the same patch also names that person in full, "Toni" must be somebody else and gets the id
    // "toni-1".
    const details = { characters: [{ id: 'toni', name: 'Antonia Sommer' }] }
    const told = names.map((name) => ({ name, knowledge: 'Kann lesen.' }))
    const { characters } = patched({ characters: told }, 2, details)
    expect(characters.map(({ id, name, knowledge }) => [id, name, knowledge])).toEqual(known)
  })

  it('tells a death once, and keeps who it was', () => {
    // The name matches in spite of its capitals. Neither the foreign id nor the blank appearance
    // may replace what is there, while the role, empty so far, is filled in.
    const patch = {
      characters: [
        { name: 'ÄNNE BÄR', id: 'x', role: 'Kapitänin', appearance: ' ', status: { state: 'tot' } },
      ],
    }
    const once = patched(patch, 3)
    const [character] = once.characters
    expect(character).toMatchObject({
      id: 'anne-bar',
      appearance: 'rotes Haar',
      role: 'Kapitänin',
      firstEpisode: 1,
      status: { state: 'tot', since: 3 },
    })
    // Only the death makes an entry; the new role does not.
    expect(once.chronicle).toEqual([
      { episode: 3, what: 'tod', subject: 'Änne Bär', text: 'Änne Bär: lebt → tot.' },
    ])
    // The same film may be applied again, so a second pass must neither add another entry nor move
    // the date of the death.
    const twice = patched(patch, 3, once)
    expect(twice.chronicle).toHaveLength(1)
    expect(twice.characters[0]!.status).toEqual(character!.status)
  })

  it('knows both wounds of somebody who is hurt twice, until they heal', () => {
    const hurt = (state: string, note: string) => ({
      characters: [{ name: 'Änne Bär', status: { state, note } }],
    })
    // The inner call runs first, as episode 2. The second wound adds its note, but the state
    // counts from the first one.
    const twice = patched(hurt('verletzt', 'Hinkt.'), 3, patched(hurt('verletzt', 'Trägt einen Verband.'), 2))
    expect(twice.characters[0]!.status).toMatchObject({ since: 2, note: 'Trägt einen Verband. Hinkt.' })
    // Healing clears the notes of both wounds, or they would cling to somebody healthy.
    expect(patched(hurt('lebt', ''), 4, twice).characters[0]!.status).toMatchObject({
      state: 'lebt',
      note: '',
    })
  })

  it('knows when somebody has died who came and went in one film', () => {
    // The first character is the one of the shared record; the guest comes behind.
    const [, guest] = patched({ characters: [{ name: 'Gast', status: { state: 'tot' } }] }, 3).characters
    expect(guest!.status).toMatchObject({ state: 'tot', since: 3 })
  })

  it('does not revive who died later than an episode that is made once more', () => {
    const now = (state: string) => ({ characters: [{ name: 'Änne Bär', status: { state } }] })
    // Dead since episode 3. Episode 2 then plays before the death, so what it says of the state
    // can't undo it.
    const dead = patched(now('tot'), 3)
    const states = ['lebt', 'verletzt'].map(
      (state) => patched(now(state), 2, dead).characters[0]!.status.state,
    )
    expect(states).toEqual(['tot', 'tot'])
  })

  it.each([
    ['a word that is no state', { state: 'verstorben' }, 'tot'],
    ['what models write beside everybody', { state: 'lebt', note: '' }, 'tot'],
    ['a story', { state: 'lebt', note: 'War nur untergetaucht.' }, 'lebt'],
  ])('revives the dead only with a story: %s', (_, status, expected) => {
    // Here the later episode is 4, so the order of episodes doesn't stand in the way and only the
    // note decides.
    const dead = patched({ characters: [{ name: 'Änne Bär', status: { state: 'tot' } }] }, 3)
    const after = patched({ characters: [{ name: 'Änne Bär', status }] }, 4, dead)
    expect(after.characters[0]!.status.state).toBe(expected)
  })

  it('brings new places with their first episode, and adds only new skills', () => {
    const next = patched(
      { places: [{ name: 'Insel' }], characters: [{ name: 'Änne Bär', skills: ['segeln', 'Fechten'] }] },
      2,
    )
    expect(next.places[1]).toMatchObject({ name: 'Insel', firstEpisode: 2 })
    // Only the place is new, so the known character makes no entry, even with a new skill.
    expect(next.chronicle).toEqual([
      { episode: 2, what: 'neu', subject: 'Insel', text: 'Ort kommt neu dazu.' },
    ])
    // Skills are compared without regard to case, and the spelling already there wins.
    expect(next.characters[0]!.skills).toEqual(['Segeln', 'Fechten'])
  })

  it.each([
    ['Toni Sommer', ['Toni'], 'Toni'],
    ['Kern', ['Frau Kern', 'Kern'], 'Kern'],
    ['Anna', ['Schwester der Anna'], 'Anna'],
  ])('knows %s once among the people that somebody has to do with: %s', (name, before, meant) => {
    // Gives the same character a relationship with each of the people. It is used twice: first for
    // those known before, then for the one name that has to find its match among them.
    const known = (people: string[], relation: string, details?: unknown) =>
      patched(
        {
          characters: [
            { name: 'Änne Bär', relationships: people.map((other) => ({ with: other, relation })) },
          ],
        },
        2,
        details,
      )
    const { relationships } = known([name], 'Schuldet ihr Geld.', known(before, 'Nachbarn')).characters[0]!
    // The debt marks the entry that the second patch has reached. An exact name goes before a
    // longer one containing it, and a sister of somebody is not that person.
    const told = relationships.filter(({ relation }) => relation.includes('Geld'))
    expect(told.map((other) => other.with)).toEqual([meant])
    // Counts what should be there: one entry where the name was matched, one more where it was
    // new. For "Anna" that makes two, the sister and herself.
    expect(relationships).toHaveLength(new Set([...before, meant]).size)
  })

  it('keeps events without a subject apart by their texts', () => {
    // The third text differs from the first only by case and counts as the same event, so the
    // first spelling stays.
    const chronicle = [{ text: 'Es regnet' }, { text: 'Es schneit' }, { text: 'es regnet' }]
    expect(patched({ chronicle }, 1).chronicle.map(({ text }) => text)).toEqual(['Es regnet', 'Es schneit'])
  })

  it('closes the thread that it resolves', () => {
    const [thread] = patched({ resolvedThreads: ['wo ist die karte?'] }, 5).openThreads
    expect(thread!.resolvedIn).toBe(5)
  })
})

it('has room for the newest pictures of somebody', () => {
  // Both films bring 15 pictures, more together than are kept.
  const images = (film: string) => Array.from({ length: 15 }, (_, i) => `${film}-${i}__master.png`)
  const photo = 'details_assets\\ida-1f3a5c7e__0.jpg'
  const first = patched({ characters: [{ name: 'Ida', images: [photo, ...images('a')] }] }, 1)
  const next = applyDetailsPatch(
    first,
    { characters: [{ name: 'Ida', images: images('b') }] },
    { episode: 2 },
  )
  const ida = next.characters.find(({ name }) => name === 'Ida')!
  expect(ida.images.slice(-15)).toEqual(images('b'))
  // Her own photo stays, and is found on every system.
  expect(ida.images[0]).toBe('details_assets/ida-1f3a5c7e__0.jpg')
  // Of 31 pictures 21 stay: the photo, all 15 of the newer film and five of the older one.
  expect(ida.images).toHaveLength(21)
})

it('keeps both of two films that were made at once, and all that happens to somebody', () => {
  const told = (text: string) => ({ what: 'beziehung', subject: 'Anna', text })
  const chronicle = [told('verlobt sich mit Bert'), told('bricht mit ihrer Schwester')]
  const film = (runId: string, title: string) => ({ episodes: [{ n: 2, runId, title }], chronicle })
  // The second film claims episode 2 as well, but has another run, so it moves to 3. The third
  // call replaces the first film, which keeps its number and only changes its title.
  let details = patched(film('a', 'Der Brief'), 2)
  details = patched({ episodes: [{ n: 2, runId: 'b', title: 'Die Insel' }] }, 2, details)
  details = applyDetailsPatch(details, film('a', 'Der lange Brief'), { episode: 2, replaces: ['a'] })
  expect(details.episodes.map(({ n, title }) => [n, title])).toEqual([
    [2, 'Der lange Brief'],
    [3, 'Die Insel'],
  ])
  // Both events have the same kind and subject and differ only in their texts. Neither may swallow
  // the other, and telling them again with the replaced film must not double them.
  expect(details.chronicle.filter(({ subject }) => subject === 'Anna')).toHaveLength(2)
})

/**
 * What somebody has typed about a character. Cases below that expect this whole record say that
 * the film changes nothing in it.
 */
const TYPED = {
  name: 'Anna Berger',
  appearance: 'Rotes Haar, Narbe am Kinn',
  age: '34',
  role: 'Kommissarin in Kiel',
  knowledge: 'Kennt den Täter nicht.',
}

// Each case holds what a film tells and the fields expected afterwards. News is added behind the
// old text, and what is known already is not repeated. An ordered change replaces a text only if
// it covers all of it: new hair and the same scar do, new hair alone is added. A text that would
// grow too long is left out whole, not cut.
it.each([
  [
    'a new fact',
    { appearance: 'Trägt jetzt eine Brille.' },
    { appearance: 'Rotes Haar, Narbe am Kinn. Trägt jetzt eine Brille.' },
  ],
  ['looks in English', { appearance: 'A woman of about fifty with a long plait.' }, TYPED],
  [
    'an ordered look in English',
    { isChanged: true, appearance: 'She has short black hair.' },
    { appearance: 'Rotes Haar, Narbe am Kinn. She has short black hair.' },
  ],
  ['what is known', { appearance: 'Sie hat rote Haare.', role: 'Ermittlerin' }, TYPED],
  ['all and more', { role: 'Leitende Kommissarin in Kiel' }, { role: 'Leitende Kommissarin in Kiel' }],
  [
    'news in short words',
    { appearance: 'Hat nur ein Ohr.', knowledge: 'Kennt den Täter.' },
    {
      appearance: 'Rotes Haar, Narbe am Kinn. Hat nur ein Ohr.',
      knowledge: 'Kennt den Täter nicht. Kennt den Täter.',
    },
  ],
  [
    'what was ordered to change',
    { isChanged: true, appearance: 'Schwarzes Haar, Narbe am Kinn' },
    { appearance: 'Schwarzes Haar, Narbe am Kinn' },
  ],
  [
    'half of that',
    { isChanged: true, appearance: 'Schwarze Locken.' },
    { appearance: 'Rotes Haar, Narbe am Kinn. Schwarze Locken.' },
  ],
  [
    'by a film that began before she was known',
    { isKnown: false, appearance: 'Kurzes blondes Haar.', knowledge: 'Hat einen Schlüssel.' },
    { appearance: TYPED.appearance, knowledge: 'Kennt den Täter nicht. Hat einen Schlüssel.' },
  ],
  ['a birthday', { age: '35' }, { age: '35' }],
  ['how young they once were', { age: '12' }, { age: '34' }],
  ['more than has room', { appearance: `Sie ist ${'sehr '.repeat(900)}groß.` }, TYPED],
])('adds to what was written of somebody: %s', (_, told, expected) => {
  const known = normalizeProjectDetails({ characters: [TYPED] })
  // Told by the first name only, which has to find the full one rather than create a second
  // person.
  const { characters } = patched({ characters: [{ name: 'Anna', ...told }] }, 2, known)
  expect(characters).toHaveLength(1)
  expect(characters[0]).toMatchObject({ name: 'Anna Berger', ...expected })
})

// The mark needs the model to say that the look is new. It stays off where the change was ordered,
// as the pictures of that film show the new look already.
it.each([
  ['of whom the model says so', { appearance: 'Hat jetzt ein Glasauge.', newLook: true }, true],
  ['of whom there is more to say', { appearance: 'Hat grüne Augen.' }, false],
  ['who was drawn so by its order', { appearance: 'Schwarzes Haar.', newLook: true, isChanged: true }, false],
])('has somebody drawn anew %s: %j', (_, told, isDrawnAnew) => {
  const known = normalizeProjectDetails({ characters: [{ ...TYPED, images: ['foto.jpg'] }] })
  const anna = { name: 'Anna', images: ['r2__master.png'], ...told }
  expect(patched({ characters: [anna] }, 2, known).characters[0]!.newLook).toBe(isDrawnAnew)
})

it('brings nobody back who was taken out while their film was made', () => {
  // Whoever was known when the film began but is missing from the record now has been removed
  // meanwhile. Somebody who was not known then is simply new.
  const told = {
    characters: [
      { name: 'Toni', isKnown: true },
      { name: 'Ida', isKnown: false },
    ],
  }
  expect(patched(told, 2, {}).characters.map(({ name }) => name)).toEqual(['Ida'])
})

it('keeps the year that somebody has written, whenever a film plays', () => {
  const known = normalizeProjectDetails({ world: { year: '1987' } })
  expect(patched({ world: { year: '1990' } }, 2, known).world.year).toBe('1987')
})

it('forgets what a film has told when that is taken back, and nothing else', () => {
  const film = (n: number, more: object) => ({ episodes: [{ n, runId: `r${n}`, title: `${n}` }], ...more })
  const anna = (more: object) => ({ characters: [{ name: 'Anna Berger', ...more }] })
  const known = normalizeProjectDetails({ characters: [TYPED], openThreads: ['Wer war es?'] })
  // Touches as many kinds of things as possible: text, picture, state, new places and a thread.
  // The thread is named with a dash and a suffix, and must still be found.
  const two = film(2, {
    ...anna({ appearance: 'Trägt eine Brille.', images: ['a-r2__master.png'], status: { state: 'tot' } }),
    places: [{ name: 'Hafen' }, { name: 'Turm' }],
    resolvedThreads: ['- Wer war es? (seit Folge 1)'],
  })
  const rejected = patched(two, 2, known)
  expect(rejected.openThreads[0]!.resolvedIn).toBe(2)
  const back = withoutFilms(rejected, ['r2'])
  // The time of the last change is set aside; everything else has to be as before.
  expect({ ...back, updatedAt: '' }).toEqual(known)
  // Whom a later film shows as well stays known to it.
  const three = film(3, { ...anna({ appearance: 'Hinkt links.' }), places: [{ name: 'Hafen' }] })
  // Film 3 was written on top of film 2, so its own sentence must survive while the one before it
  // is cut out. The harbour appears in both films and stays; the tower was only in the second and
  // goes.
  const later = withoutFilms(patched(three, 3, rejected), ['r2'])
  expect(later.characters[0]).toMatchObject({
    appearance: 'Rotes Haar, Narbe am Kinn. Hinkt links.',
    images: [],
    status: { state: 'lebt' },
  })
  expect(later.places.map(({ name }) => name)).toEqual(['Hafen'])
})

it('keeps who came and died in a film that is made once more, alive, until that is taken back as well', () => {
  const film = (runId: string, person: object) => ({
    episodes: [{ n: 2, runId }],
    characters: [{ name: 'Kai', ...person }],
  })
  const first = film('r2', { appearance: 'Grauer Anzug', status: { state: 'tot' } })
  const known = patched(first, 2, { characters: [TYPED] })
  // The third argument keeps somebody by id who would otherwise vanish with the film that
  // introduced them. The death is undone all the same, so that they can appear in the new version.
  const before = withoutFilms(known, ['r2'], ['kai'])
  const kai = { name: 'Kai', appearance: 'Grauer Anzug', status: { state: 'lebt' } }
  expect(before.characters[1]).toMatchObject(kai)
  // The new film says nothing of the looks, so these must come from the replaced one.
  const again = applyDetailsPatch(known, film('r3', { isKnown: true, id: 'kai' }), {
    episode: 2,
    replaces: ['r2'],
  })
  expect(again.characters[1]).toMatchObject(kai)
  // The character now belongs to the new film and goes with it, leaving only the typed one.
  expect(withoutFilms(again, ['r3']).characters).toHaveLength(1)
})

it('revives who died in a film of an earlier version, which noted no changes, when that is taken back', () => {
  const known = normalizeProjectDetails({ characters: [TYPED], openThreads: ['Wer war es?'] })
  const told = {
    episodes: [{ n: 2, runId: 'r2' }],
    characters: [{ name: 'Anna Berger', status: { state: 'tot', note: 'Stirbt im Rauch.' } }],
    openThreads: ['Wer hat gezündelt?'],
    resolvedThreads: ['Wer war es?'],
  }
  const details = patched(told, 2, known)
  // Without notes, what the film did has to be found from the rest of the record: the death is
  // undone, its new thread disappears and the resolved one is open again.
  const before = { ...details, episodes: details.episodes.map((film) => ({ ...film, note: null })) }
  expect({ ...withoutFilms(before, ['r2']), updatedAt: '' }).toEqual(known)
})

it.each([[['r2', 'r3']], [['r3', 'r2']]])(
  'knows nothing of films that are taken back one after the other: %j',
  (gone) => {
    // The number serves as episode, run and day, so each film has its own and the later one is
    // also written later.
    const film = (n: number, details: unknown, status: object, more: object) =>
      applyDetailsPatch(
        details,
        { episodes: [{ n, runId: `r${n}` }], characters: [{ name: 'Anna Berger', status }], ...more },
        { episode: n, now: `2026-01-0${n}` },
      )
    const known = normalizeProjectDetails({ characters: [TYPED] })
    const places = [{ name: 'Hafen' }]
    const two = film(
      2,
      known,
      { state: 'verletzt', note: 'Hinkt.' },
      { places, openThreads: ['Wer war es?'] },
    )
    // Builds on film 2 in three ways: the wound becomes a death, the harbour is shown again and
    // the thread opened there is resolved. Taking film 2 back first must therefore not leave any
    // of it behind once film 3 goes too.
    const three = film(3, two, { state: 'tot' }, { places, resolvedThreads: ['Wer war es?'] })
    const back = gone.reduce((details, id) => withoutFilms(details, [id]), three)
    expect({ ...back, updatedAt: '' }).toEqual(known)
  },
)

it('carries edits over to what others have written meanwhile', () => {
  // A deep copy, because the shared record is also the common starting point from which both sides
  // are compared.
  const edited = structuredClone(series)
  edited.overview.genre = 'Abenteuer'
  edited.characters[0]!.role = 'Kapitänin'
  edited.characters[0]!.appearance = 'rotes, langes Haar'
  edited.places = []
  edited.characters[0]!.images = ['foto.jpg']
  // Written by a film in the meantime, from the same starting point and without knowledge of the
  // edits.
  const latest = patched(
    {
      episodes: [{ n: 1, title: 'Anker los' }],
      places: [{ name: 'Insel' }],
      characters: [
        { name: 'Änne Bär', age: '40', images: ['film__sheet.png'], appearance: 'Trägt eine Augenklappe.' },
      ],
    },
    1,
  )
  // The order matters: where the edits began, what they became, and what is stored now. Only the
  // differences between the first two are carried over.
  const merged = mergeEdits(series, edited, latest)
  // The harbour stays deleted though the stored record still has it, and the island stays though
  // the edits never saw it. Where both sides changed the looks, the edited text comes first and
  // the film's sentence follows.
  expect(merged).toMatchObject({
    overview: { genre: 'Abenteuer' },
    episodes: [{ n: 1, title: 'Anker los' }],
    characters: [
      {
        role: 'Kapitänin',
        age: '40',
        images: ['film__sheet.png', 'foto.jpg'],
        appearance: 'rotes, langes Haar. Trägt eine Augenklappe.',
      },
    ],
    places: [{ name: 'Insel' }],
  })
})
