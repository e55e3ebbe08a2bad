/*
 * Runs the reference readers against a pretended desktop, gateway and seeing model, and checks
 * what they return, what they tell the user and how often the engine starts. Three things are
 * looked at throughout: host.asked lists the analyses started, told collects the messages, and ask
 * counts questions to the model. beforeEach sets up all three anew with the gateway unconfigured,
 * so a test that needs the gateway switches it on itself. Kept analyses live in the files of the
 * host and last for one test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Vdm2Record } from '@/common/analysis'
import { analysingHost, memoryStorage } from '@/making/analysis/testing'
import { DEFAULT_AUTO_BRIEF } from '..'
import type { AutoPhaseEvent } from '../events'
import { referenceReaders } from '.'

/**
 * Hoisted because vi.mock is moved above the imports, and its factories need this object to exist
 * by then.
 */
const gateway = vi.hoisted(() => ({
  diagnosis: { ok: false, code: 'unconfigured', reason: null as string | null, analysisSources: ['vdm2'] },
  postReferenceStyle: vi.fn(),
  buildReferenceStyleForm: vi.fn(async (options: object) => options),
  runProPipeline: vi.fn(),
}))
// Reads the diagnosis at each call, so a test can change it after the modules are loaded.
vi.mock('@/making/backends', () => ({ probeGatewayDiagnose: async () => gateway.diagnosis }))
vi.mock('@/making/pro', () => gateway)

const LOOK = { look: 'Warm watercolour', palette: ['ochre'], camera: 'low', grade: 'soft', negative: 'neon' }
const picture = {
  kind: 'image' as const,
  name: 'Look.png',
  sourcePath: '/look.png',
  sizeBytes: 1,
  mimeType: 'image/png',
  durationS: 0,
  thumbnailUrl: 'data:x',
}
/**
 * Shares everything but kind, name and path with the picture, including a durationS of 0; the 20 s
 * come from the stubbed metadata and the record.
 */
const film = { ...picture, kind: 'video' as const, name: 'Meer.mp4', sourcePath: '/meer.mp4' }

/** Two shots of a film of 20 s, in the second of which somebody speaks. */
const RECORD: Vdm2Record = {
  media: { duration_s: 20 },
  stages: {
    shots: {
      shots: [
        { index: 1, start_s: 0, end_s: 8 },
        { index: 2, start_s: 8, end_s: 20 },
      ],
    },
    flow: {},
    color: {},
    music: {},
    ocr: {},
    scene: {
      per_shot: [
        { shot: 1, start_s: 0, end_s: 8, time_s: 4 },
        { shot: 2, start_s: 8, end_s: 20, time_s: 14 },
      ],
    },
    asr: { segments: [{ start: 9, end: 12, text: 'Das  Wasser steigt.' }], text: 'Das Wasser steigt.' },
  },
}

let host: ReturnType<typeof analysingHost>
let told: AutoPhaseEvent[]
const tell = (event: AutoPhaseEvent) => void told.push(event)
/**
 * A signal that is not aborted, and progress that nobody listens to.
 */
const on = { signal: new AbortController().signal, onEvent() {} }
const notes = () => told.map(({ message }) => message).join('\n')

/** A model that sees answers by what it is asked. */
const ask = vi.fn(async ({ question }: { images: string[]; question: string }) => {
  // The look is the answer unless the question names the key "caption" or "content", which stand
  // for the other two kinds of question.
  let answer: object = LOOK
  if (question.includes('"caption"'))
    answer = { caption: 'An old man with a grey beard stands in a harbour.' }
  if (question.includes('"content"')) answer = { content: 'A dog on a beach.' }
  return { ok: true, answer: JSON.stringify(answer) }
})
const readers = () => referenceReaders(ask, tell)

beforeEach(() => {
  host = analysingHost(() => RECORD)
  told = []
  ask.mockClear()
  // A new object each time, since tests set ok on it directly and that would otherwise carry over
  // to the next one.
  gateway.diagnosis = { ...gateway.diagnosis, ok: false, code: 'unconfigured', reason: null }
  host.files.set('/look.png', 'a picture')
  // An empty store for each test, so nothing remembered there by one can answer for another.
  vi.stubGlobal('localStorage', memoryStorage())
  vi.stubGlobal('desktopApi', {
    ...host.api,
    ffmpeg: { getMetadata: async () => ({ success: true, duration: 20, width: 1600, height: 800 }) },
    ffmpegEncodeAPI: {
      // The pretended picture data spells out the time and width asked for, so "0/768" proves a
      // frame at 0 s, 768 wide.
      extractFrame: async (_: string, { atS, width }: { atS: number; width: number }) => ({
        success: true,
        base64: `${atS}/${width}`,
      }),
      transcodeForAnalysis: async () => ({ path: '/small.mp4' }),
    },
  })
})
afterEach(() => vi.unstubAllGlobals())

test('a picture gives its look, which is asked for once; the record keeps no copy of it', async () => {
  const style = await readers().resolveReferenceStyle(picture, on)
  expect(ask).toHaveBeenCalledWith(expect.objectContaining({ images: ['0/768'] }))
  expect(style).toMatchObject({
    styleBible: LOOK,
    rhythm: null,
    story: null,
    reference: { thumbnailUrl: null },
  })
  // The same file under another name: the look must be found again without a second question.
  await readers().resolveReferenceStyle({ ...picture, name: 'Kopie.png' }, on)
  expect(ask).toHaveBeenCalledTimes(1)
  expect(notes()).toContain('aus einem früheren Lauf')
  // A picture gets its look from the model alone; no analysis is started for it.
  expect(host.asked).toHaveLength(0)
})

test('a film gives its look, its rhythm and who is in it; the second run starts no engine until the file changes', async () => {
  const read = () => readers().resolveReferenceStyle(film, on)
  const first = await read()
  // The two shots come from RECORD, and the person below from the caption that ask gives, cut down
  // to how he looks.
  expect(first).toMatchObject({ styleBible: LOOK, engine: 'vdm2', rhythm: { shotCount: 2 } })
  expect(first.story!.people).toMatchObject([{ looks: 'old man with a grey beard' }])
  expect(host.asked).toMatchObject([{ source: '/meer.mp4', skip: ['depth'] }])
  expect(notes()).not.toContain('aus einem früheren Lauf')
  // Cleared so that the check after the second run counts that run's questions alone.
  ask.mockClear()

  expect(await read()).toMatchObject({ styleBible: LOOK, transport: 'gespeichert', story: first.story })
  expect(notes()).toContain('Analyse dieses Videos aus einem früheren Lauf wird verwendet')
  expect(host.asked).toHaveLength(1)
  expect(ask).not.toHaveBeenCalled()

  // A new time of change makes the kept analysis stale. The messages are emptied too, because the
  // second run has just told of an earlier one.
  host.modified['/meer.mp4'] = 2000
  told = []
  expect(await read()).toMatchObject({ engine: 'vdm2', transport: expect.stringContaining('Sidecar') })
  expect(host.asked).toHaveLength(2)
  expect(notes()).not.toContain('aus einem früheren Lauf')
})

// The number is the total of analyses after two runs. The first run always makes one; the second
// makes another only if speech can be heard by then.
test.each([
  ['nobody can hear yet', false, 1],
  ['can be heard since then', true, 2],
])('a film is analysed once while what is said in it %s', async (_, hearsSpeech, analyses) => {
  await readers().resolveReferenceStyle(film, on)
  // Rewrites the record kept by the first run as if no speech model had been there. The warning
  // also lets a missing asr stage be told from a silent film.
  for (const [path, text] of host.files) {
    if (!path.endsWith('vdm2.json')) continue
    const record = JSON.parse(text)
    record.run.warnings = [{ stage: 'asr', code: 'ENOMODEL' }]
    host.files.set(path, JSON.stringify(record))
  }
  const { runtime } = await host.api.vdm2.status()
  // Replaces just hearsSpeech and leaves the engine ready, so the count depends on nothing else.
  host.api.vdm2.status = async () => ({ runtime: { ...runtime, hearsSpeech } })
  await readers().resolveReferenceStyle(film, on)
  expect(host.asked).toHaveLength(analyses)
})

test('without the analysis a film lends only its look, and that is told', async () => {
  const { runtime } = await host.api.vdm2.status()
  // An engine that isn't ready makes canAnalyse false; the look then comes from frames spread over
  // the 20 s.
  host.api.vdm2.status = async () => ({ runtime: { ...runtime, isReady: false } })
  const style = await readers().resolveReferenceStyle(film, on)
  expect(style.styleMoments!.map(({ t }) => t)).toEqual([3, 8, 13, 17])
  expect(notes()).toContain('nur dem Look')
})

test('a saved analysis is read in place of a new one', async () => {
  const readPayload = vi.fn(async () => ({ success: true, text: JSON.stringify(RECORD) }))
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, library: { readPayload } })
  const saved = { id: 'x', kind: 'target_analysis', name: 'Meer' }
  const style = await readers().resolveReferenceStyle({ ...film, saved }, on)
  expect(style).toMatchObject({ engine: 'gespeichert', rhythm: { shotCount: 2 } })
  // The payload is fetched by the id of the saved entry, and the engine stays idle although the
  // film is still there.
  expect(readPayload).toHaveBeenCalledWith('x', { which: 'payload' })
  expect(host.asked).toHaveLength(0)
})

// In both cases rhythm and story come from the saved record; the cases differ in whether anybody
// can still describe the look without the film.
test.each([
  ['only its look is missing', false, null],
  ['the gateway reads its look from the analysis', true, { look: 'Grainy' }],
])('a saved analysis tells the story of a film that has gone; %s', async (_, isGatewayThere, look) => {
  const readPayload = async () => ({ success: true, text: JSON.stringify(RECORD) })
  const gone = async () => ({ success: false, error: 'ENOENT' })
  // Takes fs and ffmpeg out to replace one call in each, so that the film seems gone while the
  // rest of the host works as before.
  const { fs, ffmpeg, ...api } = globalThis.desktopApi!
  vi.stubGlobal('desktopApi', {
    ...api,
    fs: { ...fs, stat: gone },
    ffmpeg: { ...ffmpeg, getMetadata: gone },
    library: { readPayload },
  })
  gateway.diagnosis.ok = isGatewayThere
  if (look) gateway.postReferenceStyle.mockResolvedValueOnce({ style_bible: look, written_by: 'm' })
  const reference = { ...film, saved: { id: 'x', kind: 'target_analysis', name: 'Meer' } }
  const style = await readers().resolveReferenceStyle(reference, on)
  expect(style).toMatchObject({ rhythm: { shotCount: 2 }, reference: { sourcePath: '/meer.mp4' } })
  // The turn from 9 to 12 s is the one asr segment of RECORD.
  expect(style.story!.turns).toMatchObject([{ start: 9, end: 12 }])
  if (look) expect(style.styleBible).toMatchObject(look)
  else expect([style.styleBible, notes()]).toEqual([null, expect.stringContaining('nicht mehr da')])
})

test('a saved analysis names no file that something is written to', async () => {
  // The hash is a relative path here; the list of files on the host has to be the same before and
  // after.
  const record = { ...RECORD, source: { sha256: '../../home/Projekte/Meer/project' } }
  const readPayload = async () => ({ success: true, text: JSON.stringify(record) })
  vi.stubGlobal('desktopApi', { ...globalThis.desktopApi, library: { readPayload } })
  const before = [...host.files.keys()]
  const saved = { id: 'x', kind: 'target_analysis', name: 'Meer' }
  await readers().resolveReferenceStyle({ ...film, saved }, on)
  expect([...host.files.keys()]).toEqual(before)
})

test('a model that is missing shows before any analysis', async () => {
  // Fails once with a reason of its own, which must reach the caller unchanged. The second attempt
  // has no model at all and no gateway either.
  ask.mockResolvedValueOnce({ ok: false, error: 'Ollama läuft nicht.' } as never)
  await expect(readers().resolveReferenceStyle(film, on)).rejects.toThrow('Ollama läuft nicht.')
  await expect(referenceReaders(null, tell).resolveReferenceStyle(film, on)).rejects.toThrow('Weder')
  expect(host.asked).toHaveLength(0)
})

test('the gateway describes the look from the analysis; when it fails, a model here does', async () => {
  gateway.diagnosis.ok = true
  gateway.postReferenceStyle.mockResolvedValueOnce({
    style_bible: { look: 'Grainy', palette: 7 },
    written_by: 'm',
  })
  const style = await readers().resolveReferenceStyle(film, on)
  expect(style).toMatchObject({ writtenBy: 'm', analysisSource: 'vdm2' })
  // A palette that is no list becomes an empty one, and a field the gateway left out becomes an
  // empty text.
  expect(style.styleBible).toMatchObject({ look: 'Grainy', palette: [], lens: '' })
  expect(gateway.buildReferenceStyleForm).toHaveBeenCalledWith(
    expect.objectContaining({ kind: 'video', analysisSource: 'vdm2' }),
  )
  gateway.postReferenceStyle.mockRejectedValueOnce(new Error('reference-style returned 502: down'))
  // Another path, so that what was kept for the first film can't answer and the failing gateway is
  // really asked.
  const other = await readers().resolveReferenceStyle({ ...film, sourcePath: '/fluss.mp4' }, on)
  expect(other).toMatchObject({ styleBible: LOOK, writtenBy: 'einem lokalen Modell' })
  expect(notes()).toContain('502')
})

/**
 * The cast allows the short picture and film objects above to serve as sources.
 */
const withMix = (...sources: object[]) => ({
  ...DEFAULT_AUTO_BRIEF,
  prompt: 'Über das Meer',
  mix: { sources: sources as never, saved: null },
})

test('own videos tell the script what is said and shown in them, whatever the gateway does', async () => {
  const mix = await readers().resolveMix(withMix(film, picture), on)
  // The record has two spaces after "Das"; the reading has one.
  expect(mix!.said).toEqual([{ name: 'Meer.mp4', text: 'Das Wasser steigt.' }])
  expect(mix!.context).toContain('Aus dem Video „Meer.mp4“ (das wird darin gesagt):\nDas Wasser steigt.')
  expect(mix!.context).toContain('- „Look.png“: A dog on a beach.')

  // With the gateway on, an error event costs only the structure: the speech stays and the reason
  // is told.
  gateway.diagnosis.ok = true
  gateway.runProPipeline.mockImplementationOnce(async function* () {
    yield { event: 'error', data: { message: 'Überlastet' } }
  })
  expect((await readers().resolveMix(withMix(film), on))!.said[0]!.text).toBe('Das Wasser steigt.')
  expect(notes()).toContain('Der Aufbau der Referenz ist nicht bekannt: Überlastet')
  // Both readings share one analysis, since the second finds the one kept by the first.
  expect(host.asked).toHaveLength(1)
})

test('the gateway tells how the film is built that the new one follows', async () => {
  gateway.diagnosis.ok = true
  gateway.runProPipeline.mockImplementationOnce(async function* () {
    // Chosen to be traced in the result: 0.4 cuts per second make one every 2,5 s, 3.4 s are
    // rounded to 3, and 1080 by 1920 is 9:16.
    const generation = { cuts_per_sec: 0.4, source_size: { w: 1080, h: 1920 } }
    yield { event: 'narration_script', data: { parts: [{ job: 'Frage', seconds: 3.4 }], generation } }
  })
  const mix = await readers().resolveMix(withMix(film), on)
  // The gateway must get the path of the transcoded copy with the film's own name, and the speech
  // as research.
  expect(gateway.runProPipeline).toHaveBeenLastCalledWith(
    expect.objectContaining({
      referenceVideo: { path: '/small.mp4', name: 'Meer.mp4' },
      research: expect.stringContaining('Das Wasser steigt.'),
      clips: 'generated',
    }),
  )
  expect(mix).toMatchObject({ ratioId: '9:16' })
  expect(mix!.context).toContain('  1. Frage (3 s)\n- Schnitttempo: ein Schnitt etwa alle 2,5 s')
})
