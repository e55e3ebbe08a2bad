import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { editorReducer } from '@/common/editing'
import { styleById } from '@/common/generation'
import { READING_PROMPT } from '@/making/chat/reading'
import type { RunControl, RunIo } from '@/making/runs'
import { allLines, allShots } from '@/making/script'
import { ADVERT, BAKERY, sampleAnswer, ZEBRA } from '@/platform/standins/llm/samples'
import { plannedShots } from '../facts'
import { loadManifest, shotsByMedium } from '../manifest'
import { asDesktopFs, filesInMemory } from '../manifest/testing'
import { readShot } from '../prompts/seen'
import { shotExpectation } from '../sheets/judge/expectation'
import { changeEngine } from './otherEngine'
import { runRework } from './rework'
import { importer, makeFilm, ordered } from './testing'

vi.mock('./server', () => ({ startLocalServer: async () => {} }))
vi.mock('@/making/world/proxy', async (original) => ({
  ...(await original<object>()),
  initKeyStatus: async () => {},
}))

beforeEach(() => void vi.stubGlobal('desktopApi', importer()))
afterEach(() => void vi.unstubAllGlobals())

const film = (order: Parameters<typeof ordered>[0]) =>
  ordered({ ...BAKERY.brief, engineId: 'ltx-2.5-local', ...order })
const make = async (from: ReturnType<typeof film>) => {
  const { orders } = await makeFilm(from, (request) => sampleAnswer(BAKERY, request))
  return orders.filter((order) => order.startsWith('clip '))
}
type Made = Pick<Awaited<ReturnType<typeof makeFilm>>, 'state' | 'world'>
const rework = ({ state, world }: Made, shotId: string, note: string, more = {}) =>
  runRework({
    ...more,
    projectPath: '/projects/film',
    manifest: state,
    shotId,
    note,
    io: {
      nextMsgId: () => 'm',
      pushMessage() {},
      patchMessage() {},
      awaitApproval: async () => true,
    } as unknown as RunIo,
    ctl: { signal: new AbortController().signal, setLabel() {}, setStatus() {} } as unknown as RunControl,
    createDeps: async () => world,
  })

test.each([
  ['what its script says', {}, 'music: one low string'],
  ['none, as the chat was told', { musicWord: '' }, null],
  ['what was named', { musicWord: 'Jazz' }, 'music: Jazz'],
])('a film whose clips bring their own sound has this music: %s', async (_, order, music) => {
  const clips = await make(film(order))
  expect(clips).toHaveLength(14)
  for (const clip of clips)
    if (music) expect(clip).toContain(music)
    else expect(clip).not.toContain('music:')
})

test('what the model reads in an order once it is loaded still counts', async () => {
  const { film: whole, state } = await makeFilm(film({ reading: null }), (request) =>
    request.messages[0]?.content === READING_PROMPT
      ? '{"want": "film", "music": "none", "format": "9:16"}'
      : sampleAnswer(BAKERY, request),
  )
  expect(state.storyboard?.music?.present).toBe(false)
  expect(whole.canvasSettings).toMatchObject({ width: 1080, height: 1920 })
})

const lookOf = (style: string) => styleById(style)!.bible.look.split(',')[0]!

test.each([
  ['an anime', 'hand-drawn anime', 6],
  ['a video game', 'open-world video game', 6],
  ['a film noir', 'black and white crime film', 6],
  ['a silent film', lookOf('silentfilm'), 6],
  ['a film in two colours', lookOf('duotone'), 6],
  ['a filmed night, which only the place has', 'night drama, oven light', 1],
])('before the clips are made, the sheets have the look of %s', async (_, look, count) => {
  const { orders } = await makeFilm(film({ pipeline: 'advanced' }), (request) => {
    const text = sampleAnswer(BAKERY, request)
    if (!text?.includes('"style_bible"')) return text
    const outline = JSON.parse(text)
    return JSON.stringify({ ...outline, style_bible: { ...outline.style_bible, look } })
  })
  const sheets = orders.filter((order) => order.includes('REFERENCE'))
  expect(sheets).toHaveLength(6)
  expect(sheets.filter((sheet) => sheet.includes(look))).toHaveLength(count)
  // All but the place, which has the whole look.
  const photographs = sheets.filter((sheet) => sheet.includes('A photograph, not drawn'))
  expect(photographs).toHaveLength(count === 1 ? 5 : 0)
})

test('animals are drawn as such, and their pictures not taken for faulty because no person is in them', async () => {
  const from = ordered({ ...ZEBRA.brief, engineId: 'ltx-2.5-local', pipeline: 'advanced' })
  const { orders, state } = await makeFilm(from, (request) => sampleAnswer(ZEBRA, request))
  const [zebra, ...others] = orders.filter((order) => order.includes('CHARACTER REFERENCE SHEET'))
  expect(zebra).toContain('ONE animal: Zebra')
  expect(zebra).not.toMatch(/arms|clothes/)
  expect(others.at(-1)).toContain('ONE person: Forscherin')
  const film = state.storyboard!
  const peopleIn = (id: string) =>
    allShots(film).flatMap((shot) =>
      shot.entityIds.includes(id) ? [shotExpectation(readShot(shot, film)).people] : [],
    )
  expect(new Set(peopleIn('zebra'))).toEqual(new Set([undefined]))
  expect(peopleIn('researcher')).toContain(1)
})

test.each([
  ['nobody where one person speaks alone', ADVERT, 'Schmecken deine'],
  ['whoever begins to speak where several do', BAKERY, 'Toni: Vera'],
])('subtitles name %s', async (_, sample, beginning) => {
  const from = ordered({ ...sample.brief, engineId: 'ltx-2.5-local', subtitles: true })
  const { film } = await makeFilm(from, (request) => sampleAnswer(sample, request))
  const texts = film.tracks.flatMap(({ clips }) => clips.map(({ props }) => props?.text))
  expect(texts).toContainEqual(expect.stringMatching(`^${beginning}`))
})

test.each([
  ['1:1', 1080, '16:9'],
  ['4:5', 1350, '9:16'],
])(
  'a film in %s is as ordered, and filled by clips in a shape that their engine knows',
  async (ratioId, height, made) => {
    const { film: whole, shapes } = await makeFilm(film({ ratioId, engineId: null }), (request) =>
      sampleAnswer(BAKERY, request),
    )
    expect(whole.canvasSettings).toMatchObject({ width: 1080, height })
    expect(new Set(shapes)).toEqual(new Set([made]))
    const clips = whole.tracks.flatMap((track) => (track.type === 'video' ? track.clips : []))
    expect(new Set(clips.map(({ props }) => props?.fitMode))).toEqual(new Set(['cover']))
  },
)

test('a film whose project becomes upright while its price waits is upright', async () => {
  const make = (from: ReturnType<typeof film>) => makeFilm(from, (request) => sampleAnswer(BAKERY, request))
  const { kills } = await make(film({ ratioId: '16:9' }))
  const asked = kills.find(({ steps }) => steps.done.at(-1) === 'plan')!
  const canvasSettings = { ...asked.film.canvasSettings, width: 1080, height: 1920 }
  const { film: whole, shapes } = await make({ ...asked, film: { ...asked.film, canvasSettings } })
  expect(whole.canvasSettings).toMatchObject({ width: 1080, height: 1920 })
  expect(new Set(shapes)).toEqual(new Set(['9:16']))
})

test('a square film whose engine fails goes on with another one, and one that was ordered with it is offered cut clips', async () => {
  vi.stubGlobal('desktopApi', { ...importer(), fs: asDesktopFs(filesInMemory({}).fs) })
  const make = (from: ReturnType<typeof film>) => makeFilm(from, (request) => sampleAnswer(BAKERY, request))
  const square = (engineId: string | null) => film({ ratioId: '1:1', engineId })
  const { kills } = await make(square(null))
  const failed = kills.find(({ steps }) => steps.done.at(-1) === 'voices')!
  const { run, steps } = failed
  const changed = await changeEngine({ ...run, steps }, 'wan-2.2-s2v-local', '/projects/film')
  expect((await make({ ...failed, run: changed, steps: changed.steps! })).shapes).toContain('16:9')

  const fault = await make(square('wan-2.2-s2v-local')).catch((error) => error.fault)
  expect(fault.faultCode).toBe('ratio')
  expect((await make(square(fault.alternative.id))).shapes).toContain('16:9')
})

test('each clip in which somebody speaks knows how they shall sound, also when it is made again', async () => {
  const from = film({})
  from.run = {
    ...from.run,
    notes: { voices: { toni: { words: 'higher' } } },
    reworkNotes: { sc1_s2: 'more smoke' },
  }
  const wished = (await make(from)).filter((clip) => clip.includes("Toni's voice: higher"))
  expect(wished).toHaveLength(5)
  expect(wished[0]).toContain('more smoke')
})

test.each([
  ['a red coat', true, ['picture', 'clip'], BAKERY],
  ['a slower walk', false, ['clip'], BAKERY],
  ['the moon, behind another one without a cut', true, ['clip'], ZEBRA],
])('a clip that is to show %s gets another first picture: %s', async (wish, looks, kinds, sample) => {
  const order = { ...sample.brief, cuts: sample === BAKERY, pipeline: 'advanced' } as const
  const { orders, state, world } = await makeFilm(film(order), (request) =>
    String(request.messages[0]?.content).startsWith('One clip of a film is made again')
      ? JSON.stringify({ wish, looks })
      : sampleAnswer(sample, request),
  )
  const before = orders.length
  await rework({ state, world }, 'sc1_s2', 'Bitte anders')
  const asked = orders.slice(before)
  expect(asked.map((order) => order.split(' ')[0])).toEqual(kinds)
  for (const order of asked) expect(order).toContain(wish)
})

test('a wish changes the shot itself: nothing of its old order is left, nothing else changes, and it lasts as long', async () => {
  const now = { id: 'sc1_s1', action: 'Two hands press into the dough', seen: ['dough'], framing: 'detail' }
  const shots = [{ ...now, others: "Vera's hands", camera: 'circle around' }]
  const { orders, state, world } = await makeFilm(film({ pipeline: 'advanced' }), (request) => {
    const asked = String(request.messages[0]?.content)
    if (asked.startsWith('One clip of a film is made again'))
      return '{"wish": "Only her hands", "looks": false}'
    return asked.startsWith('You are the head writer. The user read one scene')
      ? JSON.stringify({ shots })
      : sampleAnswer(BAKERY, request)
  })
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(fs) })
  const before = orders.length
  await rework({ state, world }, 'sc1_s1', 'Näher, nur Veras Hände im Teig')
  const asked = orders.slice(before)
  expect(asked.map((order) => order.split(' ')[0])).toEqual(['picture', 'clip'])
  for (const order of asked) {
    expect(order).toContain("Vera's hands")
    expect(order).not.toMatch(/wide shot|slams|Toni/)
  }
  const saved = (await loadManifest(fs, '/projects/film', state.runId))!
  const lengths = (run: typeof state) => plannedShots(run).map(({ quantisedSeconds }) => quantisedSeconds)
  expect(lengths(saved)[0]).toBe(lengths(state)[0])
  expect(allShots(saved.storyboard!).slice(1)).toEqual(allShots(state.storyboard!).slice(1))
})

const again = async (from: ReturnType<typeof film>, answer: object) => {
  const { orders, state, world } = await makeFilm(from, (request) =>
    String(request.messages[0]?.content).startsWith('One clip of a film is made again')
      ? JSON.stringify(answer)
      : sampleAnswer(BAKERY, request),
  )
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(fs) })
  const before = orders.length
  const said = allLines(state.storyboard!).find(
    ({ kind, speaker }) => kind !== 'beat' && speaker !== 'narrator',
  )!
  const shot = allShots(state.storyboard!).find(({ lineId }) => lineId === said.id)!
  const made = await rework({ state, world }, shot.id, 'Sie soll „Nur bis Sonntag!“ sagen')
  const saved = (await loadManifest(fs, '/projects/film', state.runId))!
  const [was, now] = [state, saved].map((run) => plannedShots(run).find(({ id }) => id === shot.id)!)
  const longer = now!.quantisedSeconds - was!.quantisedSeconds
  return { made, order: orders.slice(before).join(), old: said.text, longer }
}

test('who wants other words in a clip has them said, and not the old ones, in its place in the film', async () => {
  const { made, order, old, longer } = await again(film({}), {
    wish: '',
    looks: false,
    says: 'Nur bis Sonntag!',
  })
  expect(order).toContain('"Nur bis Sonntag!"')
  expect(order).not.toContain(old)
  expect(made.says).toBe('Nur bis Sonntag!')
  expect(longer).toBe(0)
  const says = 'Nur bis Sonntag, und dann räumen wir hier aus, verkaufen den Ofen und reden nie wieder davon!'
  expect((await again(film({}), { wish: 'She shouts', looks: false, says })).longer).toBeGreaterThan(1)
  // A recording lies beside its clip, which nobody pays once more for that.
  const recorded = again(film({ engineId: 'gen4.5' }), { wish: '', says: 'Nur bis Sonntag!' })
  await expect(recorded).rejects.toThrow('Text-zu-Sprache')
})

test('a clip that is made again is enlarged alone, and the others are still found in the film', async () => {
  const { state, world } = await makeFilm(film({}), (request) => sampleAnswer(BAKERY, request))
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(fs) })
  const upscaleFile = vi.fn(async () => ({ url: '4' }))
  // The model for that was installed since.
  const localVideoOptions = { ...world.localVideoOptions, upscale: true }
  const installed = { ...world, upscaleFile, localVideoOptions } as unknown as typeof world
  await rework({ state, world: installed }, 'sc1_s2', 'Mehr Dampf')
  expect(upscaleFile).toHaveBeenCalledTimes(1)
  const saved = (await loadManifest(fs, '/projects/film', state.runId))!
  for (const [id, { mediaId }] of Object.entries(state.assets.shots))
    if (id !== 'sc1_s2') expect(saved.assets.shots[id]?.mediaId).toBe(mediaId)
})

test('nobody pays for a clip that was deleted while its price waited', async () => {
  const { state, world, orders } = await makeFilm(film({}), (request) => sampleAnswer(BAKERY, request))
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(filesInMemory().fs) })
  const before = orders.length
  const again = rework({ state, world }, 'sc1_s2', 'Mehr Dampf', { needsYes: true, isThere: () => false })
  await expect(again).rejects.toThrow('gelöscht')
  expect(orders).toHaveLength(before)
})

test('in a film that lacks a clip, another one is made again alone, and the missing one is heard once it is there', async () => {
  const { state, world, film: whole, orders } = await makeFilm(film({}), (r) => sampleAnswer(BAKERY, r))
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(fs) })
  const { sc1_s2: late, ...shots } = state.assets.shots
  const manifest = {
    ...state,
    phase: 'video' as const,
    assets: { ...state.assets, shots },
    standIns: { sc1_s2: 'picture' },
  }
  const before = orders.length
  const remake = (shotId: string) => rework({ state: manifest, world }, shotId, 'Mehr Dampf')
  expect((await remake('sc1_s1')).more).toBeUndefined()
  expect(orders).toHaveLength(before + 1)
  expect((await shotsByMedium(fs, '/projects/film')).get('picture')?.shotId).toBe('sc1_s2')

  const { more } = await remake('sc1_s2')
  expect(orders).toHaveLength(before + 2)
  const tracks = whole.tracks.map((track) => ({
    ...track,
    clips: track.clips.map((clip) =>
      clip.mediaId === late!.mediaId ? { ...clip, mediaId: 'picture', props: { volume: 0 } } : clip,
    ),
  }))
  const heard = more!({ ...whole, tracks }).reduce(editorReducer, { ...whole, tracks })
  const there = heard.tracks.flatMap(({ clips }) => clips).find(({ mediaId }) => mediaId === 'picture')
  expect(there?.props?.volume).toBe(100)
  expect((await loadManifest(fs, '/projects/film', state.runId))?.phase).toBe('done')
})

test('two clips that are made again in one request are both found afterwards', async () => {
  const { state, world } = await makeFilm(film({}), (request) => sampleAnswer(BAKERY, request))
  const { fs } = filesInMemory()
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, fs: asDesktopFs(fs) })
  const made: string[] = []
  for (const shotId of ['sc1_s1', 'sc1_s2']) {
    const { clip } = await rework({ state, world }, shotId, 'Mehr Dampf')
    made.push(clip.mediaId)
  }
  const { assets } = (await loadManifest(fs, '/projects/film', state.runId))!
  expect([assets.shots.sc1_s1?.mediaId, assets.shots.sc1_s2?.mediaId]).toEqual(made)
})
