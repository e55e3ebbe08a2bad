/*
 * Pins down how the words of a request change an order, mostly by handing a brief and a request to
 * `asRequested` and comparing the order that comes back. The tables cover length, shape,
 * subtitles, language and kind of film, with many requests that merely mention such a word and
 * must change nothing. The later tests set up what competes with the words: fields chosen in the
 * form, the shape of the project, a voice picked before. The last two go through `orderFor`, which
 * also draws on the held order and on series stored on disk.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { stubPageStorage } from '@/making/chat/storage/testing'
import { createSeriesBible, saveSeriesBible } from '@/making/script'
import { type AutoBrief, DEFAULT_AUTO_BRIEF } from './brief'
import { changeAutoBrief } from './held'
import { asDesktopFs, filesInMemory } from './manifest/testing'
import { orderFor } from './order'
import { asRequested } from './requested'
import { inShapeOf } from './shape'

// `void` keeps the hook from returning anything, because Vitest would call a returned function as
// a teardown.
beforeEach(() => void stubPageStorage())
// Takes back the `desktopApi` that the last test puts in place, so that it does not reach into
// another one.
afterEach(() => void vi.unstubAllGlobals())

// The second column holds just the fields that the request sets; an empty one means that the order
// stays as it was. Near pairs mark the borders: “Die Mondlandung auf Englisch” is a title with a
// language, while in “Lea singt auf Englisch” the small verb shows that it is part of the plot.
// Two shapes or two languages in one request cancel each other. After a mere title, as in
// “Pizzeria Roma, 30 Sekunden, Italienisch”, only English counts as the language, since other such
// words may describe the subject.
test.each<[string, Partial<AutoBrief>]>([
  [
    'Ein 30-Sekunden-Clip über Kaffeezubereitung — schnelle Schnitte, Text-Overlays, vertikal für TikTok.',
    { targetSeconds: 30, ratioId: '9:16' },
  ],
  [
    'Erkläre in 45 Sekunden, wie Kompostieren funktioniert. Freundlicher Ton, mit Untertiteln.',
    { videoTypeId: 'explain', targetSeconds: 45, subtitles: true },
  ],
  ['Reise-Reel aus Lissabon: Sonnenaufgang, Straßenbahn', { videoTypeId: 'travel', ratioId: '9:16' }],
  ['Mach ein lustiges TikTok über Bananen', { ratioId: '9:16' }],
  ['Ein YouTube-Short über Wale', { ratioId: '9:16' }],
  ['Ein Star auf TikTok', {}],
  ['Film über ein Reel', {}],
  ['Ein Film über Wale, nicht im Hochformat', {}],
  ['Ein Film über die englische Werbung der 60er', {}],
  ['Ein Hochformat-Video über Bananen', { ratioId: '9:16' }],
  ['Ein Film über Wale im Hochformat', { ratioId: '9:16' }],
  ['Ein 9:16 Video über Wale', { ratioId: '9:16' }],
  ['Ein quadratisches Video über Wale', { ratioId: '1:1' }],
  ['Ein Video über Wale in Hochformat und Querformat', {}],
  ['Ein Hubschrauber steigt vertikal auf', {}],
  ['Ein Film über die Sucht nach TikTok', {}],
  ['Das Spiel endet 1:1', {}],
  ['Ein Film über Wale, auf Englisch', { language: 'en' }],
  ['Ein Film über Wale auf Englisch', { language: 'en' }],
  ['Doch lieber auf Englisch', { language: 'en' }],
  ['Ach nein, doch wieder auf Englisch', { language: 'en' }],
  ['Kannst du ihn auf Englisch machen?', { language: 'en' }],
  ['Mach ihn auf Englisch mit Untertiteln', { subtitles: true, language: 'en' }],
  ['Auf Englisch und nur 40 Sekunden', { targetSeconds: 40, language: 'en' }],
  ['Ein Film über Wale, Englisch, 1 Minute', { targetSeconds: 60, language: 'en' }],
  [
    'Ein Werbespot für mein Restaurant, italienisch, 20 Sekunden',
    { videoTypeId: 'advert', targetSeconds: 20 },
  ],
  ['Eine Instagram-Story über Wale', { ratioId: '9:16' }],
  ['Ein englisches Video über Wale', { language: 'en' }],
  ['Ein Video über Wale auf Englisch und mit Untertiteln', { subtitles: true, language: 'en' }],
  ['Ein Video über Wale auf Englisch im Hochformat', { ratioId: '9:16', language: 'en' }],
  ['Ein Video über Wale mit englischer Sprecherin', { language: 'en' }],
  ['Ein Video über Wale, 30 Sekunden auf Englisch', { targetSeconds: 30, language: 'en' }],
  ['Rezept für Pfannkuchen auf Englisch', { videoTypeId: 'lesson', language: 'en' }],
  ['Ein Video über Wale mit Musik und Untertiteln', { subtitles: true }],
  ['Ein Video über Wale als Reel', { ratioId: '9:16' }],
  ['Lea wird als TikTok-Star berühmt', {}],
  ['Make a video about whales in Spanish', { language: 'es' }],
  ['Make a video about whales', { language: 'en' }],
  ['Explain why stars die', { language: 'en', videoTypeId: 'explain' }],
  ['Fais une vidéo sur les baleines', { language: 'fr' }],
  ['Film über Wale - 30 Sek - englisch - vertikal', { targetSeconds: 30, ratioId: '9:16', language: 'en' }],
  [
    'Video über Wale:\n- 30 Sekunden\n- Englisch\n- Untertitel',
    { targetSeconds: 30, subtitles: true, language: 'en' },
  ],
  ['Ein Video über Wale.\n1 Minute\nSprache: Englisch', { targetSeconds: 60, language: 'en' }],
  ['Ein Video über Wale. Der Sprecher soll Englisch sprechen.', { language: 'en' }],
  ['Ein Video über Wale, englische Sprecherin', { language: 'en' }],
  ['Wale, 30 Sekunden, hochkant, englisch', { targetSeconds: 30, ratioId: '9:16', language: 'en' }],
  ['Wale\nUntertitel: nein', { subtitles: false }],
  ['Die Untertitel auf Englisch', {}],
  ['Werbung für Sprachkurse\n- Englisch\n- Spanisch', { videoTypeId: 'advert' }],
  ['Pizzeria Roma, 30 Sekunden, Italienisch', { targetSeconds: 30 }],
  ['Werbung für unser Restaurant\nItalienisch\nGemütlich', { videoTypeId: 'advert' }],
  ['Es soll auf Englisch sein', { language: 'en' }],
  ['Ändere die Sprache auf Englisch', { language: 'en' }],
  ['Ändere die Länge auf 30 Sekunden', { targetSeconds: 30 }],
  ['Die Mondlandung auf Englisch', { language: 'en' }],
  ['Lea singt auf Englisch', {}],
  ['Ein Film über einen Jungen. Er soll Englisch lernen.', {}],
  ['The Walking Dead in 30 Sekunden erklärt', { videoTypeId: 'explain', targetSeconds: 30 }],
  ['Make-up-Tutorial für Anfänger', { videoTypeId: 'lesson' }],
  ['Ein Film über einen Jungen, der auf Englisch träumt', {}],
  ['Ein Junge lernt ein Lied auf Englisch', {}],
  ['Ein Film über den englischen Garten', {}],
])('“%s” orders %j', (request, said) => {
  const { chosen, ...order } = asRequested(DEFAULT_AUTO_BRIEF, request)
  // Compares the whole order, so a field that changes without being asked for fails the test too.
  expect(order).toEqual({ ...DEFAULT_AUTO_BRIEF, ...said })
  // The order of the keys counts here. A language guessed from the wording comes before the kind
  // of film, as in “Explain why stars die”; one that is named outright comes after length, shape
  // and subtitles.
  expect(chosen?.fields).toEqual(Object.keys(said))
})

test('an upright film can be turned back', () => {
  const upright = { ...DEFAULT_AUTO_BRIEF, ratioId: '9:16' }
  // The usual shape is set like any other when it is named: “Doch” and “wieder” may stand before
  // “quer”, and the upright shape of the brief gives way.
  expect(asRequested(upright, 'Doch wieder quer').ratioId).toBe('16:9')
})

// A third column gives the kind that the brief had before; without it that is “story”. So “story”
// as the result of a row with two columns may also mean that no kind was recognised. The rows with
// a third column tell this apart: “Erzähl eine Geschichte über einen Fuchs” turns an advert into a
// story, yet the same words about Anna leave a series what it is.
test.each([
  ['Mach eine Werbung für mein Chiliöl, 15 Sekunden', 'advert'],
  ['Erstelle für meinen Salon in Köln einen witzigen Werbespot', 'advert'],
  ['Produktvorstellung für meine neue Kerzenkollektion', 'advert'],
  ['Make a 15 second ad for my bakery', 'advert'],
  ['Mach ein Erklärvideo über Photosynthese', 'explain'],
  ['Kannst du mir bitte ein Erklärvideo über Magneten machen?', 'explain'],
  ['Hey, mach mal einen Werbespot für mein Café', 'advert'],
  ['15 sek Werbung für Limo', 'advert'],
  ['Kannst du mir erklären, wie Magneten funktionieren?', 'explain'],
  ['Zeig, wie man Brot backt', 'lesson'],
  ['Mach ein Video darüber, wie man Brot backt', 'lesson'],
  ['Ein Film über einen Vater, der zeigt, wie man Brot backt', 'story'],
  ['Warum haben Zebras Streifen?', 'explain'],
  ['Zeig mir in 30 Sekunden, wie man Carbonara kocht', 'lesson'],
  ['Rezept für Pfannkuchen', 'lesson'],
  ['Naturdoku über Füchse im Winter', 'naturedoc'],
  ['Eine Doku über die Berliner Mauer', 'doc'],
  ['Ein Vlog über meinen ersten Marathon', 'vlog'],
  ['Doch lieber als Erklärvideo', 'explain'],
  ['Eine Serie über zwei Schwestern', 'series'],
  ['Mach die nächste Folge', 'series'],
  ['Folge 2: Der Ofen brennt', 'series'],
  ['Eine Serie von Einbrüchen erschüttert die Stadt', 'story'],
  ['Mach ein Video über Werbung', 'story'],
  ['Mach ein Video, in dem ein Mann einen Werbespot dreht', 'story'],
  ['Ein Mann dreht einen Werbespot', 'story'],
  ['Meine Bewerbung als Koch', 'story'],
  ['Wie ich meinen Mann kennenlernte', 'story'],
  ['Ohne Werbung', 'story'],
  ['Erzähl eine Geschichte über einen Fuchs', 'story', 'advert'],
  ['Erzähl eine Geschichte über Anna', 'series', 'series'],
  ['Warum haben Zebras Streifen?', 'doc', 'doc'],
  ['Mach ein Video über die Geschichte Roms', 'doc', 'doc'],
  ['Mach die Geschichte trauriger', 'vlog', 'vlog'],
])('“%s” orders a film of the kind %s', (request, kind, videoTypeId = 'story') => {
  expect(asRequested({ ...DEFAULT_AUTO_BRIEF, videoTypeId }, request).videoTypeId).toBe(kind)
})

test('a question that changes an order leaves its kind of film', () => {
  const ordered = { ...DEFAULT_AUTO_BRIEF, prompt: 'Ein Film über einen Hund' }
  // The brief has a prompt already, so the question is a change to that film and not a wish for an
  // explanation. A kind that is named still counts, as the next line shows.
  expect(asRequested(ordered, 'Wie wäre es mit einer Katze?').videoTypeId).toBe('story')
  expect(asRequested(ordered, 'Lieber als Werbung').videoTypeId).toBe('advert')
})

test('“ohne Untertitel” counts also where the form has them', () => {
  // The refusal has to arrive as `false`; were the field just left out, the `true` of the form
  // would remain.
  expect(asRequested({ ...DEFAULT_AUTO_BRIEF, subtitles: true }, 'Wale, ohne Untertitel').subtitles).toBe(
    false,
  )
})

test('a film beside clips that are there has their shape, unless another one was chosen for it', () => {
  const upright = { ...project([track('v', [clip('a', 0, 4)])]) }
  // 1080 by 1920 is 9:16, which differs from the usual 16:9, so the result shows where the shape
  // came from.
  upright.canvasSettings = { ...upright.canvasSettings, width: 1080, height: 1920 }
  const shapeFor = (brief: AutoBrief) => asRequested(brief, 'Ein Film über Wale', upright).ratioId
  expect(shapeFor(DEFAULT_AUTO_BRIEF)).toBe('9:16')
  // A choice that names no request counts for the one at hand. The field is therefore protected,
  // although its value is the usual shape and the clips are upright.
  expect(shapeFor({ ...DEFAULT_AUTO_BRIEF, chosen: { fields: ['ratioId'] } })).toBe('16:9')
})

test('a film for an empty project that was made upright is upright, unless something else was said', () => {
  const empty = project([])
  const upright = { ...empty, canvasSettings: { ...empty.canvasSettings, width: 1080, height: 1920 } }
  // The brief takes on the shape of the project first, and only then is the request read. The
  // order matters: a shape that `asRequested` takes from the project itself is applied last and
  // would beat the words “im Querformat”.
  const shapeFor = (brief: AutoBrief, request: string) =>
    asRequested(inShapeOf(upright, brief), request, upright).ratioId
  expect(shapeFor(DEFAULT_AUTO_BRIEF, 'Ein Film über Wale')).toBe('9:16')
  expect(shapeFor(DEFAULT_AUTO_BRIEF, 'Ein Film über Wale im Querformat')).toBe('16:9')
  // A usual shape that was chosen on purpose is not replaced by that of the canvas.
  expect(shapeFor({ ...DEFAULT_AUTO_BRIEF, chosen: { fields: ['ratioId'] } }, 'Wale')).toBe('16:9')
})

test('who wants another language or voice doesn’t hear the one that was chosen before', () => {
  const brief = { ...DEFAULT_AUTO_BRIEF, voiceId: 'anna', voiceProvider: 'piper' }
  // The voice goes because the language changes from German to English, even though the request
  // says nothing of a voice.
  expect(asRequested(brief, 'Ein Film über Wale, auf Englisch').voiceId).toBeNull()
  // Naming the language that the brief has already is no change, so the voice stays.
  expect(asRequested(brief, 'Ein Film über Wale, auf Deutsch').voiceId).toBe('anna')
  expect(asRequested(brief, 'Ein Film über Wale mit einer Männerstimme').voiceId).toBeNull()
  expect(asRequested(brief, 'Wale, männliche Stimme').voiceId).toBeNull()
  expect(asRequested(brief, 'Wale\nSprecher: Mann').voiceId).toBeNull()
  // Speaking of the speaker is not enough; only the wish for another voice drops the one that is
  // set.
  expect(asRequested(brief, 'Die Sprecherin soll langsamer reden').voiceId).toBe('anna')
  // `as const` keeps the field names as literals; without it they would widen to `string[]` and no
  // longer fit the brief.
  const heard = { ...brief, chosen: { fields: ['voiceId'] as const } }
  expect(asRequested(heard, 'Ein Film über Wale mit einer Männerstimme').voiceId).toBe('anna')
  const chosen = { ...brief, chosen: { fields: ['language'] as const } }
  // The English wording alone would order English, but a language chosen in the form is stronger
  // than that guess.
  expect(asRequested(chosen, 'Make a video about whales').language).toBe('de')
})

test('what was chosen for one film gives way to the words of the next request, and stays without any', async () => {
  // The request in this test asks for 30 seconds upright, so both chosen fields contradict it and
  // the result shows which side has won.
  changeAutoBrief({ targetSeconds: 90, chosen: { fields: ['targetSeconds', 'ratioId'] } })
  const request = 'Ein 30-Sekunden-Clip im Hochformat'
  // Also when it is ordered once more, with another engine.
  for (const _ of [1, 2])
    expect(await orderFor(request)).toMatchObject({ targetSeconds: 90, ratioId: '16:9' })
  // Two more words make it another request. A choice that belongs to a different request protects
  // nothing, so 30 seconds and 9:16 get through.
  expect(await orderFor(`${request} über Wale`)).toMatchObject({ targetSeconds: 30, ratioId: '9:16' })
  // The 30 seconds and the upright shape of the request before have not been kept: with nothing
  // said, the values of the form are back.
  expect(await orderFor('Ein Film über Wale')).toMatchObject({ targetSeconds: 90, ratioId: '16:9' })
})

test('the next episode in the folder of a series is one, and a film there that is none stays so', async () => {
  const { fs } = filesInMemory()
  // `getPath` answers with the same folder that the series is saved in below; otherwise the series
  // would not be found.
  vi.stubGlobal('desktopApi', { fs: asDesktopFs(fs), system: { getPath: async () => '/data' } })
  // The series is stored under “folder-f” while the project folder has the id “f”; the prefix is
  // what ties the two together.
  await saveSeriesBible(fs, '/data', createSeriesBible({ id: 'folder-f' }))
  const kindOf = async (request: string, id: string) => {
    // The folder is of the kind “series” in each call, so differing results come from the request
    // and from whether a series is stored for that id.
    const projectFolder = { id, name: 'Bäckerei', path: `/${id}`, kind: 'series' }
    return (await orderFor(request, { ...DEFAULT_AUTO_BRIEF, projectFolder })).videoTypeId
  }
  expect(await kindOf('Nächste Folge: Der Käufer kommt', 'f')).toBe('series')
  // Lying in the folder of a series does not make a film an episode; the request has to say so.
  expect(await kindOf('Ein Film über Füchse', 'f')).toBe('story')
  // No series is stored for this folder, so there is none that a next episode could continue, and
  // the kind stays.
  expect(await kindOf('Nächste Folge: Der Käufer kommt', 'narrated')).toBe('story')
  // A first episode needs no stored series, since it is the one that begins it.
  expect(await kindOf('Folge 1: Anna zieht ein', 'new')).toBe('series')
})
